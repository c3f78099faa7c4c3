// Other services lead back to this page with their answer, which the app waits for in another window.
const answer = new URLSearchParams(`${location.search}&${location.hash.slice(1)}`)
history.replaceState(null, '', location.pathname)
if (answer.get('state')?.startsWith('phone-')) {
  const link = document.querySelector('a')
  link.href = `${link.href}?${answer}`
  link.hidden = false
  // Some phones open the app only when somebody taps the link.
  location.replace(link.href)
} else {
  new BroadcastChannel('back').postMessage(answer.toString())
  close()
}

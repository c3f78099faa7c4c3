// Other services redirect to this page. It passes their result to the app, which waits in another window.
const answer = new URLSearchParams(`${location.search}&${location.hash.slice(1)}`)
history.replaceState(null, '', location.pathname)
if (answer.get('state')?.startsWith('phone-')) {
  const link = document.querySelector('a')
  link.href = `${link.href}?${answer}`
  link.hidden = false
  // Some phones open the app only if the user taps the link.
  location.replace(link.href)
} else {
  new BroadcastChannel('back').postMessage(answer.toString())
  close()
}

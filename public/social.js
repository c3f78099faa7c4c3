// The social network leads back to this page with its answer, which the app waits for in another window.
const answer = new URLSearchParams(location.hash.slice(1))
history.replaceState(null, '', location.pathname)
new BroadcastChannel('social').postMessage({
  state: answer.get('state'),
  token: answer.get('access_token') ?? '',
})
close()

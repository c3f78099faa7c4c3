// Part of the app's page: tells the driver which version has started, once one is stored on the device. Only one page
// can show the home screen. Others say that the app is open elsewhere, with a button.
const watch = setInterval(async () => {
  const cover = document.querySelector('#cover')
  if (cover ? !cover.querySelector('app-button') : !document.querySelector('app-home')) return
  clearInterval(watch)
  await navigator.serviceWorker.ready
  opener.postMessage(document.querySelector('meta[name=build-time]').content, '*')
}, 50)

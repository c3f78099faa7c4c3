// Runs before the app, in any browser. It says so if the browser is too old for the app's script, and loads the script
// again if that has failed.
// biome-ignore-all lint/complexity/useArrowFunction: old browsers don't know them
// biome-ignore-all lint/complexity/useOptionalChain: nor these
;(function () {
  var texts = {
    en: 'This browser is too old for the app. Please update it, or use another one.',
    fr: 'Ce navigateur est trop ancien pour l’application. Mettez-le à jour ou utilisez-en un autre.',
    vi: 'Trình duyệt này quá cũ để chạy ứng dụng. Hãy cập nhật hoặc dùng trình duyệt khác.',
  }
  function tell() {
    var cover = document.getElementById('cover')
    if (!cover) return document.addEventListener('DOMContentLoaded', tell)
    var note = document.createElement('p')
    note.textContent = texts[String(navigator.language).slice(0, 2)] || texts.en
    cover.replaceChild(note, cover.querySelector('progress'))
  }
  if (!('noModule' in document.createElement('script'))) tell()
  window.addEventListener('error', function (event) {
    if (/SyntaxError/.test(event.message) && document.querySelector('#cover progress')) tell()
  })

  // Browsers may lose the requests of a page that is opened just when a new version takes over.
  var isStored = navigator.serviceWorker && navigator.serviceWorker.controller
  var visit = performance.getEntriesByType && performance.getEntriesByType('navigation')[0]
  if (isStored && visit && visit.type !== 'reload') {
    setTimeout(function () {
      // The app's script removes the link at once.
      if (document.querySelector('#cover progress + a')) location.reload()
    }, 15000)
  }
})()

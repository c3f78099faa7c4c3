// Runs before the app, in any browser. It says so if the browser is too old for the app's script or can't load it. If
// the app is stored on the device, it first loads the page again.
// biome-ignore-all lint/complexity/useArrowFunction: old browsers don't know them
// biome-ignore-all lint/complexity/useOptionalChain: nor these
;(function () {
  var texts = {
    en: {
      tooOld: 'This browser is too old for the app. Please update it, or use another one.',
      lost: 'The app could not start. Please check your internet connection.',
      tryAgain: 'Try again',
    },
    fr: {
      tooOld:
        'Ce navigateur est trop ancien pour l’application. Mettez-le à jour ou utilisez-en un autre.',
      lost: 'L’application n’a pas pu démarrer. Vérifiez votre connexion Internet.',
      tryAgain: 'Réessayer',
    },
    vi: {
      tooOld: 'Trình duyệt này quá cũ để chạy ứng dụng. Hãy cập nhật hoặc dùng trình duyệt khác.',
      lost: 'Không thể khởi động ứng dụng. Vui lòng kiểm tra kết nối mạng.',
      tryAgain: 'Thử lại',
    },
  }
  function tell(problem) {
    var cover = document.getElementById('cover')
    if (!cover) {
      return document.addEventListener('DOMContentLoaded', function () {
        tell(problem)
      })
    }
    var own = texts[String(navigator.language).slice(0, 2)] || texts.en
    var note = document.createElement('p')
    note.textContent = own[problem]
    cover.replaceChild(note, cover.querySelector('progress'))
    cover.querySelector('a').textContent = own.tryAgain
  }
  // The app's script removes the link at once.
  function isWaiting() {
    return document.querySelector('#cover progress + a')
  }

  // Browsers may lose the requests of a page that is opened just when a new version takes over.
  var isStored = navigator.serviceWorker && navigator.serviceWorker.controller
  var visit = performance.getEntriesByType && performance.getEntriesByType('navigation')[0]
  var mayReload = isStored && visit && visit.type !== 'reload'
  if (mayReload) {
    setTimeout(function () {
      if (isWaiting()) location.reload()
    }, 15000)
  }

  if (!('noModule' in document.createElement('script'))) tell('tooOld')
  // Only listeners that capture hear that a file can't be loaded.
  window.addEventListener(
    'error',
    function (event) {
      if (!isWaiting()) return
      if (/SyntaxError/.test(event.message)) tell('tooOld')
      // Virus scanners and proxies add scripts to pages, which the app doesn't need.
      else if (event.target.type !== 'module') return
      else if (mayReload) location.reload()
      else tell('lost')
    },
    true,
  )
})()

/*
 * A phone whose browser can't run the page would read "connecting" for ever. This stands before the other scripts, and
 * is served as it is written here: even the oldest browser has to understand it.
 */
;(function () {
  var isStarting = true
  document.addEventListener('DOMContentLoaded', function () {
    isStarting = false
  })
  window.addEventListener('error', function (event) {
    // Apps that show the page run scripts of their own in it, which fail as they like.
    var isOurs =
      event.filename.indexOf(location.protocol + '//' + location.host) === 0 && /\.js$/.test(event.filename)
    if (!isStarting || !isOurs) return
    isStarting = false
    var note = document.createElement('p')
    note.textContent =
      '手机浏览器版本过旧，打不开此页面。请更新系统或浏览器，或换一部手机。\n\n' +
      'This phone’s browser is too old for this page. Update it, or use another phone.'
    note.style.whiteSpace = 'pre-line'
    note.style.padding = '24px'
    note.style.fontSize = '18px'
    note.style.lineHeight = '1.6'
    document.body.textContent = ''
    document.body.appendChild(note)
  })
})()

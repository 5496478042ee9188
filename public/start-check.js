// Speaks where the app itself can't: on browsers that are too old for it, and when its script fails or doesn't arrive.
// Written so that any browser can read it. What came after 2009 is only tried, or stands behind the check that turns the old ones away.
(function () {
  var agent = navigator.userAgent
  var newer = /iPhone|iPad|iPod/.test(agent) ? 'آیفونت را به iOS 15 یا بالاتر به‌روز کن.'
    : /Android/.test(agent) ? '«Android System WebView» و «Chrome» را از فروشگاهِ برنامه‌های گوشی به‌روز کن.'
    : 'مرورگرت را به‌روز کن یا با مرورگرِ تازه‌تری وارد شو.'
  var evaluated = false, english = false
  try {
    english = localStorage.getItem('lang') === 'en'
    // The first words have the look of last time already: nobody is dazzled in the dark.
    var look = (localStorage.getItem('look') || 'light sand').split(' ')
    document.documentElement.setAttribute('data-theme', look[0])
    document.documentElement.setAttribute('data-theme-name', look[1])
  } catch (_) { /* storage is forbidden */ }

  // The words that stand there while the app is coming.
  if (english) document.addEventListener('readystatechange', function () {
    var opening = document.querySelector('.opening')
    if (opening) opening.lastChild.nodeValue = 'Opening…'
  })

  function add(parent, tag, words, style) {
    var element = document.createElement(tag)
    if (words) element.appendChild(document.createTextNode(words))
    element.style.cssText = style
    return parent.appendChild(element)
  }

  function say(title, words) {
    var root = document.documentElement
    if (root.getAttribute('data-cannot-start')) return
    // The app reads it and doesn't begin.
    root.setAttribute('data-cannot-start', '1')
    if (english) {
      root.dir = 'ltr'
      title = 'Vesk couldn’t start'
      words = 'Check your internet, update your browser, and try again.'
    }
    if (document.body) draw(title, words)
    else document.addEventListener('DOMContentLoaded', function () { draw(title, words) })
  }

  function draw(title, words) {
    var dark = window.matchMedia && matchMedia('(prefers-color-scheme: dark)').matches
    var screen = add(document.body, 'div', '', 'position:fixed;top:0;right:0;bottom:0;left:0;z-index:999;overflow:auto;text-align:center;'
      + 'font:15px/1.8 Vazirmatn,Tahoma,sans-serif;' + (dark ? 'background:#0f1115;color:#e8eaf0' : 'background:#f4f5fc;color:#2d3242'))
    screen.id = 'cannotStart'
    screen.setAttribute('role', 'alert')
    var card = add(screen, 'div', '', 'max-width:320px;margin:0 auto;padding:28vh 24px 24px')
    add(card, 'h1', title, 'margin:0 0 8px;font-size:20px;line-height:1.5;font-weight:700')
    add(card, 'p', words, 'margin:0 0 24px')
    var again = add(card, 'button', english ? 'Try again' : 'تلاشِ دوباره', 'width:100%;min-height:48px;border:0;border-radius:12px;background:#2f6fe0;color:#fff;font:inherit;font-weight:700')
    again.onclick = function () {
      again.disabled = true
      again.style.opacity = '.6'
      setTimeout(reload, 20000)
      try { askAnew().then(reload, reload) } catch (_) { reload() }
    }
  }

  function reload() { location.reload() }

  // What the first screen can't do without, past all that the browser has kept or still waits for.
  var asking
  function askAnew() {
    if (asking) asking.abort()
    asking = new AbortController()
    return Promise.all([].map.call(document.querySelectorAll('script[type=module], link[rel=stylesheet]'), function (file) {
      return fetch(file.src || file.href, { cache: 'reload', signal: asking.signal }).then(function (answer) { return answer.text() })
    }))
  }

  // What came last to the oldest browsers that can run the app: Safari 15, Chrome 88.
  var last = /iPhone|iPad|iPod/.test(agent) ? '(aspect-ratio: 1)' : 'selector(:is(a))'
  if (!window.CSS || !CSS.supports || !CSS.supports(last)) return say('این مرورگر خیلی قدیمی است', newer)

  function broken() { settled = true; say('Vesk باز نشد', 'اشکال از خودِ برنامه است، نه از اینترنتت. دوباره تلاش کن؛ اگر باز نشد، مرورگرِ گوشی را به‌روز کن.') }

  // On a first visit the settings come beside the script. Later the app itself asks, and says which build it is.
  try {
    if (!navigator.serviceWorker.controller && !window.__VESK_NATIVE__ && !localStorage.getItem('logout_pending')) {
      var settings = document.createElement('link')
      settings.rel = 'preload'
      settings.setAttribute('as', 'fetch')
      settings.crossOrigin = 'anonymous'
      settings.href = '/api/config'
      document.head.appendChild(settings)
    }
  } catch (_) { /* the app asks by itself */ }

  // A line that has swallowed one of these files stays silent for ever. Until they are here, they are asked for on another one, with more patience each time.
  var settled = false, lacks = false
  function watch(patience) {
    setTimeout(function () {
      if (settled) return
      askAnew().then(reload, function () { /* the first has come after all, or the next try follows */ })
      watch(patience * 2)
    }, patience)
  }
  watch(20000)

  // Once the app's script has run to its end, the app speaks for itself.
  document.addEventListener('load', function (event) {
    if (event.target.type !== 'module') return
    evaluated = true
    settled = settled || !lacks
    if (asking && settled) asking.abort()
  }, true)
  window.addEventListener('vesk:broken', broken)
  window.addEventListener('error', function (event) {
    // The page's own styles. Those of rooms that load later come after them, and are tried again there.
    var styles = event.target.rel === 'stylesheet' && event.target === document.querySelector('link[rel=stylesheet]')
    if (evaluated && !styles) return
    // Half a script is none, and browsers that can't read a whole one have been turned away.
    if (event.target.type === 'module' || styles || event.error instanceof SyntaxError) {
      lacks = true
      say('اتصال به سرور برقرار نشد', 'بخشی از برنامه نرسید. اینترنتت را بررسی کن و دوباره تلاش کن.')
    } else if (event.filename && event.filename.indexOf(location.origin + '/') === 0) broken()
  }, true)
})()

/** Shown when nothing of the app is on the device yet, so it needs no other file. */
export function offlinePage(): Response {
  return new Response(PAGE, { headers: { 'Content-Type': 'text/html; charset=utf-8' } })
}

const PAGE = `<!doctype html>
<html lang="fa" dir="rtl">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Vesk — آفلاین</title>
<style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #0f1115; color: #e8eaf0; font: 15px/1.8 Vazirmatn, Tahoma, sans-serif; text-align: center }
main { max-width: 320px; padding: 24px }
b { font-size: 48px; font-weight: 400 }
h1 { margin: 8px 0; font-size: 20px }
p { margin: 0 0 24px; color: #a4abba }
button { min-height: 44px; padding: 0 24px; border: 0; border-radius: 12px; background: #2f7cf6; color: #fff; font: inherit; font-weight: 700 }
</style>
</head>
<body>
<main>
<b aria-hidden="true">📴</b>
<h1>اینترنت در دسترس نیست</h1>
<p>برای اولین بار باید یک‌بار آنلاین وارد شوی تا اطلاعاتت روی دستگاه ذخیره شود؛ بعد از آن آفلاین هم باز می‌شود.</p>
<button onclick="location.reload()">تلاش دوباره</button>
</main>
</body>
</html>
`

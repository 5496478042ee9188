import 'fake-indexeddb/auto'

// The page's root element stands in index.html, which unit tests don't load.
if (globalThis.document) document.body.append(Object.assign(document.createElement('div'), { id: 'app' }))

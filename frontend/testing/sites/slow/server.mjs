// One shop twice: "/faulty" has every fault that the insights know, and "/mended" has none. "/halting" stops loading in
// its middle until somebody requests "/go", and so do "/chat" and "/chat.bin". "/news" and "/parts" never end.
import {setTimeout as delay} from 'node:timers/promises';
import {gzipSync} from 'node:zlib';
import {noisePNG} from '../busy/server.mjs';

/**
 * About 10 kB: 26 characters 400 times, inside a comment. "/shop" sends it as it is, "/mended"
 * gzipped.
 */
const TEXT = `<!-- ${'Words that compress well. '.repeat(400)} -->`;

/**
 * The hero image goes into the slot 600 ms after a paint, and without a height it pushes down what
 * follows. `||=` keeps a second paint entry from inserting it again. Only an image's entry has a
 * `url`, so text doesn't start `measureList`, whose result resolves `settled`. There each turn
 * changes the width by one pixel, such as 800 to 801 and back, and reading `offsetHeight` forces a
 * new layout.
 */
const FAULTY = `<!doctype html>${TEXT}
<link rel="stylesheet" href="/blocking.css">
<script src="/blocking.js"></script>
<script defer src="/first.js"></script><script defer src="/second.js"></script><script defer src="/polyfills.js"></script>
<button id="buy" onclick="for (const end = performance.now() + 250; performance.now() < end; );">Buy</button>
<div id="slot"></div>
<p style="font-family: Late, serif; height: 500px; background: silver">Tea</p>
<div id="list"></div>
<script>
function measureList() {
  list.innerHTML = '<p><b>item</b> <i>price</i></p>'.repeat(6000);
  for (const end = performance.now() + 100; performance.now() < end; list.offsetHeight) {
    list.style.width = (list.offsetWidth ^ 1) + 'px';
  }
  list.style.width = '';
  return list.offsetHeight;
}
window.settled = new Promise(done => {
  new PerformanceObserver(paints => paints.getEntries().some(paint => paint.url) && setTimeout(() => done(measureList())))
    .observe({type: 'largest-contentful-paint', buffered: true});
  new PerformanceObserver(() => setTimeout(() => (slot.innerHTML ||= '<img src="/hero.png" style="width: 400px">'), 600))
    .observe({type: 'paint', buffered: true});
});
</script>`;

/**
 * `settled` resolves at the first largest-contentful-paint entry. The fixed width and height
 * reserve the image's space before it arrives.
 */
const MENDED = `<!doctype html>${TEXT}
<meta name="viewport" content="width=device-width, initial-scale=1">
<img src="/small.png" width="60" height="60" fetchpriority="high">
<script>
window.settled = new Promise(done => new PerformanceObserver(() => done()).observe({type: 'largest-contentful-paint', buffered: true}));
</script>`;

/**
 * The parser stops at "/halt.js", so the box is there and fading while "Rest" is still missing.
 * The opacity rises unevenly: 0.1 after 25 s, 0.2 after 50 s, 0.6 after 75 s.
 */
const HALTING = `<!doctype html><style>
  @keyframes fade { from {opacity: 0} 50% {opacity: 0.2} to {opacity: 1} }
  #box { animation: fade 100s linear }
</style><p id="box">Box</p><script src="/halt.js"></script><p>Rest</p>`;
/** Ends the halts. */
const halts = [];

/**
 * Served under two addresses with the same text. Both copies resolve the relative map address to
 * "/library.map", and so to the same source in `node_modules`.
 */
const LIBRARY = `globalThis.library = '${'x'.repeat(4000)}';\n//# sourceMappingURL=library.map`;
const SCRIPT = 'text/javascript';

/** Type, content and delay. */
const FILES = {
  '/shop': ['text/html', FAULTY],
  '/halting': ['text/html', HALTING],
  '/blocking.css': ['text/css', '@font-face {font-family: Late; src: url(/late.woff2); font-display: block}', 200],
  '/blocking.js': [SCRIPT, 'globalThis.blocked = true;', 500],
  '/late.woff2': ['font/woff2', 'no glyphs', 100],
  '/first.js': [SCRIPT, LIBRARY],
  '/second.js': [SCRIPT, LIBRARY],
  '/library.map': ['application/json', JSON.stringify({version: 3, sources: ['node_modules/teapot/index.js'], names: [], mappings: 'AAAA'})],
  '/polyfills.js': [SCRIPT, `if (!Object.entries) Object.entries = function () { return '${'y'.repeat(6000)}'; };`],
  '/hero.png': ['image/png', noisePNG(1000, 600), 100],
};

/**
 * Answers from the special cases first, then from `FILES`. A request that halts keeps this
 * function waiting until "/go" comes.
 */
export async function handle(request, response) {
  if (request.url === '/faulty') {
    // Makes the redirect itself take measurable time.
    await delay(30);
    response.writeHead(302, {location: '/shop'}).end();
  } else if (request.url === '/mended') {
    response.writeHead(200, {'content-type': 'text/html', 'content-encoding': 'gzip'}).end(gzipSync(MENDED));
  } else if (request.url === '/small.png') {
    // May be cached for 365 days, as 31536000 seconds make. The noise is drawn anew for each
    // request.
    response.writeHead(200, {'content-type': 'image/png', 'cache-control': 'max-age=31536000'}).end(noisePNG(60, 60));
  } else if (request.url === '/halt.js') {
    // Parks the request by storing its `resolve`; nothing is sent before "/go" calls it.
    await new Promise(resolve => halts.push(resolve));
    response.end();
  } else if (request.url === '/go') {
    // `splice(0)` empties the list as it reads it, so each halt is ended once. A "/go" that comes
    // before the halt has no effect on it.
    halts.splice(0).forEach(end => end());
    response.end();
  } else if (request.url === '/news') {
    // Written but not ended, so the connection stays open after this function has returned.
    response.writeHead(200, {'content-type': 'text/event-stream'}).write('data: tea\n\n');
  } else if (request.url === '/chat' || request.url === '/chat.bin') {
    const type = request.url === '/chat' ? 'text/event-stream' : 'application/octet-stream';
    // The blank line completes the first event, "tea". The second is cut in the middle: its line
    // "a cup" waits for "of tea", which is sent after "/go", and both lines then make one event.
    response.writeHead(200, {'content-type': type}).write('data: tea\n\ndata: a cup\n');
    await new Promise(resolve => halts.push(resolve));
    response.end('data: of tea\n\n');
  } else if (request.url === '/parts') {
    response.writeHead(200, {'content-type': 'text/x-component'}).write('0:["Tea"]\n');
  } else if (FILES[request.url]) {
    // Entries without a third member are sent without a set delay; "/blocking.js" waits 500 ms.
    const [type, content, wait = 0] = FILES[request.url];
    await delay(wait);
    response.writeHead(200, {'content-type': type}).end(content);
  }
  // Also true for the streams that are still open, since their first write sent the headers.
  return response.headersSent;
}

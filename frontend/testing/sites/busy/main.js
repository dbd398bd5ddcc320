// Does one of everything that a trace can show, each under a name that a test can look for: await doEverything(),
// then click the button.
function spinFor(milliseconds) {
  for (const end = performance.now() + milliseconds; performance.now() < end; ) {}
}
function longNamedFunction() {
  spinFor(120);
}
function forceLayouts() {
  rows.innerHTML = '<p class="row">a row</p>'.repeat(300);
  let inLayout = 0;
  while (inLayout < 80) {
    rows.classList.toggle('wide');
    const start = performance.now();
    rows.offsetHeight;
    inLayout += performance.now() - start;
  }
}
function inTask(work) {
  return new Promise(function scheduleWork(resolve) {
    setTimeout(function runWork() {
      resolve(work());
    });
  });
}
const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve));
const once = (target, type) => new Promise(resolve => target.addEventListener(type, resolve, {once: true}));

const observed = [];
for (const type of ['longtask', 'layout-shift', 'event', 'paint', 'largest-contentful-paint']) {
  new PerformanceObserver(list => observed.push(...list.getEntries())).observe({type, buffered: true});
}
async function seen(test) {
  while (!observed.some(test)) {
    await nextFrame();
  }
}
// Makes one shift that counts, and returns where the image was before and after. The window's first resize passes for
// input, and a shift soon after input doesn't count.
async function shiftContent() {
  for (;;) {
    const earlier = new Set(observed);
    const before = hero.getBoundingClientRect().top;
    gap.style.height = gap.style.height ? '' : '200px';
    await seen(entry => entry.entryType === 'layout-shift' && !earlier.has(entry));
    if (!observed.findLast(entry => entry.entryType === 'layout-shift').hadRecentInput) {
      return [before, hero.getBoundingClientRect().top];
    }
  }
}
button.onclick = function onPress() {
  spinFor(250);
  button.style.color = 'teal';
};

async function doEverything() {
  await seen(entry => entry.element === hero);
  performance.mark('before work');
  console.time('work');
  await inTask(longNamedFunction);
  console.timeEnd('work');
  performance.measure('long work', 'before work');
  console.timeStamp('stamp');
  await inTask(forceLayouts);
  await nextFrame();
  await shiftContent();
  spinner.className = 'spinning';
  await once(spinner, 'animationend');
  const gl = canvas.getContext('webgl');
  gl?.clear(gl.COLOR_BUFFER_BIT);
  await (await fetch('/moved')).text();
  const worker = new Worker('/worker.js');
  worker.postMessage('work');
  await once(worker, 'message');
  const socket = new WebSocket(location.origin.replace('http', 'ws') + '/socket');
  await once(socket, 'open');
  socket.send('hello');
  await once(socket, 'message');
  socket.close();
  await once(socket, 'close');
  await new Promise(resolve => requestIdleCallback(resolve, {timeout: 100}));
}

console.log('page ready');
const worker = new Worker('worker.js');

/** Makes the page, its frame and its worker each fetch something and log it. */
async function order() {
  frames[0].postMessage('order', '*');
  worker.postMessage('order');
  const {items} = await (await fetch('stock.json?from=page')).json();
  const rows = items.map(name => Object.assign(document.createElement('li'), {textContent: name}));
  document.getElementById('stock').replaceChildren(...rows);
  console.log('page ordered', items.length);
}

// Logs when the worker's script runs; `restock` then fetches the stock on demand and returns the
// number of items.
console.log('service worker ready');

async function restock() {
  const {items} = await (await fetch('stock.json?from=service-worker')).json();
  return items.length;
}

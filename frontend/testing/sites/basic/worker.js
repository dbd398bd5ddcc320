// Logs at the start, then fetches the stock at each message, whatever it says, and logs the count.
console.log('worker ready');
onmessage = async () => {
  const {items} = await (await fetch('stock.json?from=worker')).json();
  console.log('worker ordered', items.length);
};

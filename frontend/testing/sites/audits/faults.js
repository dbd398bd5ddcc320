console.error('The cart is broken');
addEventListener('unload', () => {});
document.getElementById('rows').innerHTML = '<i></i>'.repeat(3000);
setTimeout(() => {
  document.getElementById('banner').style.height = '300px';
}, 700);

function work() {
  const end = performance.now() + 500;
  while (performance.now() < end);
}

// Long tasks only count as blocking time once the page shows something.
new PerformanceObserver((_, observer) => {
  observer.disconnect();
  setTimeout(work);
}).observe({type: 'paint', buffered: true});

addEventListener('click', () => {
  work();
  console.error('The click was lost');
});

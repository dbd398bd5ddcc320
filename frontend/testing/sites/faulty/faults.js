console.error('The cart is broken');
addEventListener('unload', () => {});
document.getElementById('rows').innerHTML = '<i></i>'.repeat(3000);

const request = new XMLHttpRequest();
request.open('GET', '/cookie', false);
request.send();
new Image().src = 'http://shop.invalid/tea.png';

addEventListener('click', () => {
  for (const end = performance.now() + 500; performance.now() < end; );
});
// The browser doesn't count shifts that come at once.
new PerformanceObserver(() => setTimeout(() => {
  document.getElementById('banner').style.height = '1000px';
}, 700)).observe({type: 'paint', buffered: true});

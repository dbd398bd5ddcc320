// Makes its faults while the page loads, apart from the slow click handler, which blocks for half
// a second.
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
const {style} = document.getElementById('banner');
// Switches between 1000px and no set height, so what follows the banner keeps moving.
setInterval(() => (style.height = style.height ? '' : '1000px'), 300);

console.error('The cart is broken');
addEventListener('unload', () => {});
document.getElementById('rows').innerHTML = '<i></i>'.repeat(3000);
setTimeout(() => {
  document.getElementById('banner').style.height = '300px';
}, 700);

// Keeps the page busy for as long as somebody uses it.
function work() {
  const end = performance.now() + 400;
  while (performance.now() < end);
}
addEventListener('click', () => {
  work();
  console.error('The click was lost');
});

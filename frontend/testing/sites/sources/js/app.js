/**
 * Shows the greeting, starts a worker and logs an error. `show` needs `shout` from elsewhere only
 * when `loud` is set.
 */
const greeting = 'from the server';

function show(text, {loud} = {}) {
  document.getElementById('text').textContent = loud ? shout(text) : text;
}

class Counter {
  add(step) {}
}

show(greeting);
new Worker('js/worker.js');
console.error('something went wrong');

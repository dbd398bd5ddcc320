// Keeps the worker's thread busy for 150 ms per message before it replies.
onmessage = function workInWorker() {
  for (const end = performance.now() + 150; performance.now() < end; ) {}
  postMessage('done');
};

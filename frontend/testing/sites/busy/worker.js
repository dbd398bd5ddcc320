onmessage = function workInWorker() {
  for (const end = performance.now() + 30; performance.now() < end; ) {}
  postMessage('done');
};

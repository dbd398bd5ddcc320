/**
 * Forwards push and sync events to the pages as text. `waitUntil` keeps the worker alive until the
 * messages are posted.
 */
const tell = async text => {
  // Also reaches pages that this worker doesn't control yet.
  for (const client of await clients.matchAll({includeUncontrolled: true})) {
    client.postMessage(text);
  }
};
oninstall = event => event.addRoutes({condition: {requestMethod: 'post'}, source: 'network'});
onactivate = event => event.waitUntil(clients.claim());
onpush = event => event.waitUntil(tell(`push ${event.data.text()}`));
addEventListener('sync', event => event.waitUntil(tell(`sync ${event.tag}`)));
addEventListener('periodicsync', event => event.waitUntil(tell(`periodic ${event.tag}`)));

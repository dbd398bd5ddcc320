/**
 * Fills the origin's storage with sample data and relays what the service worker says. Nothing is
 * filled on load: the functions wait for a call, while messages from the worker gather in
 * `received` from the start. `fillDatabase` has to run before `inStore`, which opens "pantry"
 * without creating any store.
 */
const answer = request =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Runs one request on a store of the database "pantry". */
async function inStore(name, use, factory = indexedDB) {
  const database = await answer(factory.open('pantry'));
  try {
    return await answer(use(database.transaction(name, 'readwrite').objectStore(name)));
  } finally {
    // Closed even after a failed request, because an open connection would hold up a later
    // deletion or upgrade.
    database.close();
  }
}

async function fillDatabase(count, factory = indexedDB) {
  const request = factory.open('pantry');
  // Fires only while the database doesn't exist yet, so a second call adds no items.
  request.onupgradeneeded = () => {
    const items = request.result.createObjectStore('items', {keyPath: 'id', autoIncrement: true});
    items.createIndex('by-name', 'name');
    for (let i = 1; i <= count; i++) {
      items.add({name: `item ${i}`, stock: i % 7});
    }
    // Listed in the order in which IndexedDB sorts keys: number, date, string, binary, array.
    // Arrays compare member by member, so [1, 'a'] comes before [1, binary], and [2] after both.
    const keys = {infinite: Infinity, date: new Date(5), text: 'a', binary: new Uint8Array([1, 2]), array: [1, 'a'], mixed: [1, new Uint8Array([3])], last: [2]};
    const odd = request.result.createObjectStore('odd-keys');
    for (const [name, key] of Object.entries(keys)) {
      // This store has no key path, so the key is passed second and the name is the value.
      odd.add(name, key);
    }
  };
  (await answer(request)).close();
}

async function fillCache(storage = caches) {
  await (await storage.open('pages')).addAll(['next.html', 'app.webmanifest']);
}

async function fillBucket() {
  const bucket = await navigator.storageBuckets.open('drafts');
  await Promise.all([fillDatabase(2, bucket.indexedDB), fillCache(bucket.caches)]);
}

function fillSmallStores() {
  localStorage.cart = JSON.stringify({items: 3});
  localStorage.empty = '';
  sessionStorage.step = 'pay';
  document.cookie = 'user=ann%20lee';
}

const received = [];
navigator.serviceWorker.onmessage = event => received.push(event.data);
const startWorker = () => navigator.serviceWorker.register('sw.js').then(() => navigator.serviceWorker.ready).then(() => {});

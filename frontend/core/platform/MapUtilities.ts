/** The value for the key. If there is none, one is made and stored first. */
export function getWithDefault<K, V>(
  map: {get(key: K): V | undefined; has(key: K): boolean; set(key: K, value: V): unknown},
  key: K,
  factory: (key: K) => V,
): V {
  let value = map.get(key);
  if (value === undefined && !map.has(key)) {
    value = factory(key);
    map.set(key, value);
  }
  return value as V;
}

/** A map from a key to a set of values. When a key's last value is deleted, so is the key. */
export class Multimap<K, V> {
  readonly #map = new Map<K, Set<V>>();

  set(key: K, value: V): void {
    getWithDefault(this.#map, key, () => new Set<V>()).add(value);
  }

  /** The values of the key, in the order of their first insertion; an empty set for an unknown key. */
  get(key: K): Set<V> {
    return this.#map.get(key) ?? new Set();
  }

  has(key: K): boolean {
    return this.#map.has(key);
  }

  hasValue(key: K, value: V): boolean {
    return Boolean(this.#map.get(key)?.has(value));
  }

  /** The number of keys. */
  get size(): number {
    return this.#map.size;
  }

  /** Returns whether the value was there. */
  delete(key: K, value: V): boolean {
    const values = this.#map.get(key);
    const deleted = Boolean(values?.delete(value));
    if (values?.size === 0) {
      this.#map.delete(key);
    }
    return deleted;
  }

  deleteAll(key: K): void {
    this.#map.delete(key);
  }

  keys(): IterableIterator<K> {
    return this.#map.keys();
  }

  keysArray(): K[] {
    return [...this.#map.keys()];
  }

  valuesArray(): V[] {
    return [...this.#map.values()].flatMap(values => [...values]);
  }

  clear(): void {
    this.#map.clear();
  }
}

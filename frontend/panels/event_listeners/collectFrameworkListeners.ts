/**
 * Gathers, inside the page, the listeners that libraries keep for one object. The built-in jQuery
 * fetcher comes first, followed by the fetchers that the page publishes in
 * rorezuvuFrameworkEventListeners, and each is called with the object. Records are checked by
 * addRecord before they are copied, while an internal handler only has to be a function. A fetcher
 * that throws doesn't stop those after it: faults collect in problems and leave as one
 * errorString. The types describe what is expected of page code, hence the checks at run time.
 */
type Handler = (...args: unknown[]) => unknown;

export interface ListenerRecord {
  type: string;
  useCapture: boolean;
  passive: boolean;
  once: boolean;
  handler: Handler;
  remove?: (type: string, handler: Handler) => void;
}

interface Fetched {
  eventListeners?: ListenerRecord[];
  /** The framework's own listeners, which call those of the page. */
  internalHandlers?: Handler[];
}

interface JQuery {
  (node: Node): {off(type: string, selector: string | undefined, handler: Handler): void};
  fn?: unknown;
  _data?: (node: Node, key: string) => unknown;
  data?: (node: Node, key: string) => unknown;
}

/** Runs in the page, with the object as `this`, so it can't use anything defined outside it. */
export function collectFrameworkListeners(this: unknown): Fetched & {errorString?: string} {
  const page = globalThis as {jQuery?: JQuery; rorezuvuFrameworkEventListeners?: unknown};
  const problems: string[] = [];
  const eventListeners: ListenerRecord[] = [];
  const internalHandlers: Handler[] = [];

  // Converting a thrown value can itself throw, as it does for an object without a prototype, so a
  // fixed text takes over.
  function describe(error: unknown): string {
    try {
      return String(error);
    } catch {
      return '<error>';
    }
  }

  function isList(value: unknown): value is unknown[] {
    if (!value || typeof value !== 'object') {
      return false;
    }
    const {splice, length} = value as unknown[];
    // Accepts array-likes with a splice method, not just arrays. The length must be a whole number
    // from 0 to 4294967295: `>>> 0` turns 1.5 into 1 and -1 into 4294967295, so neither equals its
    // original.
    return typeof splice === 'function' && typeof length === 'number' && Object.is(length >>> 0, length);
  }

  /** Uses no `Object.values`: that of some old libraries includes inherited members. */
  function fetchFromJQuery(object: unknown): Fetched {
    const {jQuery} = page;
    // The typeof test comes first, because naming Node in a worker, where it doesn't exist, would
    // throw.
    if (typeof Node === 'undefined' || !(object instanceof Node) || typeof jQuery !== 'function' || !jQuery.fn) {
      return {};
    }
    const records: ListenerRecord[] = [];
    const dispatchers: unknown[] = [];
    // The stores are read for types and handlers only, yet addRecord insists on booleans, so each
    // record gets these.
    const flags = {useCapture: true, passive: false, once: false};
    // jQuery keeps events in its internal store, which _data reads; data serves releases without
    // it.
    const data = jQuery._data ?? jQuery.data;
    if (typeof data === 'function') {
      type Entry = Handler & {handler?: Handler; selector?: string};
      for (const [type, entries] of Object.entries((data(object, 'events') ?? {}) as Record<string, Entry[]>)) {
        for (const [, entry] of Object.entries(entries)) {
          // jQuery also keeps the number delegateCount on the list of entries, and this test
          // passes over it.
          if (entry && (typeof entry === 'object' || typeof entry === 'function')) {
            // A delegated listener is only found again with the selector it was bound with, so the
            // closure keeps the entry.
            const remove = (type: string, handler: Handler): void => jQuery(object).off(type, entry.selector, handler);
            records.push({...flags, type, handler: entry.handler ?? entry, remove});
          }
        }
      }
      // Asked for everything, it would create a record for the element.
      dispatchers.push(data(object, 'handle'));
    }
    const {$events, $handle} = object as {$events?: Record<string, Handler[]>; $handle?: unknown};
    for (const [type, handlers] of Object.entries($events ?? {})) {
      for (const [, handler] of Object.entries(handlers)) {
        if (typeof handler === 'function') {
          records.push({...flags, type, handler});
        }
      }
    }
    dispatchers.push($handle);
    return {
      eventListeners: records,
      internalHandlers: dispatchers.filter(each => typeof each === 'function') as Handler[],
    };
  }

  function addRecord(record: ListenerRecord | undefined): void {
    // The fields are read once, and what was checked is what gets stored. A missing record is
    // replaced by an empty object, so that it ends up as a reported fault instead of an exception.
    const {type, useCapture, passive, once, handler, remove} = record ?? ({} as ListenerRecord);
    const faults = [
      !record && 'empty event listener',
      (!type || typeof type !== 'string') && "event listener's type isn't string or empty",
      typeof useCapture !== 'boolean' && "event listener's useCapture isn't boolean or undefined",
      typeof passive !== 'boolean' && "event listener's passive isn't boolean or undefined",
      typeof once !== 'boolean' && "event listener's once isn't boolean or undefined",
      typeof handler !== 'function' && "event listener's handler isn't a function or empty",
      remove && typeof remove !== 'function' && "event listener's remove isn't a function",
    ].filter(Boolean);
    if (faults.length) {
      problems.push(faults.join(', '));
    } else {
      eventListeners.push({type, useCapture, passive, once, handler, remove});
    }
  }

  let fetchers: unknown[] = [fetchFromJQuery];
  try {
    const published = page.rorezuvuFrameworkEventListeners;
    if (isList(published)) {
      fetchers = fetchers.concat(Array.from(published));
    }
  } catch (error) {
    problems.push(`rorezuvuFrameworkEventListeners call produced error: ${describe(error)}`);
  }

  for (const fetcher of fetchers) {
    try {
      // Returning nothing makes the next line throw, which the outer catch reports. A promise
      // isn't awaited and has no eventListeners, so it adds nothing.
      const fetched = (fetcher as (object: unknown) => Fetched)(this);
      for (const record of isList(fetched.eventListeners) ? Array.from(fetched.eventListeners) : []) {
        // A getter on one record may throw; the inner catch keeps the rest of the list.
        try {
          addRecord(record);
        } catch (error) {
          problems.push(describe(error));
        }
      }
      for (const handler of isList(fetched.internalHandlers) ? Array.from(fetched.internalHandlers) : []) {
        if (typeof handler === 'function') {
          internalHandlers.push(handler);
        } else {
          problems.push("internal handler isn't a function or empty");
        }
      }
    } catch (error) {
      problems.push(`fetcher call produced error: ${describe(error)}`);
    }
  }

  // The optional keys are left out when empty, since frameworkEventListeners tests for their
  // presence, and a key holding undefined would reach it as a remote object, which is truthy.
  return {
    eventListeners,
    ...(internalHandlers.length ? {internalHandlers} : {}),
    ...(problems.length ? {errorString: ['Framework Event Listeners API Errors:', ...problems].join('\n\t')} : {}),
  };
}

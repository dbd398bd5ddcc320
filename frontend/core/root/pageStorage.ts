/** The page's local storage; workers, pages without an origin and tests outside a browser have none. */
export function pageStorage(): Storage | undefined {
  try {
    return globalThis.window?.localStorage;
  } catch {
    return undefined;
  }
}

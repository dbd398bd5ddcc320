/** Each browser has a scheme of its own for the pages, scripts and origins of its extensions. */
const SCHEME = /^(?:[a-z]+-)+extension$/;
const ORIGIN = /^(?:[a-z]+-)+extension:\/\/([^/?#]+)/;

export const isExtensionScheme = (scheme: string): boolean => SCHEME.test(scheme);

/** The browser extension to which an address belongs. Null for other addresses. */
export function extensionOf(url: string): {origin: string; id: string} | null {
  const [origin, id] = ORIGIN.exec(url) ?? [];
  return origin ? {origin, id} : null;
}

/** Apps may report URLs as they appear in the code, but a request line holds only visible ASCII characters. */
export function encodeURL(url: string): string {
  return url.toWellFormed().replace(/[^!-~]/gu, encodeURIComponent);
}

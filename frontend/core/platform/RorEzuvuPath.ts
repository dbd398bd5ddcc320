import type {Brand} from './Brand.ts';

/** A URL, percent-encoded as URLs are: `file:///tmp/a%20b.js`. */
export type UrlString = Brand<string, 'UrlString'>;
/** A platform path as the file system writes it: `/tmp/a b.js`, `C:\a b.js`. */
export type RawPathString = Brand<string, 'RawPathString'>;
/** A path, or a piece of one, whose components are percent-encoded: `/tmp/a%20b.js`. */
export type EncodedPathString = Brand<string, 'EncodedPathString'>;

export const EmptyUrlString = '' as UrlString;

/** Marks a text as a URL without changing it. */
export function urlString(text: string): UrlString {
  return text as UrlString;
}

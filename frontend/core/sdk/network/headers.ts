import {compare} from '#core/platform/StringUtilities.ts';
import type {NameValue} from './NetworkRequest.ts';

export function firstLine(text: string): string {
  return text.split(/\r?\n/, 1)[0];
}

/**
 * Headers of the same name are joined into one value. Cookies are separated by line breaks, because they contain
 * commas.
 */
export function headerValue(headers: readonly NameValue[], name: string): string | undefined {
  const wanted = name.toLowerCase();
  // Most names differ in length already, which spares the change of case.
  const found = headers.filter(header => header.name.length === name.length && header.name.toLowerCase() === wanted);
  return found.length ? found.map(({value}) => value).join(wanted === 'set-cookie' ? '\n' : ', ') : undefined;
}

export function isSetCookie({name}: NameValue): boolean {
  return name.toLowerCase() === 'set-cookie';
}

export function sortedHeaders(headers: readonly NameValue[]): NameValue[] {
  return [...headers].sort((a, b) => compare(a.name.toLowerCase(), b.name.toLowerCase()));
}

import {documentCharset} from './documentCharset.ts';
import type {MisreadCharacters} from './MisreadCharacters.ts';
import type {ResourceTreeFrame} from './ResourceTreeFrame.ts';

/**
 * What the browser has misread in a style sheet. It reports each byte as a character if the server named no charset and the
 * page had loaded the sheet before the browser was asked for its texts. Null for other sheets.
 */
export async function findMisreadCharacters(
  sheet: string,
  frame: ResourceTreeFrame | null,
  url: string,
): Promise<MisreadCharacters | null> {
  const resource = frame?.resourceForURL(url);
  // Other texts have fewer characters than bytes, or name their charset.
  const namesCharset = sheet.startsWith('@charset "') || resource?.request?.charset();
  if (namesCharset || sheet.length < (resource?.contentSize() ?? 0) || !/[^\0-\x7f]/.test(sheet)) {
    return null;
  }
  const charset = (frame && (await documentCharset(frame))) ?? 'UTF-8';
  const {MisreadCharacters} = await import('./MisreadCharacters.ts');
  return MisreadCharacters.find(sheet, charset);
}

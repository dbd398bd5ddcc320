import type {HighlightRange} from '#ui/legacy/dom/Highlighting.ts';

/** Characters that can't be seen, with the entity names under which they are shown. */
export const MappedCharToEntity: ReadonlyMap<string, string> = new Map([
  ['\u00A0', 'nbsp'],
  ['\u00AD', 'shy'],
  ['\u2002', 'ensp'],
  ['\u2003', 'emsp'],
  ['\u2009', 'thinsp'],
  ['\u200A', 'hairsp'],
  ['\u200B', 'ZeroWidthSpace'],
  ['\u200C', 'zwnj'],
  ['\u200D', 'zwj'],
  ['\u200E', 'lrm'],
  ['\u200F', 'rlm'],
  ['\u202A', '#x202A'],
  ['\u202B', '#x202B'],
  ['\u202C', '#x202C'],
  ['\u202D', '#x202D'],
  ['\u202E', '#x202E'],
  ['\u2060', 'NoBreak'],
  ['\uFEFF', '#xFEFF'],
]);

const INVISIBLE = new RegExp([...MappedCharToEntity.keys()].join('|'), 'g');
/** Content in which the parser doesn't decode entities. */
const RAW_TEXT = /<!--.*?-->|<(script|style|xmp|iframe|noembed|noframes|noscript)[\s>].*?<\/\1\s*>/gis;

export function convertUnicodeCharsToHTMLEntities(source: string): {text: string; entityRanges: HighlightRange[]} {
  const entityRanges: HighlightRange[] = [];
  let growth = 0;
  const text = source.replace(INVISIBLE, (character, index: number) => {
    const entity = `&${MappedCharToEntity.get(character)};`;
    entityRanges.push({offset: index + growth, length: entity.length});
    growth += entity.length - 1;
    return entity;
  });
  return {text, entityRanges};
}

/** Writes invisible characters as entities wherever the parser decodes them. */
export function markupWithEntities(markup: string): string {
  let result = '';
  let end = 0;
  for (const {0: raw, index} of markup.matchAll(RAW_TEXT)) {
    result += convertUnicodeCharsToHTMLEntities(markup.slice(end, index)).text + raw;
    end = index + raw.length;
  }
  return result + convertUnicodeCharsToHTMLEntities(markup.slice(end)).text;
}

/** Escapes a value for use between double quotes. The "&" of a query such as ?a=1&b=2 stays readable. */
export function escapeAttributeValue(value: string, isXML: boolean): string {
  const escaped = isXML
    ? value.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
    : value.replace(/&(?=#|[a-z][a-z\d]*(?![a-z\d=]))/gi, '&amp;');
  return escaped.replaceAll('"', '&quot;');
}

const ATTRIBUTES = /^(?:\s*[^\s"'<>/=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?(?!\S))*\s*$/;

/**
 * Makes attributes of what the user typed: closes an open quote, and escapes quotes inside a quoted value. Well-formed
 * attributes, one or several, stay as they are.
 */
export function repairTypedQuotes(text: string): string {
  const wellFormed = ['', '"', "'"].map(end => text + end).find(each => ATTRIBUTES.test(each));
  const [, start, value] = (!wellFormed && /^(\s*[^\s"'<>/=]+=")(.*)"\s*$/s.exec(text)) || [];
  return wellFormed ?? (value === undefined ? text : `${start}${value.replaceAll('"', '&quot;')}"`);
}

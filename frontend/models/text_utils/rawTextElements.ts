const COMMENT_OR_ELEMENT =
  /<!--.*?-->|(<(script|style|noscript|xmp|iframe|noembed|noframes)\b(?:"[^"]*"|'[^']*'|[^"'>])*>)(.*?)(?=<\/\2\b|$)/gis;

/** An element whose content browsers take literally, without looking for tags and character references in it. */
export interface RawTextElement {
  /** In lower case. */
  name: string;
  startTag: string;
  text: string;
  /** Of the text in the markup. */
  offset: number;
}

export function rawTextElements(markup: string): RawTextElement[] {
  return Array.from(markup.matchAll(COMMENT_OR_ELEMENT), ({index, 1: startTag, 2: name, 3: text}) => ({
    name: name?.toLowerCase(),
    startTag,
    text,
    offset: index + startTag?.length,
  })).filter(({name}) => name);
}

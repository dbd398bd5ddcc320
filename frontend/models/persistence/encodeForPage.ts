import {rawTextElements} from '#models/text_utils/rawTextElements.ts';

type Escape = (character: string) => string;

const inMarkup: Escape = character => `&#${character.codePointAt(0)};`;
const inStyles: Escape = character => `\\${character.codePointAt(0)!.toString(16)} `;
const inScripts: Escape = character =>
  Array.from({length: character.length}, (_, i) => `\\u${character.charCodeAt(i).toString(16).padStart(4, '0')}`).join(
    '',
  );

/**
 * A text in the charset that its document or style sheet declares, so that whatever takes over that charset, such as
 * forms and scripts without one, can still be read. Undefined if the text has to come with a charset of its own.
 */
export function encodeForPage(text: string, resourceType: string, headerCharset: string | null): Blob | undefined {
  if (resourceType === 'Stylesheet') {
    const charset = headerCharset ?? /^@charset "([^"]+)";/.exec(text)?.[1];
    // Only imported sheets take over the charset of a sheet. Without one, it has that of the page.
    return charset || /@import/i.test(text) ? encode(charset, [[text, inStyles]]) : undefined;
  }
  const charset = headerCharset ?? /<meta\s[^>]*\bcharset\s*=\s*["']?\s*([\w:.-]+)/i.exec(text.slice(0, 1024))?.[1];
  return resourceType === 'Document' && charset ? encode(charset, partsOf(text)) : undefined;
}

/** The parts of a markup, each with the escape that is read in it. */
function partsOf(markup: string): Array<[text: string, escape: Escape]> {
  const parts: Array<[string, Escape]> = [];
  let end = 0;
  for (const {name, startTag, text, offset} of rawTextElements(markup)) {
    // Other scripts are templates.
    const isCode =
      name === 'script' && !/\stype\s*=\s*["']?(?!module|importmap|[^"'>\s]*(?:script|json))\w/i.test(startTag);
    parts.push([markup.slice(end, offset), inMarkup]);
    parts.push([text, name === 'style' ? inStyles : isCode ? inScripts : inMarkup]);
    end = offset + text.length;
  }
  return [...parts, [markup.slice(end), inMarkup]];
}

/** Characters that the charset lacks are escaped; without a charset, all but ASCII. */
function encode(charset: string | undefined, parts: Array<[text: string, toASCII: Escape]>): Blob | undefined {
  const bytes = charset ? bytesByCharacter(charset) : new Map<string, string>();
  const encoded = parts.map(([text, toASCII]) =>
    text.replace(/[^\x00-\x7f]/gu, character => bytes?.get(character) ?? toASCII(character)),
  );
  return bytes && new Blob([Uint8Array.from(encoded.join(''), byte => byte.charCodeAt(0))]);
}

/**
 * Browsers encode UTF-8 only, so this asks their decoder for the character of each byte and pair of bytes. Undefined for
 * UTF-8 itself, unknown charsets and those without ASCII.
 */
function bytesByCharacter(charset: string): Map<string, string> | undefined {
  const bytes = new Map<string, string>();
  let decoder: TextDecoder;
  try {
    decoder = new TextDecoder(charset);
  } catch {
    return undefined;
  }
  if (decoder.encoding === 'utf-8' || decoder.decode(Uint8Array.of(65, 66)) !== 'AB') {
    return undefined;
  }
  const add = (...sequence: number[]): boolean => {
    const character = decoder.decode(Uint8Array.from(sequence));
    const isOne = character !== '\ufffd' && [...character].length === 1;
    if (isOne && !bytes.has(character)) {
      bytes.set(character, String.fromCharCode(...sequence));
    }
    return isOne;
  };
  for (let first = 0x80; first < 0x100; first++) {
    if (!add(first)) {
      for (let second = 0x40; second < 0x100; second++) {
        add(first, second);
      }
    }
  }
  return bytes;
}

import {Text} from '@codemirror/state';
import {WorkSlices} from '#core/common/async/WorkSlices.ts';
import {decode} from '#core/common/resources/Base64.ts';
import type {ContentData} from '#models/text_utils/ContentData.ts';
import {decoderFor} from '#models/text_utils/decoderFor.ts';

/** Texts up to this length are processed in one go. */
export const LONG_TEXT = 1_000_000;
const PIECE = 200_000;
/** An editor can't scroll further to the right. */
const LONGEST_SCROLLED_LINE = 250_000;

/** The text of content. A long text that came as Base64 is decoded in steps, so that the page isn't blocked. */
export async function textOf(content: ContentData): Promise<string> {
  if (!content.createdFromBase64 || content.base64.length <= LONG_TEXT) {
    return content.text;
  }
  const {base64, charset} = content;
  const decoder = decoderFor(charset);
  const slices = new WorkSlices();
  let text = '';
  // Four characters are three bytes.
  for (let from = 0; from < base64.length; from += 4 * PIECE) {
    text += decoder.decode(decode(base64.slice(from, from + 4 * PIECE)), {stream: true});
    if (slices.isOver()) {
      await slices.next();
    }
  }
  return text + decoder.decode();
}

/** Makes an editor document of the text. A long text is split into lines in steps, so that the page isn't blocked. */
export async function toDocument(text: string): Promise<Text> {
  const lineBreak = text.includes('\r') ? /\r\n?|\n/ : '\n';
  const toPiece = (from: number, to: number) => Text.of(text.slice(from, to).split(lineBreak));
  if (text.length <= LONG_TEXT) {
    return toPiece(0, text.length);
  }
  const slices = new WorkSlices();
  let document = Text.empty;
  for (let from = 0; from < text.length; ) {
    const to = text.indexOf('\n', from + PIECE) + 1 || text.length;
    document = document.append(toPiece(from, to));
    from = to;
    if (slices.isOver()) {
      await slices.next();
    }
  }
  return document;
}

/** Whether a line is too long to scroll to its end, so that lines must be wrapped. */
export function hasEndlessLine(text: string): boolean {
  let start = 0;
  while (text.length - start > LONGEST_SCROLLED_LINE) {
    const next = text.lastIndexOf('\n', start + LONGEST_SCROLLED_LINE) + 1;
    if (next <= start) {
      return true;
    }
    start = next;
  }
  return false;
}

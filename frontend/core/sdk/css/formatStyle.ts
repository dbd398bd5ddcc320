import {tokenTypes} from 'css-tree/tokenizer';
import {type StyleSheetPart, StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import {cssMetadata, GridAreaRowRegex} from './CSSMetadata.ts';

function isDisabledDeclaration(comment: string): boolean {
  const colon = comment.indexOf(':');
  return colon !== -1 && cssMetadata().isCSSPropertyName(comment.slice(2, colon).trim());
}

/**
 * Puts each declaration of a style on a line of its own, including disabled ones, and removes superfluous semicolons.
 * Nested rules stay as they are. Without an indentation, the style stays on one line.
 */
export function formatStyle(styleText: string, indentation: string, endIndentation: string): string {
  const lineStart = indentation && `\n${indentation}`;
  const continuation = indentation && `\n${indentation.slice(endIndentation.length)}${indentation}`;
  const reader = new StyleSheetReader(`*{${styleText}}`);
  let result = '';
  let depth = 0;
  /** Everything before this offset is in the result. */
  let copied = '*{'.length;
  for (const part of reader.parts()) {
    const {kind, first, end, mark} = part;
    if (kind === 'open' || kind === 'close') {
      depth += kind === 'open' ? 1 : -1;
    } else if (depth === 1) {
      result += reader.text.slice(copied, reader.offset(first));
      if (kind === 'comment' ? isDisabledDeclaration(reader.slice(first, end)) : first < end) {
        result = result.trimEnd() + lineStart;
      }
      result += kind === 'declaration' ? formatDeclaration(reader, part, continuation) : reader.slice(first, end);
      const hasSemicolon = kind !== 'comment' && reader.type(mark) === tokenTypes.Semicolon;
      result += hasSemicolon && first < end ? ';' : '';
      copied = reader.offset(hasSemicolon ? mark + 1 : end);
    }
  }
  const body = (result + reader.text.slice(copied)).slice(0, -1).trimEnd();
  return indentation ? `${body}\n${endIndentation}` : body;
}

/** Each row of a grid's areas starts a line. */
function formatDeclaration(reader: StyleSheetReader, {first, end, colon}: StyleSheetPart, lineStart: string): string {
  let text = reader.slice(first, colon + 1);
  const isGrid = lineStart && cssMetadata().isGridAreaDefiningProperty(reader.slice(first, colon).trim());
  for (let index = colon + 1; index < end; index++) {
    const token = reader.slice(index, index + 1);
    const startsRow = isGrid && GridAreaRowRegex.exec(token)?.index === 0 && !/\]\s*$/.test(text);
    text = (startsRow ? text.trimEnd() + lineStart : text) + token;
  }
  return text.replace(/:$/, ': ');
}

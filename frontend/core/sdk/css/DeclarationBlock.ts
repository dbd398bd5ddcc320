import {tokenTypes} from 'css-tree/tokenizer';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import {Text} from '#models/text_utils/Text.ts';

const PREFIX = '*{';

/** A text as browsers read it between the braces of a rule. */
export interface DeclarationBlock {
  /** Those before the first nested rule, including disabled ones. Their ranges count from the start of the text. */
  declarations: Protocol.CSS.CSSProperty[];
  /** The offset of the first of them. */
  start: number;
  /** The offset after the last of them. */
  end: number;
  /** Whether any of them applies. */
  isValid: boolean;
  hasRules: boolean;
}

/** Null for a text that would end its rule too early, or not at all. */
export function readDeclarationBlock(text: string): DeclarationBlock | null {
  const reader = new StyleSheetReader(`${PREFIX}${text}}`);
  const lines = new Text(text);
  const block: DeclarationBlock = {declarations: [], start: 0, end: 0, isValid: false, hasRules: false};
  let depth = 0;
  for (const {kind, first, mark, colon} of reader.parts()) {
    if (kind === 'close' && depth === 1) {
      return reader.offset(mark) === PREFIX.length + text.length ? block : null;
    }
    depth += kind === 'open' ? 1 : kind === 'close' ? -1 : 0;
    block.hasRules ||= depth > 1;
    const disabled = kind === 'comment';
    const isWritten = kind === 'declaration' && reader.type(first) === tokenTypes.Ident;
    if (block.hasRules || !(disabled || isWritten)) {
      continue;
    }
    const own = reader.slice(first, disabled || reader.type(mark) === tokenTypes.Semicolon ? mark + 1 : mark);
    const separator = disabled ? own.indexOf(':') : reader.offset(colon) - reader.offset(first);
    const name = own.slice(disabled ? '/*'.length : 0, separator).trim();
    const value = own
      .slice(separator + 1, disabled ? -'*/'.length : undefined)
      .replace(/;?\s*$/, '')
      .trim();
    const isValid = name.startsWith('--') || CSS.supports(name, value.replace(/!\s*important$/i, ''));
    // Any other comment is just a comment.
    if (isWritten || (separator !== -1 && isValid)) {
      const offset = reader.offset(first) - PREFIX.length;
      block.start = block.declarations.length ? block.start : offset;
      block.end = offset + own.length;
      block.isValid ||= isWritten && isValid;
      const range = lines.toTextRange({offset, length: own.length});
      block.declarations.push({name, value, text: own, disabled, range});
    }
  }
  return null;
}

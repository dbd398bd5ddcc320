import {type EditorState, type Extension, Facet} from '@codemirror/state';
import {lineNumbers} from '@codemirror/view';
import type {FormatterSourceMapping} from '#models/formatter/ScriptFormatter.ts';
import type {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';

/** Returns the gutter's text for a line. Line numbers start at 1. */
export type LineNumberFormatter = (lineNumber: number, state: EditorState) => string;

/** For extensions that draw the line numbers themselves. */
export const LINE_NUMBER_FORMATTER = Facet.define<LineNumberFormatter, LineNumberFormatter>({
  combine: ([formatter]) => formatter ?? String,
});

export function numberLinesBy(formatNumber: LineNumberFormatter): Extension {
  return [lineNumbers({formatNumber}), LINE_NUMBER_FORMATTER.of(formatNumber)];
}

export function bytecodeOffsetDigits(disassembly: WasmDisassembly): number {
  const lastOffset = disassembly.lineNumberToBytecodeOffset(disassembly.lineNumbers - 1) ?? 0;
  return lastOffset.toString(16).length;
}

/** Labels each line with the offset of its code in the module. */
export function byBytecodeOffset(disassembly: WasmDisassembly): LineNumberFormatter {
  const digits = bytecodeOffsetDigits(disassembly) + 1;
  const lastLine = disassembly.lineNumbers - 1;
  return lineNumber => {
    const offset = disassembly.lineNumberToBytecodeOffset(Math.min(lineNumber - 1, lastLine)) ?? 0;
    return `0x${offset.toString(16).padStart(digits, '0')}`;
  };
}

/** Labels each pretty-printed line with the number of its original line. Each number is shown only once. */
export function byOriginalLine(mapping: FormatterSourceMapping): LineNumberFormatter {
  return (lineNumber, {doc}) => {
    if (lineNumber < 2 || lineNumber > doc.lines) {
      return String(lineNumber);
    }
    const [line] = mapping.formattedToOriginal(lineNumber - 1);
    const [previousLine] = mapping.formattedToOriginal(lineNumber - 2);
    return line === previousLine ? '-' : String(line + 1);
  };
}

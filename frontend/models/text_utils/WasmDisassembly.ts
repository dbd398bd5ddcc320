import {DEFAULT_COMPARATOR, upperBound} from '#core/platform/ArrayUtilities.ts';
import {ContentData} from './ContentData.ts';
import type {DeferredContent} from './ContentProvider.ts';

/** The offsets in the module at which a function's code starts and ends. */
export interface FunctionBodyOffset {
  start: number;
  end: number;
}

/** A WebAssembly module as text. Each line has the offset of its code in the module. */
export class WasmDisassembly extends ContentData {
  readonly lines: string[];
  readonly #offsets: readonly number[];
  readonly #functionBodyOffsets: readonly FunctionBodyOffset[];
  #joinedText?: string;

  constructor(lines: string[], offsets: readonly number[], functionBodyOffsets: readonly FunctionBodyOffset[]) {
    super('', false, 'text/x-wast', 'utf-8');
    if (lines.length !== offsets.length) {
      throw new Error("Lines and offsets don't match");
    }
    this.lines = lines;
    this.#offsets = offsets;
    this.#functionBodyOffsets = functionBodyOffsets;
  }

  override get text(): string {
    this.#joinedText ??= this.lines.join('\n');
    return this.#joinedText;
  }

  override get isEmpty(): boolean {
    return !this.lines.length || (this.lines.length === 1 && !this.lines[0].length);
  }

  get lineNumbers(): number {
    return this.#offsets.length;
  }

  /** -1 if the offset is before the first line. */
  bytecodeOffsetToLineNumber(bytecodeOffset: number): number {
    return upperBound(this.#offsets, bytecodeOffset, DEFAULT_COMPARATOR) - 1;
  }

  lineNumberToBytecodeOffset(lineNumber: number): number {
    return this.#offsets[lineNumber];
  }

  /** The lines outside functions, which can't have breakpoints. */
  *nonBreakableLineNumbers(): Iterable<number> {
    let lineNumber = 0;
    let functionIndex = 0;
    while (lineNumber < this.lineNumbers) {
      const body = this.#functionBodyOffsets[functionIndex];
      if (body && this.#offsets[lineNumber] >= body.start) {
        lineNumber = this.bytecodeOffsetToLineNumber(body.end) + 1;
        functionIndex++;
      } else {
        yield lineNumber++;
      }
    }
  }

  override asDeferedContent(): DeferredContent {
    return {content: '', isEncoded: false, wasmDisassemblyInfo: this};
  }
}

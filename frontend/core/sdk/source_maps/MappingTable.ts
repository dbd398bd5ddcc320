import {BASE64_CODES} from '#core/common/resources/Base64.ts';

const FIELDS = 6;
const BLOCK_BITS = 10;
const BLOCK_SIZE = 1 << BLOCK_BITS;
const NO_SOURCE = -1;
const CONTINUATION = 32;
const LETTER_A = 65;
const COMMA = 44;
const SEMICOLON = 59;
/** By character code; -1 for characters that aren't Base64 digits. */
const DIGITS = Int8Array.from(BASE64_CODES, (digit, code) => (digit || code === LETTER_A ? digit : -1));

/**
 * The text of a map's mappings. For a section, also where its code begins, and the number of sources and names before
 * it.
 */
export interface MappingSection {
  text: string;
  lineOffset: number;
  columnOffset: number;
  sourceOffset: number;
  nameOffset: number;
  nameCount: number;
}

/** A position between two segments, with everything that is needed to continue reading. */
interface Cursor {
  readonly section: MappingSection;
  position: number;
  /** The index of the next mapping. */
  index: number;
  line: number;
  /** The running totals to which segments add their numbers: column, source, source line, source column and name. */
  sums: Int32Array;
}

interface Block {
  /** The positions from which its mappings are read. A block has one cursor for each section that it overlaps. */
  cursors: Cursor[];
  fields: Int32Array | null;
  /** The lowest and the highest source index in its mappings. */
  minSource: number;
  maxSource: number;
}

/**
 * The mappings of a source map, in the order of the compiled code. The map of a large app has millions of mappings,
 * most of which are never needed. So the text is only validated at first. When a mapping is needed, its whole block is
 * decoded into an array of numbers.
 */
export class MappingTable {
  #blocks: Block[] = [];
  #length = 0;
  #isSorted = true;
  #lastLine = 0;
  #lastColumn = 0;

  get length(): number {
    return this.#length;
  }

  line(index: number): number {
    return this.#field(index, 0);
  }

  column(index: number): number {
    return this.#field(index, 1);
  }

  hasSource(index: number): boolean {
    return this.sourceIndex(index) >= 0;
  }

  sourceIndex(index: number): number {
    return this.#field(index, 2);
  }

  sourceLine(index: number): number {
    return this.#field(index, 3);
  }

  sourceColumn(index: number): number {
    return this.#field(index, 4);
  }

  nameIndex(index: number): number {
    return this.#field(index, 5);
  }

  #field(index: number, field: number): number {
    const block = this.#blocks[index >> BLOCK_BITS];
    return (block.fields ?? this.#store(block))[(index % BLOCK_SIZE) * FIELDS + field];
  }

  #store(block: Block): Int32Array {
    // Many maps are much smaller than one block.
    block.fields = new Int32Array(Math.min(BLOCK_SIZE, this.#length) * FIELDS);
    for (const cursor of block.cursors.splice(0)) {
      this.#read(cursor, block);
    }
    return block.fields;
  }

  /** Call `sort` after the last section. Throws if the text is malformed. */
  addSection(section: MappingSection): void {
    const sums = Int32Array.of(section.columnOffset, section.sourceOffset, 0, 0, 0);
    const cursor = {section, position: 0, index: this.#length, line: section.lineOffset, sums};
    while (cursor.position <= section.text.length) {
      const block = (this.#blocks[cursor.index >> BLOCK_BITS] ??= {
        cursors: [],
        fields: null,
        minSource: 2 ** 30,
        maxSource: NO_SOURCE,
      });
      block.cursors.push({...cursor, sums: sums.slice()});
      this.#read(cursor, block);
    }
    this.#length = cursor.index;
  }

  /**
   * Moves the cursor to the end of the block or of its text. Stores the mappings if the block has fields; otherwise
   * only records their range of sources and whether they are in order. The first search in a map has to wait for this
   * loop, so it doesn't call any functions.
   */
  #read(cursor: Cursor, block: Block): void {
    const {sums, section} = cursor;
    const {text, nameOffset, nameCount} = section;
    const {fields} = block;
    const end = ((cursor.index >> BLOCK_BITS) + 1) << BLOCK_BITS;
    let {position, index, line} = cursor;
    let count = 0;
    let value = 0;
    let shift = 0;
    for (; position <= text.length && index < end; position++) {
      const code = position < text.length ? text.charCodeAt(position) : SEMICOLON;
      if (code !== COMMA && code !== SEMICOLON) {
        const digit = code < DIGITS.length ? DIGITS[code] : -1;
        if (digit < 0 || count === sums.length) {
          throw new Error(`Unexpected char '${text[position]}' encountered while decoding`);
        }
        value |= (digit & 31) << shift;
        if (digit & CONTINUATION) {
          shift += 5;
        } else {
          sums[count++] += value & 1 ? -(value >>> 1) : value >>> 1;
          value = shift = 0;
        }
        continue;
      }
      if (shift || count === 2 || count === 3 || (!count && (code === COMMA || text[position - 1] === ','))) {
        throw new Error('Unexpected end of a segment while decoding');
      }
      if (count) {
        if (fields) {
          const at = (index % BLOCK_SIZE) * FIELDS;
          fields[at] = line;
          fields[at + 1] = sums[0];
          fields[at + 2] = count > 1 ? sums[1] : NO_SOURCE;
          fields[at + 3] = sums[2];
          fields[at + 4] = sums[3];
          fields[at + 5] = count > 4 && sums[4] >= 0 && sums[4] < nameCount ? nameOffset + sums[4] : 0;
        } else {
          this.#isSorted &&= (line - this.#lastLine || sums[0] - this.#lastColumn) >= 0;
          this.#lastLine = line;
          this.#lastColumn = sums[0];
          block.minSource = Math.min(block.minSource, sums[1]);
          block.maxSource = Math.max(block.maxSource, sums[1]);
        }
        index++;
        count = 0;
      }
      if (code === SEMICOLON) {
        line++;
        sums[0] = 0;
      }
    }
    cursor.position = position;
    cursor.index = index;
    cursor.line = line;
  }

  /** Mappings at the same position keep their order. */
  sort(): void {
    if (this.#isSorted) {
      return;
    }
    const order = Uint32Array.from({length: this.#length}, (_, index) => index);
    order.sort((a, b) => this.line(a) - this.line(b) || this.column(a) - this.column(b) || a - b);
    this.#blocks = this.#blocks.map((_, number) => {
      const indices = order.subarray(number * BLOCK_SIZE, (number + 1) * BLOCK_SIZE);
      const fields = new Int32Array(indices.length * FIELDS).map((_, at) =>
        this.#field(indices[Math.floor(at / FIELDS)], at % FIELDS),
      );
      return {cursors: [], fields, minSource: 0, maxSource: 2 ** 30};
    });
    this.#isSorted = true;
  }

  /** The last mapping at or before the position, or -1. */
  lastIndexAt(line: number, column: number): number {
    let low = 0;
    let high = this.#length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (this.line(middle) < line || (this.line(middle) === line && this.column(middle) <= column)) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low - 1;
  }

  /** The mappings that refer to any of the sources, in ascending order. */
  indicesOfSources(sources: readonly number[]): number[] {
    const indices = [];
    for (const [number, {minSource, maxSource}] of this.#blocks.entries()) {
      const candidates = sources.filter(source => source >= minSource && source <= maxSource);
      const end = candidates.length ? Math.min((number + 1) * BLOCK_SIZE, this.#length) : 0;
      for (let index = number * BLOCK_SIZE; index < end; index++) {
        if (candidates.includes(this.sourceIndex(index))) {
          indices.push(index);
        }
      }
    }
    return indices;
  }
}

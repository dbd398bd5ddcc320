/*
 * Encodes 4096 mappings in five sections, enough for exactly four blocks, and compares what the
 * table returns with a list built in the same loop.
 */
import {encode, type SourceMapSegment} from '@jridgewell/sourcemap-codec';
import {expect, test} from 'vitest';
import {MappingTable} from './MappingTable.ts';

// With these sizes, sections begin and end both inside blocks and exactly at their boundaries.
const SIZES = [3, 1021, 0, 2500, 572];

test.each(['sorted', 'reversed'])('mappings of many blocks and sections read as they were written, %s', order => {
  const table = new MappingTable();
  const expected: number[][] = [];
  for (const [section, size] of SIZES.entries()) {
    const lines: SourceMapSegment[][] = [];
    const lineOffset = (order === 'sorted' ? section : SIZES.length - section) * 100;
    for (let i = 0; i < size; i++) {
      const [line, source] = [i >> 6, i >> 9];
      (lines[line] ??= []).push([i * 3, source, (i * 7) % 1000, i % 11]);
      expected.push([lineOffset + line, i * 3, section * 10 + source, (i * 7) % 1000, i % 11]);
    }
    table.addSection({
      text: encode(lines),
      lineOffset,
      columnOffset: 0,
      sourceOffset: section * 10,
      nameOffset: 1,
      nameCount: 0,
    });
  }
  table.sort();
  expected.sort((a, b) => a[0] - b[0]);

  expect(table.indicesOfSources([0, 32])).toEqual([...expected.keys()].filter(i => [0, 32].includes(expected[i][2])));
  // Columns are 3 apart within a line, so one column further still belongs to the same mapping.
  // Index 2048 is the first of the third block.
  expect(table.lastIndexAt(expected[2048][0], expected[2048][1] + 1)).toBe(2048);
  const read = (i: number) => [
    table.line(i),
    table.column(i),
    table.sourceIndex(i),
    table.sourceLine(i),
    table.sourceColumn(i),
  ];
  expect(Array.from({length: table.length}, (_, i) => read(i))).toEqual(expected);
});

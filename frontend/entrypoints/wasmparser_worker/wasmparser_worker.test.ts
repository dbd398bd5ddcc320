/*
 * Builds small WebAssembly modules byte by byte and checks the messages that their disassembly
 * posts, both for a module that takes several chunks and for input that can't be read.
 */
import {expect, test} from 'vitest';
import {type Disassembly, dissambleWASM, type WorkerMessage} from './wasmparser_worker.ts';

/**
 * Seven bits per byte, lowest first, with the high bit set on all but the last: 302 becomes [174,
 * 2], as 302 = 46 + 2 * 128 and 46 + 128 = 174.
 */
const leb128 = (value: number): number[] => (value < 128 ? [value] : [(value & 127) | 128, ...leb128(value >> 7)]);
const sized = (bytes: number[]) => [...leb128(bytes.length), ...bytes];
const I32_CONST = 0x41;

/** A module of so many equal functions, of which the first is exported as "f". */
function moduleOf(functions: number): Buffer {
  // The content is 1 + 100 * 3 + 1 = 302 bytes, and its length takes two more, so each function
  // adds 304 bytes of code.
  const body = sized([0, ...Array(100).fill([I32_CONST, 7, 0x1a]).flat(), 0x0b]);
  return Buffer.from([
    ...[0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    ...[1, ...sized([1, 0x60, 0, 0])],
    ...[3, ...sized([...leb128(functions), ...Array(functions).fill(0)])],
    ...[7, ...sized([1, 1, 0x66, 0, 0])],
    ...[10, ...sized([...leb128(functions), ...Array(functions).fill(body).flat()])],
  ]);
}

function messagesFor(content: string): WorkerMessage[] {
  const messages: WorkerMessage[] = [];
  dissambleWASM({content}, message => messages.push(message));
  return messages;
}

test('a module of several chunks has each line at the offset of its instruction', () => {
  const module = moduleOf(1000);
  const messages = messagesFor(module.toString('base64'));
  const {lines, offsets, functionBodyOffsets} = (messages.pop() as {result: Disassembly}).result;
  // The module has 305,032 bytes. Chunks end at 131,072 and 262,144, just under 43% and 86%, and a
  // little before each end may be left unconsumed. The final 100 comes after the last chunk.
  expect(messages).toEqual([42, 85, 100].map(percentage => ({event: 'progress', params: {percentage}})));
  expect(lines[1]).toContain('(export "f")');
  expect(offsets).toHaveLength(lines.length);
  const constants = offsets.filter((_, index) => lines[index].includes('i32.const 7'));
  // 1000 functions with 100 constants each. Offsets counted from the start of a chunk instead of
  // the module would repeat or point at other bytes.
  expect(new Set(constants).size).toBe(100_000);
  expect(constants.every(offset => module[offset] === I32_CONST)).toBe(true);
  expect(functionBodyOffsets).toHaveLength(1000);
});

test.each([
  ['nothing', ''],
  ['no module', btoa('just some text')],
  ['half a module', moduleOf(2).subarray(0, 400).toString('base64')],
])('%s is answered with an error', (_, content) => {
  expect(messagesFor(content).at(-1)).toEqual({method: 'disassemble', error: expect.any(Error)});
});

/*
 * Runs disassembleWasm() with its actual worker, once to a result and once to a rejection.
 */
import {expect, test} from 'vitest';
import {disassembleWasm} from './disassembleWasm.ts';

test('the worker disassembles a module, and reports invalid bytes', async () => {
  const disassembly = await disassembleWasm('AGFzbQEAAAABBwFgAn9/AX8DAgEABwcBA2FkZAAACgkBBwAgACABags=');
  // Found by byte offset, so wrong offsets fail too.
  expect(disassembly.lines[disassembly.bytecodeOffsetToLineNumber(0x27)].trim()).toBe('i32.add');
  await expect(disassembleWasm(btoa('just some text'))).rejects.toThrow();
});

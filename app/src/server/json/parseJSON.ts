import {randomUUID} from 'node:crypto';
import {ExactNumber, isRounded, mayContainRounded} from './ExactNumber.ts';
import {endOfText} from './endOfText.ts';
import {TOO_LARGE} from './values.ts';

/** Bytes of a JSON text that is parsed without further ado, since its values can't need much memory. */
export const SHORT = 64 << 10;
/** The stack would not suffice to write deeper values again. */
const MAX_DEPTH = 1000;
const MAX_MEMORY = 256 << 20;

const QUOTE = 0x22;
/** The memory that values need for each character outside of strings. */
const memoryFor = new Uint8Array(256);
memoryFor[0x7b] = 64; // {
memoryFor[0x5b] = 48; // [
memoryFor[0x3a] = 32; // :
memoryFor[0x2c] = 24; // ,
const MEMORY_FOR_NUMBER = 250;
const inNumber = new Uint8Array(256);
for (const byte of Buffer.from('0123456789+-.eE')) {
  inNumber[byte] = 1;
}

/** Marks the texts that stand for numbers while JSON is parsed. No peer knows it. */
const NUMBER = `${randomUUID().slice(0, 8)}:`;

/** A value of a JSON text, and what is parsed in its place. */
interface Replacement {
  start: number;
  end: number;
  text: string;
}

/**
 * The same as `JSON.parse`, but for everything that peers may send. Numbers that would be rounded, such as 64-bit ids,
 * become an `ExactNumber`. A text takes the place of each list or object that needs too much memory or is nested too
 * deeply, so that the rest of the message stays. Strings may have any length.
 */
export function parseJSON(json: Buffer): unknown {
  if (json.length <= SHORT) {
    const text = json.toString();
    if (!mayContainRounded(json, text)) {
      return JSON.parse(text);
    }
  }
  const pieces: string[] = [];
  let position = 0;
  let hasNumbers = false;
  for (const {start, end, text} of findReplacements(json)) {
    pieces.push(json.toString('utf8', position, start), `"${text}"`);
    position = end;
    hasNumbers ||= text !== TOO_LARGE;
  }
  pieces.push(json.toString('utf8', position));
  return JSON.parse(pieces.join(''), hasNumbers ? restoreNumber : undefined);
}

function restoreNumber(_name: string, value: unknown): unknown {
  return typeof value === 'string' && value.startsWith(NUMBER) ? new ExactNumber(value.slice(NUMBER.length)) : value;
}

function findReplacements(json: Buffer): Replacement[] {
  const replacements: Replacement[] = [];
  /** Where each open list or object begins, and the memory for all that is before it. */
  const open: {start: number; memoryBefore: number}[] = [];
  let depth = 0;
  let memory = 0;
  for (let i = 0; i < json.length; i++) {
    const byte = json[i];
    memory += memoryFor[byte];
    switch (byte) {
      case QUOTE:
        i = lastOfText(json, i);
        break;
      case 0x5b: // [
      case 0x7b: // {
        if (depth++ <= MAX_DEPTH) {
          open.push({start: i, memoryBefore: memory});
        }
        break;
      case 0x5d: // ]
      case 0x7d: // }
        if (--depth <= MAX_DEPTH) {
          const {start, memoryBefore} = open.pop() ?? fail();
          // What is short by itself is only replaced together with what contains it.
          if (depth === MAX_DEPTH || (memory > MAX_MEMORY && i - start > SHORT)) {
            while (replacements.length > 0 && replacements[replacements.length - 1].start > start) {
              replacements.pop();
            }
            replacements.push({start, end: i + 1, text: TOO_LARGE});
            memory = memoryBefore;
          }
        }
        break;
      default:
        if (inNumber[byte] === 1) {
          const start = i;
          while (inNumber[json[i + 1]] === 1) {
            i++;
          }
          if (isRounded(json, start, i + 1)) {
            replacements.push({start, end: i + 1, text: NUMBER + json.toString('latin1', start, i + 1)});
            memory += MEMORY_FOR_NUMBER;
          }
        }
    }
  }
  return depth === 0 ? replacements : fail();
}

/** The index of the quote that ends the string. */
export function lastOfText(json: Buffer, start: number): number {
  // Most strings are short.
  for (let i = start + 1; i < start + 32; i++) {
    if (json[i] === QUOTE) {
      return i;
    }
    if (json[i] === 0x5c) {
      break;
    }
  }
  const end = endOfText(json, start);
  return end < 0 ? fail() : end - 1;
}

export function fail(): never {
  throw new SyntaxError('Invalid JSON');
}

import {WorkSlices} from '#core/common/WorkSlices.ts';

/** So much the platform parses in a moment. */
const STRETCH = 300_000;
const MAX_DEPTH = 20;

/** Finds, outside of texts, what could be an integer that no number holds. */
const LONG_INTEGER = /[:,[\s-]\d{16}/;

/**
 * The same as `JSON.parse`, but a long text is parsed stretch by stretch, with the page staying alive, and integers of
 * any length are exact: ids of 64 bits would come out as their neighbours. Those too long for a number are a `bigint`.
 */
export async function parseLongJSON(text: string): Promise<unknown> {
  return parseValue(text, 0, text.length, new WorkSlices(), 0);
}

async function parseValue(
  text: string,
  start: number,
  end: number,
  slices: WorkSlices,
  depth: number,
): Promise<unknown> {
  const [from, to] = withoutBlanks(text, start, end);
  const isArray = text[from] === '[' && text[to - 1] === ']';
  const isObject = text[from] === '{' && text[to - 1] === '}';
  if (to - from <= STRETCH || depth > MAX_DEPTH || (!isArray && !isObject)) {
    return parseExactly(text.slice(from, to));
  }

  const list: unknown[] = [];
  const object = {};
  const last = to - 1;
  for (let memberStart = from + 1; memberStart <= last; ) {
    const memberEnd = endOfMembers(text, memberStart, last);
    const isLong = memberEnd - memberStart > STRETCH;
    if (isArray && isLong) {
      list.push(await parseValue(text, memberStart, memberEnd, slices, depth + 1));
    } else if (isLong) {
      const [nameStart] = withoutBlanks(text, memberStart, memberEnd);
      const colon = text.indexOf(':', endOfString(text, nameStart));
      // With the value left out, the platform judges the rest.
      const member = JSON.parse(`{${text.slice(memberStart, colon + 1)}0}`);
      const [name] = Object.keys(member);
      addMembers(object, {[name]: await parseValue(text, colon + 1, memberEnd, slices, depth + 1)});
    } else {
      const members = text.slice(memberStart, memberEnd);
      const isEmpty = isArray
        ? !appendAll(list, parseExactly(`[${members}]`) as unknown[])
        : !addMembers(object, parseExactly(`{${members}}`) as object);
      if (isEmpty) {
        throw new SyntaxError('A comma with nothing behind it');
      }
    }
    memberStart = memberEnd + 1;
    if (slices.isOver()) {
      await slices.next();
    }
  }
  return isArray ? list : object;
}

function parseExactly(text: string): unknown {
  if (!LONG_INTEGER.test(text)) {
    return JSON.parse(text);
  }
  return JSON.parse(text, (_name, value, context?: {source?: string}) => {
    const source = context?.source ?? '';
    return typeof value === 'number' && !Number.isSafeInteger(value) && /^-?\d+$/.test(source) ? BigInt(source) : value;
  });
}

function appendAll(list: unknown[], members: unknown[]): number {
  for (const member of members) {
    list.push(member);
  }
  return members.length;
}

function addMembers(object: object, members: object): number {
  const entries = Object.entries(members);
  for (const [name, value] of entries) {
    // An assignment would treat the name "__proto__" as an order.
    Object.defineProperty(object, name, {value, configurable: true, enumerable: true, writable: true});
  }
  return entries.length;
}

function withoutBlanks(text: string, start: number, end: number): [from: number, to: number] {
  const isBlank = (index: number) => ' \n\r\t'.includes(text[index]);
  let [from, to] = [start, end];
  while (from < to && isBlank(from)) {
    from++;
  }
  while (to > from && isBlank(to - 1)) {
    to--;
  }
  return [from, to];
}

/** Where a stretch of whole members ends, at a comma or at the end; it is too long only if it is a single member. */
function endOfMembers(text: string, start: number, end: number): number {
  let depth = 0;
  let lastComma = -1;
  for (let i = start; i < end; i++) {
    switch (text.charCodeAt(i)) {
      case 0x22: // "
        i = endOfString(text, i);
        break;
      case 0x5b: // [
      case 0x7b: // {
        depth++;
        break;
      case 0x5d: // ]
      case 0x7d: // }
        depth--;
        break;
      case 0x2c: // ,
        if (!depth) {
          if (i - start > STRETCH) {
            return lastComma === -1 ? i : lastComma;
          }
          lastComma = i;
        }
        break;
    }
  }
  return end - start > STRETCH && lastComma !== -1 ? lastComma : end;
}

/** The place of the closing quote; behind the text when there is none. */
function endOfString(text: string, start: number): number {
  for (let quote = text.indexOf('"', start + 1); quote !== -1; quote = text.indexOf('"', quote + 1)) {
    let backslashes = 0;
    while (text[quote - 1 - backslashes] === '\\') {
      backslashes++;
    }
    if (backslashes % 2 === 0) {
      return quote;
    }
  }
  return text.length;
}

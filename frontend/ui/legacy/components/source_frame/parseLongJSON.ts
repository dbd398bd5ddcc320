import {WorkSlices} from '#core/common/async/WorkSlices.ts';
import {readNumber} from '#core/platform/ExactNumber.ts';

/** `JSON.parse` is quick up to this length. */
const STRETCH = 300_000;
const MAX_DEPTH = 20;

/** Finds possible numbers outside of strings that JavaScript would round. */
const LONG_NUMBER = /[:,[\s-]\d[\d.]{15}/;

/**
 * The same as `JSON.parse`, but a long text is parsed in pieces, so that the page isn't blocked. Numbers that would be
 * rounded, such as 64-bit ids, become an `ExactNumber`.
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
      // `JSON.parse` checks the rest of the member, with 0 in place of the value.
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
  if (!LONG_NUMBER.test(text)) {
    return JSON.parse(text);
  }
  return JSON.parse(text, (_name, value, context?: {source?: string}) =>
    typeof value === 'number' && context?.source ? readNumber(context.source) : value,
  );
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
    // An assignment to "__proto__" would change the prototype.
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

/** The end of a piece that consists of whole members. Only a piece of a single member may exceed the usual length. */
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

/** The index of the closing quote, or the length of the text when there is none. */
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

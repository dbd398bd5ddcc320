import type {SourceMap} from './Converter.ts';

const MARKER = '//# recorderSourceMap=';
const DIGITS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** Removes the source map from a text that an extension wrote. If there are several, the last one counts. */
export function splitSourceMap(text: string): [text: string, sourceMap: SourceMap | undefined] {
  const isMap = (line: string): boolean => line.trim().startsWith(MARKER);
  const lines = text.split('\n');
  const mapLine = lines.findLast(isMap);
  return [
    lines.filter(line => !isMap(line)).join('\n'),
    mapLine === undefined ? undefined : decode(mapLine.trim().slice(MARKER.length)),
  ];
}

/** Each number is stored in groups of five bits, lowest first. The sixth bit says that another group follows. */
function decode(text: string): number[] {
  const numbers: number[] = [];
  let value = 0;
  let factor = 1;
  for (const character of text) {
    const digit = DIGITS.indexOf(character);
    value += (digit & 31) * factor;
    factor *= 32;
    if (!(digit & 32)) {
      numbers.push(value);
      value = 0;
      factor = 1;
    }
  }
  return numbers;
}

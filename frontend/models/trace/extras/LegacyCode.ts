import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {getScriptGeneratedSizes, type Script} from '#models/trace/handlers/ScriptsHandler.ts';

// Finds code that only old browsers need. Sizes are measured in the script itself, so they hold for any version of a
// polyfill and any minifier.

export interface LegacyCodeResult {
  estimatedByteSavings: number;
  /** The first place of each, counted from 0. */
  matches: Array<{name: string; line: number; column: number}>;
}

/** What every current browser has, by the object that holds it. */
const BUILT_INS: Record<string, string> = {
  Array: 'from isArray of',
  'Array.prototype':
    'at concat copyWithin every fill filter find findIndex findLast findLastIndex flat flatMap forEach includes indexOf join map reduce reduceRight slice some sort',
  'Date.prototype': 'toISOString toJSON',
  'Function.prototype': 'bind',
  Math: 'cbrt clz32 fround hypot imul log10 log2 sign trunc',
  Number: 'isFinite isInteger isNaN isSafeInteger parseFloat parseInt',
  Object:
    'assign create entries freeze fromEntries getOwnPropertyDescriptors getPrototypeOf hasOwn is keys setPrototypeOf values',
  Promise: 'allSettled any',
  'Promise.prototype': 'finally',
  Reflect: 'apply construct defineProperty deleteProperty get has ownKeys set',
  String: 'fromCodePoint raw',
  'String.prototype':
    'at codePointAt endsWith includes matchAll padEnd padStart repeat replaceAll startsWith trim trimEnd trimStart',
};

/** Each finds the holder, a sign that its prototype is meant, and the member. The definition follows. */
const POLYFILL_PATTERNS = [
  /\b([A-Z][a-z]+)(\.prototype)?(?:\.|\[["'`])(\w+)(?:["'`]\])?\s*=\s*(?:[\w.]+\s*\|\|\s*)?(?=function\b)/g,
  /defineProperty\(\s*([A-Z][a-z]+)(\.prototype)?\s*,\s*["'`](\w+)["'`]\s*,/g,
  /target:\s*["'`](\w+)["'`]\s*,\s*(proto)?[^{}]{0,200}\}\s*,\s*(?=\{\s*(\w+))/g,
];

/**
 * The helpers of transpilers, known by the messages that they throw, and the most characters that they take, even
 * unminified. A longer function is the page's own: a minifier has merged a helper into it.
 */
const HELPERS: Record<string, [message: RegExp, maxLength: number]> = {
  'Transpiled classes': [
    /Cannot call a class as a function|Super expression must either be null|Class extends value /g,
    800,
  ],
  'Transpiled generators and async functions': [/Generator is already (?:running|executing)/g, 3000],
  'Transpiled spread and destructuring': [/Invalid attempt to (?:spread|destructure|iterate) non-iterable/g, 2000],
};

const LEGACY_PACKAGES =
  /node_modules\/(core-js(?:-pure)?|regenerator-runtime|es[56]-shim|es6-promise|promise-polyfill|whatwg-fetch|@babel\/runtime)\//;

/** The end of the first pair of braces from `start` on. Braces in strings don't count. */
function endOfBlock(text: string, start: number): number {
  const tokens = /"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'|`(?:[^`\\]|\\.)*`|[{}]/g;
  tokens.lastIndex = start;
  let depth = 0;
  for (let token = tokens.exec(text); token; token = tokens.exec(text)) {
    if (token[0] === '{') {
      depth++;
    } else if (token[0] === '}' && --depth <= 0) {
      return tokens.lastIndex;
    }
  }
  return start;
}

/** The outermost function around `index` that isn't longer than `maxLength`, or only the place itself if there is none. */
function functionAround(text: string, index: number, maxLength: number): {start: number; end: number} {
  const from = Math.max(0, index - maxLength);
  const nearby = text.slice(from, index + maxLength);
  // The word in `typeof x === "function"` starts none.
  for (const match of text.slice(from, index).matchAll(/\bfunction\b[\s\w$*]*\(/g)) {
    const end = endOfBlock(nearby, match.index);
    if (from + end > index && end - match.index <= maxLength) {
      return {start: from + match.index, end: from + end};
    }
  }
  return {start: index, end: index};
}

function definitionsIn(text: string): Array<{name: string; start: number; end: number}> {
  const found = [];
  for (const match of POLYFILL_PATTERNS.flatMap(pattern => [...text.matchAll(pattern)])) {
    const holder = match[2] ? `${match[1]}.prototype` : match[1];
    if (Object.hasOwn(BUILT_INS, holder) && BUILT_INS[holder].split(' ').includes(match[3])) {
      found.push({
        name: `${holder}.${match[3]}`,
        start: match.index,
        end: endOfBlock(text, match.index + match[0].length),
      });
    }
  }
  for (const [name, [message, maxLength]] of Object.entries(HELPERS)) {
    for (const {index} of text.matchAll(message)) {
      found.push({name, ...functionAround(text, index, maxLength)});
    }
  }
  return found.sort((a, b) => a.start - b.start);
}

/** With a source map the whole of each polyfill package counts; without one, only the definitions that are found. */
export function detectLegacyJavaScript(script: Script): LegacyCodeResult {
  const text = script.content ?? '';
  const matches = new Map<string, LegacyCodeResult['matches'][number]>();
  let definedBytes = 0;
  let reached = 0;
  for (const {name, start, end} of definitionsIn(text)) {
    definedBytes += Math.max(0, end - Math.max(start, reached));
    reached = Math.max(reached, end);
    getWithDefault(matches, name, () => {
      const lines = text.slice(0, start).split('\n');
      return {name, line: lines.length - 1, column: lines.at(-1)!.length};
    });
  }
  let packageBytes = 0;
  const sizes = getScriptGeneratedSizes(script);
  for (const [source, bytes] of sizes && 'files' in sizes ? sizes.files : []) {
    const name = LEGACY_PACKAGES.exec(source)?.[1];
    if (name) {
      packageBytes += bytes;
      getWithDefault(matches, name, () => {
        const first = script.sourceMap?.mappings().find(({sourceURL}) => sourceURL === source);
        return {name, line: first?.lineNumber ?? 0, column: first?.columnNumber ?? 0};
      });
    }
  }
  return {estimatedByteSavings: Math.max(definedBytes, packageBytes), matches: [...matches.values()]};
}

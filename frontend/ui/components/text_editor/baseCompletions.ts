/*
 * Builds the shared sets of fixed completions when the module loads. Names are kept as
 * blank-separated lists, split into entries with a label and a type, and combined per kind of
 * target. Every set gets the keywords; the app and page sets also share the general constants and
 * functions.
 */
import {CompletionSet} from './CompletionSet.ts';

/**
 * Literals such as `null`, `true` and `undefined` stand here, so they are offered as keywords and
 * not as variables.
 */
const keywords = `async await break case catch class const continue debugger default delete do else export extends false
  finally for function if import in instanceof let new null of return static super switch this throw true try typeof
  undefined var void while with yield`;

const constants = 'Infinity JSON Math NaN Atomics Intl Reflect WebAssembly console globalThis performance';

/**
 * Classes are listed among the functions and get the same type. A name added here reaches the app
 * and page sets, but not the script set.
 */
const functions = `AggregateError Array ArrayBuffer BigInt BigInt64Array BigUint64Array Boolean DataView Date Error
  EvalError FinalizationRegistry Float32Array Float64Array Function Int16Array Int32Array Int8Array Map Number Object
  Promise Proxy RangeError ReferenceError RegExp Set SharedArrayBuffer String Symbol SyntaxError TypeError URIError
  Uint16Array Uint32Array Uint8Array Uint8ClampedArray WeakMap WeakRef WeakSet decodeURI decodeURIComponent encodeURI
  encodeURIComponent eval isFinite isNaN parseFloat parseInt AbortController Blob FormData Headers Request Response URL
  URLSearchParams WebSocket XMLHttpRequest clearInterval clearTimeout fetch queueMicrotask setInterval setTimeout`;

const appConstants = 'global navigator';
const appFunctions = `cancelAnimationFrame cancelIdleCallback clearImmediate requestAnimationFrame requestIdleCallback
  require setImmediate alert`;

/**
 * These names go into the page and script sets; the app set leaves them out.
 */
const consoleConstants = '$0 $1 $2 $3 $4 $_';
const consoleFunctions = `clear copy debug dir dirxml inspect keys monitor profile profileEnd queryObjects table undebug
  unmonitor values`;

const pageConstants = `caches crypto document frames history indexedDB localStorage location navigator origin parent
  screen self sessionStorage top visualViewport window`;
const pageFunctions = `CustomEvent DOMParser Element Event EventTarget File FileReader HTMLElement Image
  IntersectionObserver MutationObserver Node ResizeObserver Worker addEventListener alert atob btoa cancelAnimationFrame
  confirm getComputedStyle matchMedia postMessage prompt removeEventListener requestAnimationFrame structuredClone
  $ $$ $x getEventListeners monitorEvents unmonitorEvents`;

/**
 * Splitting at any run of whitespace lets a list wrap over several lines. A list must not begin or
 * end with a blank, which would add an entry with an empty label.
 */
const typed = (type: string, names: string) => names.split(/\s+/).map(label => ({label, type}));

/**
 * Callers join lists with a blank between them; without it, `performance` and `global` would merge
 * into one label.
 */
const createSet = (variables: string, callables: string): CompletionSet =>
  new CompletionSet([...typed('keyword', keywords), ...typed('variable', variables), ...typed('function', callables)]);

/** The global names that every app has, also without a page. */
export const appCompletions = createSet(`${constants} ${appConstants}`, `${functions} ${appFunctions}`);

/** The global names of a page, including those of the console. */
export const pageCompletions = createSet(
  `${constants} ${pageConstants} ${consoleConstants}`,
  `${functions} ${pageFunctions} ${consoleFunctions}`,
);

/** What a Node process or a worker can't tell by itself. Which global names it has differs from one to the other. */
export const scriptCompletions = createSet(consoleConstants, consoleFunctions);

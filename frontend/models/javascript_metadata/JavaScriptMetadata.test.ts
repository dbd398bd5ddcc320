/*
 * Checks the three lookups of the metadata against a sample of built-in functions: plain
 * functions, methods of an object and static methods. The tables also hold names that must not be
 * found, so that a lookup doesn't answer for another kind of function.
 */
import {expect, it} from 'vitest';
import {JavaScriptMetadataImpl} from './JavaScriptMetadata.ts';

const metadata = JavaScriptMetadataImpl.instance();
/**
 * Joins the parameters of each signature. A function without parameters thus shows as `['']`,
 * while an unknown one stays `null`.
 */
const show = (signatures: string[][] | null) => signatures?.map(signature => signature.join(', ')) ?? null;

it.each([
  ['parseInt', ['string, radix?']],
  ['setTimeout', ['handler, timeout?, ...arguments']],
  // There are several `close` functions with different parameters.
  ['close', null],
  ['push', null],
  ['toString2', null],
])('knows the plain function %s', (name, signatures) =>
  expect(show(metadata.signaturesForNativeFunction(name))).toEqual(signatures),
);

// `replace` has two signatures, and `from` is `null` because it belongs to the constructor and not
// to an array.
it.each([
  ['push', 'Array', ['...items']],
  ['reduce', 'Array', ['callbackfn, initialValue?']],
  ['set', 'Map', ['key, value']],
  ['max', 'Math', ['...values']],
  ['log', 'console', ['...data']],
  ['close', 'WebSocket', ['code?, reason?']],
  ['json', 'Response', ['']],
  ['fillRect', 'CanvasRenderingContext2D', ['x, y, w, h']],
  ['replace', 'String', ['searchValue, replaceValue', 'searchValue, replacer']],
  ['from', 'Array', null],
  ['push', 'Map', null],
  ['constructor', 'Array', null],
])('knows %s of an object of class %s', (name, receiver, signatures) =>
  expect(show(metadata.signaturesForInstanceMethod(name, receiver))).toEqual(signatures),
);

// `json` of `Response` takes parameters here but none as an instance method, which shows that the
// two are stored apart.
it.each([
  ['isArray', 'Array', ['arg']],
  ['assign', 'Object', ['target, ...sources']],
  ['json', 'Response', ['data, init?']],
  ['push', 'Array', null],
])('knows the static method %s of %s', (name, receiver, signatures) =>
  expect(show(metadata.signaturesForStaticMethod(name, receiver))).toEqual(signatures),
);

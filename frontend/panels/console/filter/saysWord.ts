import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ConsoleMessage, MessageParameter} from '#core/sdk/runtime/ConsoleMessage.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';

/** Types of calls whose rows show only the logged values. */
const PLAIN_TYPES: ReadonlySet<string> = new Set(['log', 'debug', 'info', 'error', 'warning']);
/** Subtypes whose rows show the properties in the preview. */
const LISTED_SUBTYPES: ReadonlySet<string | undefined> = new Set([undefined, 'array', 'map', 'set']);
const WORD = /^[\p{L}\p{N}_]+$/u;
/** Stands before each function, although no app has logged it. */
const FUNCTION_SIGN = 'ƒ';
const FORMATTED = /[%\x1B]/;
/** Characters that are shown as escape sequences inside quotes. */
const ESCAPED = /[\0-\x1F\\\x7F-\x9F\u2028\u2029\uFEFF]|\p{Surrogate}/u;

export function isWord(text: string): boolean {
  return WORD.test(text) && !text.includes(FUNCTION_SIGN);
}

/**
 * Tells from the logged values whether a row contains the word. This avoids building the text of most rows when a
 * filter checks a hundred thousand of them. Returns null if only the full text can tell. The word must be in lower case
 * and fulfil `isWord`, so that no match can extend from one value into the next.
 */
export function saysWord({source, type, parameters}: ConsoleMessage, word: string): boolean | null {
  if (source !== 'console-api' || !PLAIN_TYPES.has(type) || !parameters?.length) {
    return null;
  }
  const [first] = parameters;
  const isFormatted = isText(first);
  if (isFormatted && FORMATTED.test(String(first.value))) {
    return null;
  }
  let isUnclear = false;
  for (const parameter of parameters) {
    if (isText(parameter)) {
      const text = String(parameter.value);
      if (contains(text, word)) {
        return true;
      }
      isUnclear ||= !isFormatted && ESCAPED.test(text);
    } else {
      isUnclear ||= typeof parameter === 'string' || mayShow(parameter, word);
    }
  }
  return isUnclear ? null : false;
}

type ObjectParameter = Exclude<MessageParameter, string>;

function isText(parameter: MessageParameter): parameter is ObjectParameter {
  return typeof parameter === 'object' && parameter.type === 'string';
}

function contains(text: string | undefined, word: string): boolean {
  return Boolean(text) && text!.toLowerCase().includes(word);
}

function mayShow({type, subtype, value, description, preview}: ObjectParameter, word: string): boolean {
  if (type !== 'object' || subtype === 'null') {
    return type === 'function' || contains(description ?? String(value ?? subtype ?? type), word);
  }
  return !preview || mayPreviewShow(preview, word);
}

function mayPreviewShow(preview: Protocol.Runtime.ObjectPreview, word: string): boolean {
  const {subtype, description, overflow, properties = [], entries = []} = preview;
  const hasHoles = subtype === 'array' && !overflow && properties.length < RemoteObject.arrayLength(preview);
  return (
    !LISTED_SUBTYPES.has(subtype) ||
    hasHoles ||
    contains(description, word) ||
    properties.some(
      ({name, value}) => contains(name, word) || contains(value, word) || (value !== undefined && ESCAPED.test(value)),
    ) ||
    entries.some(({key, value}) => (key && mayPreviewShow(key, word)) || mayPreviewShow(value, word))
  );
}

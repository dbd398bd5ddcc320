/*
 * Builds the inline text of a function from the source text that the runtime gives as its
 * description. The text is first freed of accessor keywords, then split into a prefix, the
 * remaining body and a short form, of which either the body or the short form is shown.
 * `formatObjectAsFunction` adds what needs a request to the runtime: the function's name as a
 * fallback and its location for the click.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';

const MAX_TOOLTIP_LENGTH = 500;
const MAX_PREVIEW_LENGTH = 200;
const MAX_ARROW_FUNCTION_LENGTH = 60;

/**
 * Finds the parenthesis that closes the parameters by the brace behind it, so `add(item) {`
 * matches at `)`. Arrow functions have `=>` in between and don't match there.
 */
const END_OF_PARAMETERS = /\)\s*\{/;

interface FunctionText {
  prefix: string;
  body: string;
  abbreviation: string;
}

/** A function by its name and parameters, or by the beginning of its text. */
export function valueElementForFunctionDescription(
  description?: string,
  includePreview?: boolean,
  defaultName?: string,
): HTMLElement {
  const element = document.createElement('span');
  element.className = 'object-value-function';
  const {prefix, body, abbreviation} = analyze(withoutAccessorKind(description ?? ''), defaultName ?? '');
  if (prefix) {
    element.createChild('span', 'object-value-function-prefix').textContent = `${prefix} `;
  }
  element.append(
    includePreview ? trimEndWithMaxLength(body.trim(), MAX_PREVIEW_LENGTH) : abbreviation.replaceAll('\n', ' '),
  );
  Tooltip.install(element, trimEndWithMaxLength(description ?? '', MAX_TOOLTIP_LENGTH));
  return element;
}

/**
 * Turns `function get size() {` into `function size() {` and `get size() {` into `size() {`, so
 * that `get` doesn't become part of the name.
 */
function withoutAccessorKind(text: string): string {
  return text
    .replace(/^function [gs]et /, 'function ')
    .replace(/^function [gs]et\(/, 'function(')
    .replace(/^[gs]et /, '');
}

function analyze(text: string, defaultName: string): FunctionText {
  if (/^class[ {]/.test(text)) {
    const body = text.slice('class'.length);
    const name = body.trim().match(/^[^{\s]+/)?.[0];
    // In `class extends Base {`, the first word is `extends` and not a name, so the default name
    // is used.
    return {prefix: 'class', body, abbreviation: name && name !== 'extends' ? name : defaultName};
  }
  // The generator pattern must come before the plain one, which would match `function*` as well
  // and leave the star in the name. The lookaheads keep a method called `functionOne` from being
  // taken for the keyword.
  const kinds: ReadonlyArray<[RegExp, string]> = [
    [/^async\s+function(?![$\p{ID_Continue}])/u, 'async \u0192'],
    [/^function\*/, '\u0192*'],
    [/^\*/, '\u0192*'],
    [/^function(?![$\p{ID_Continue}])/u, '\u0192'],
  ];
  for (const [keyword, prefix] of kinds) {
    if (keyword.test(text)) {
      const body = text.replace(keyword, '');
      return {prefix, body, abbreviation: nameAndArguments(body, defaultName)};
    }
  }
  const arrow = text.indexOf('=>');
  const endOfParameters = text.search(END_OF_PARAMETERS);
  // An arrow behind the parameters of a method belongs to the method's body.
  if (arrow > 0 && (endOfParameters === -1 || arrow < endOfParameters)) {
    return {prefix: '', body: text, abbreviation: abbreviateArrowFunction(text, arrow, defaultName)};
  }
  return {prefix: '\u0192', body: text, abbreviation: nameAndArguments(text, defaultName)};
}

/**
 * A known name wins over the text. Otherwise a long `(a, b) => …` is cut behind its arrow, which
 * gives `(a, b) => {…}`.
 */
function abbreviateArrowFunction(text: string, arrow: number, defaultName: string): string {
  if (defaultName) {
    return `${defaultName}()`;
  }
  return text.length > MAX_ARROW_FUNCTION_LENGTH ? `${text.slice(0, arrow + 2)} {\u2026}` : text;
}

/**
 * For `add(item) { … }`, `start` is 3 and `end` is 8, which gives `add(item)`. If no parameters
 * are found, the default name gets empty parentheses.
 */
function nameAndArguments(text: string, defaultName: string): string {
  const start = text.indexOf('(');
  const end = text.search(END_OF_PARAMETERS);
  return start !== -1 && end > start
    ? (text.slice(0, start).trim() || defaultName) + text.slice(start, end + 1)
    : `${defaultName}()`;
}

/**
 * Fills the element once the runtime has sent the function's name and location. With `linkify`, a click opens the
 * location.
 */
export async function formatObjectAsFunction(
  functionObject: RemoteObject,
  element: Element,
  linkify: boolean,
  includePreview?: boolean,
  known = functionObject.debuggerModel().functionDetailsPromise(functionObject),
): Promise<void> {
  const details = await known;
  const location = details?.location;
  // Without details the text is still added below, just with no link.
  if (linkify && location) {
    element.classList.add('linkified');
    element.addEventListener('click', () => void reveal(location));
  }
  const name = details?.functionName || (includePreview ? '' : 'anonymous');
  element.append(valueElementForFunctionDescription(functionObject.description, includePreview, name));
}

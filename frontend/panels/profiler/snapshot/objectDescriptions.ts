/*
 * Supplies a short explanation and a documentation link for objects that the engine makes for
 * itself. The table maps a type, or a type and a name joined by a colon, to a text and an anchor,
 * and several keys may share either. describeInternalObject() looks up the pair and translates the
 * text only when it is asked for.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  compiledCodeSummary:
    'What the engine keeps in order to run a function: its bytecode or machine code, and data about it.',
  concatenatedStringSummary: 'A string that refers to the two strings it was joined from, instead of copying them.',
  slicedStringSummary: 'A part of another string. It keeps that whole string alive.',
  internalArraySummary: 'A list that the engine uses for itself. Scripts cannot see it.',
  objectElementsSummary: 'Holds the numbered properties of an object, such as the items of an array.',
  objectPropertiesSummary: 'Holds the named properties that have no room in the object itself.',
  contextSummary: 'Holds the variables of a scope for the functions that were created in it.',
  descriptorArraySummary: 'Lists the property names that objects of one shape have.',
  mapSummary: 'Describes the shape that some objects share. It is not a JavaScript `Map`.',
  internalNodeSummary: 'An object of the browser, outside the JavaScript heap.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/objectDescriptions', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** By type, or by type and name. Each has its text and its anchor in the documentation. */
const DESCRIPTIONS = new Map([
  ['code', [UIStrings.compiledCodeSummary, 'compiled-code']],
  ['concatenated string', [UIStrings.concatenatedStringSummary, 'concatenated-string']],
  ['sliced string', [UIStrings.slicedStringSummary, 'sliced-string']],
  ['array:', [UIStrings.internalArraySummary, 'array']],
  ['array:(object elements)', [UIStrings.objectElementsSummary, 'array']],
  ['array:(object properties)', [UIStrings.objectPropertiesSummary, 'array']],
  ['hidden:system / PropertyArray', [UIStrings.objectPropertiesSummary, 'array']],
  ['object:system / Context', [UIStrings.contextSummary, 'system-context']],
  ['object shape:system / DescriptorArray', [UIStrings.descriptorArraySummary, 'object-shape']],
  ['object shape:system / Map', [UIStrings.mapSummary, 'object-shape']],
  ['native:InternalNode', [UIStrings.internalNodeSummary, 'internal-node']],
]);

/** Explains the engine's own objects, which have no value to show. */
export function describeInternalObject(type: string, name: string): {description: string; link: string} | null {
  // The type alone is tried first, so 'code' matches whatever the name is, and a key with a name
  // would never be reached for such a type. An 'array' named '(object elements)' is found on the
  // second try. With neither key, the empty list leaves both variables undefined.
  const [text, anchor] = DESCRIPTIONS.get(type) ?? DESCRIPTIONS.get(`${type}:${name}`) ?? [];
  // Null tells the caller that there is nothing to explain.
  return text ? {description: i18nString(text), link: documentationAddress(`heap-snapshots#${anchor}`)} : null;
}

import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ComputedStyles, CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {type CSSProperty, hasSubstitutions} from '#core/sdk/css/CSSProperty.ts';

/** What pages have split, by declaration. Rows that are drawn anew have their values at once, and don't blink. */
const known = new Map<string, Protocol.CSS.CSSProperty[]>();

/**
 * Gives the parts of a shorthand with variables their values, or none if they can't be known. The page doesn't split such a
 * shorthand, so it gets the substituted value. Returns whether there are variables.
 */
export async function resolveLonghands(
  shorthand: CSSProperty,
  matchedStyles: CSSMatchedStyles,
  computedStyles: ComputedStyles,
): Promise<boolean> {
  if (!hasSubstitutions(shorthand.value)) {
    return false;
  }
  const {name: shorthandName, ownerStyle} = shorthand;
  const value = shorthand.parseValue(matchedStyles, computedStyles)?.getComputedPropertyValueText().trim();
  const declaration = `${shorthandName}:${value}`;
  let parts = known.get(declaration);
  if (!parts && value && !hasSubstitutions(value)) {
    const agent = ownerStyle.cssModel().target().cssAgent();
    parts = (await agent.invoke_getLonghandProperties({shorthandName, value})).longhandProperties;
    if (known.size > 999) {
      known.clear();
    }
    if (parts) {
      known.set(declaration, parts);
    }
  }
  for (const longhand of shorthand.getLonghandProperties()) {
    longhand.setLocalValue(parts?.find(({name}) => name === longhand.name)?.value ?? '');
  }
  return true;
}

import type {ComputedStyles, CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {CSSProperty, hasSubstitutions} from '#core/sdk/css/CSSProperty.ts';

/**
 * The parts of a shorthand, without values if they can't be known. The page doesn't split a shorthand with variables, so it
 * gets the substituted value.
 */
export async function longhandsOf(
  shorthand: CSSProperty,
  matchedStyles: CSSMatchedStyles,
  computedStyles: ComputedStyles,
): Promise<CSSProperty[]> {
  const {name, ownerStyle, important} = shorthand;
  const own = shorthand.getLonghandProperties();
  if (own.some(({value}) => value) || !hasSubstitutions(shorthand.value)) {
    return own;
  }
  const value = shorthand.parseValue(matchedStyles, computedStyles)?.getComputedPropertyValueText();
  if (!value || hasSubstitutions(value)) {
    return own;
  }
  const agent = ownerStyle.cssModel().target().cssAgent();
  const {longhandProperties} = await agent.invoke_getLonghandProperties({shorthandName: name, value});
  return longhandProperties?.map(each => CSSProperty.parsePayload(ownerStyle, -1, {...each, important})) ?? own;
}

import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';

type Payload = Protocol.CSS.CSSStyle;

/**
 * Copies the values of running animations and transitions into the styles that are shown. Tells which declarations
 * changed; null when the styles no longer have the shape of the reply and must be fetched anew.
 */
export function copyAnimatedValues(
  matchedStyles: CSSMatchedStyles,
  reply: Omit<Protocol.CSS.GetAnimatedStylesForNodeResponse, 'getError'>,
): Set<CSSProperty> | null {
  const inheritable = (style: Payload): boolean =>
    style.cssProperties.some(({name}) => cssMetadata().isPropertyInherited(name));
  const stylesOf = ({transitionsStyle, animationStyles = []}: Protocol.CSS.InheritedAnimatedStyleEntry): Payload[] => [
    ...(transitionsStyle ? [transitionsStyle] : []),
    ...animationStyles.map(({style}) => style),
  ];
  const fresh = [...stylesOf(reply), ...(reply.inherited ?? []).flatMap(stylesOf).filter(inheritable)];
  const shown = matchedStyles.nodeStyles().filter(({type}) => type === 'Transition' || type === 'Animation');
  if (fresh.length !== shown.length) {
    return null;
  }
  const changed = new Set<CSSProperty>();
  for (const [index, {cssProperties}] of fresh.entries()) {
    const properties = shown[index].allProperties();
    if (cssProperties.some(({name}, i) => properties[i]?.name !== name)) {
      return null;
    }
    for (const [i, {value}] of cssProperties.entries()) {
      if (properties[i].value !== value) {
        properties[i].setLocalValue(value);
        changed.add(properties[i]);
      }
    }
  }
  return changed;
}

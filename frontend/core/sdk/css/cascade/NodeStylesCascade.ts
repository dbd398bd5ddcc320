import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';

export const PropertyState = Object.freeze({ACTIVE: 'Active', OVERLOADED: 'Overloaded'} as const);
export type PropertyState = (typeof PropertyState)[keyof typeof PropertyState];

type Owner = Pick<CSSMatchedStyles, 'hasMatchingSelectors' | 'getRegisteredProperty'>;

export function inSameLayer(a: CSSStyleRule, b: CSSStyleRule): boolean {
  // A layer may be written `a.b` or as `b` inside `a`. Anonymous ones differ by their place.
  const path = ({layers}: CSSStyleRule) =>
    layers.map(({text, styleSheetId, range}) => text || `${styleSheetId}${range}`).join('.');
  return path(a) === path(b);
}

/** Whether a declaration keeps its place against one that comes later in the order of normal declarations. */
function withstands(holder: CSSProperty, newcomer: CSSProperty): boolean {
  if (!holder.important || newcomer.ownerStyle.type === 'Transition') {
    return false;
  }
  if (!newcomer.important) {
    return true;
  }
  // Among important declarations, origins, shadow trees and layers count the other way round.
  const [held, next] = [holder.ownerStyle.parentRule, newcomer.ownerStyle.parentRule];
  if (!(held instanceof CSSStyleRule) || held === next) {
    return false;
  }
  if (held.isUserAgent() || held.isInjected()) {
    return held.origin !== next?.origin;
  }
  if (next instanceof CSSStyleRule) {
    return (Boolean(held.treeScope && next.treeScope) && held.treeScope !== next.treeScope) || !inSameLayer(held, next);
  }
  // An inline style outranks all layers, but not the shadow tree that it is the host of or is slotted into.
  return held.selectors.some(({text}) => /^:host(\(.*\))?$|::slotted\(/.test(text));
}

/** The styles of one node, highest precedence first, and which of their declarations win among them. */
export class NodeStylesCascade {
  readonly #owner: Owner;
  readonly styles: CSSStyleDeclaration[];
  /** Whether the node is an ancestor of the one that is inspected. */
  readonly #isInherited: boolean;
  /** Highlights inherit all their properties. */
  readonly #isHighlight: boolean;
  readonly propertiesState = new Map<CSSProperty, PropertyState>();
  /** By canonical name. */
  readonly activeProperties = new Map<string, CSSProperty>();

  constructor(owner: Owner, styles: CSSStyleDeclaration[], isInherited: boolean, isHighlight = false) {
    this.#owner = owner;
    this.styles = styles;
    this.#isInherited = isInherited;
    this.#isHighlight = isHighlight;
  }

  /** Those whose selectors and conditions hold, which an edit may change. */
  applyingStyles(): CSSStyleDeclaration[] {
    return this.styles.filter(
      ({parentRule: rule}) => !rule || (rule instanceof CSSStyleRule && this.#owner.hasMatchingSelectors(rule)),
    );
  }

  computeActiveProperties(): void {
    this.propertiesState.clear();
    this.activeProperties.clear();
    const metadata = cssMetadata();
    for (const style of this.applyingStyles().reverse()) {
      for (const property of style.allProperties()) {
        const isOutOfReach = this.#isInherited && !this.#isHighlight && !metadata.isPropertyInherited(property.name);
        // Derived longhands take part through their shorthand.
        if (isOutOfReach || (style.range && !property.range)) {
          continue;
        }
        const staysBehind = this.#isInherited && this.#owner.getRegisteredProperty(property.name)?.inherits() === false;
        if (!property.activeInStyle() || staysBehind) {
          this.propertiesState.set(property, 'Overloaded');
          continue;
        }
        this.#compete(metadata.canonicalPropertyName(property.name), property);
        for (const longhand of property.getLonghandProperties()) {
          if (metadata.isCSSPropertyName(longhand.name)) {
            this.#compete(longhand.name, longhand);
          }
        }
      }
    }
  }

  #compete(key: string, property: CSSProperty): void {
    const holder = this.activeProperties.get(key);
    if (holder && withstands(holder, property)) {
      this.propertiesState.set(property, 'Overloaded');
      return;
    }
    if (holder) {
      this.propertiesState.set(holder, 'Overloaded');
    }
    this.propertiesState.set(property, 'Active');
    this.activeProperties.set(key, property);
  }
}

import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSRule} from '#core/sdk/css/CSSRule.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';

export const PropertyState = Object.freeze({ACTIVE: 'Active', OVERLOADED: 'Overloaded'} as const);
export type PropertyState = (typeof PropertyState)[keyof typeof PropertyState];

type Owner = Pick<CSSMatchedStyles, 'competitionName' | 'getRegisteredProperty' | 'hasMatchingSelectors'>;

export function inSameLayer(a: CSSStyleRule, b: CSSStyleRule): boolean {
  // A layer can be written as `a.b` or as `b` inside `a`. Anonymous layers are identified by their position.
  const path = ({layers}: CSSStyleRule) =>
    layers.map(({text, styleSheetId, range}) => text || `${styleSheetId}${range}`).join('.');
  return path(a) === path(b);
}

/** Whether the rule styles the parts of a component from outside. This outranks their style attributes. */
function isFromOuterTree(rule: CSSRule | null): boolean {
  return rule instanceof CSSStyleRule && rule.selectors.some(({text}) => /^(?!:host).*::part\(/.test(text));
}

/** Whether a declaration stays active although the other one comes later in the order of normal declarations. */
function withstands(holder: CSSProperty, newcomer: CSSProperty): boolean {
  const {type} = newcomer.ownerStyle;
  if (type === 'Inline' && isFromOuterTree(holder.ownerStyle.parentRule)) {
    return !newcomer.important;
  }
  if (!holder.important || type === 'Transition') {
    return false;
  }
  if (!newcomer.important) {
    return true;
  }
  // For important declarations, the order of origins, shadow trees and layers is reversed.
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
  // An inline style overrides all layers, but not the rules of the shadow tree that the element hosts or is slotted
  // into.
  return held.selectors.some(({text}) => /^:host(\(.*\))?$|::slotted\(/.test(text));
}

/** Whether `all` sets the property, too. */
export function isSetByAll(name: string): boolean {
  return !/^(--.*|all|direction|unicode-bidi)$/s.test(name);
}

/** Whether `all` replaces an earlier declaration. With `revert` and `revert-layer` it goes back to some of them. */
function replaces(all: CSSProperty, earlier: CSSProperty): boolean {
  const value = all.valueWithoutImportant();
  const [rule, other] = [all.ownerStyle.parentRule, earlier.ownerStyle.parentRule];
  if (value === 'revert') {
    return !other?.isUserAgent();
  }
  const isElsewhere =
    rule instanceof CSSStyleRule &&
    other instanceof CSSStyleRule &&
    (rule.origin !== other.origin || !inSameLayer(rule, other));
  return value !== 'revert-layer' || !isElsewhere;
}

/** The styles of one node, by descending precedence. Computes which of their declarations are active. */
export class NodeStylesCascade {
  readonly #owner: Owner;
  readonly styles: CSSStyleDeclaration[];
  /** Whether the node is an ancestor of the one that is inspected. */
  readonly #isInherited: boolean;
  /** Highlights inherit all their properties. */
  readonly isHighlight: boolean;
  readonly propertiesState = new Map<CSSProperty, PropertyState>();
  /** By the names under which they compete. */
  readonly activeProperties = new Map<string, CSSProperty>();

  constructor(owner: Owner, styles: CSSStyleDeclaration[], isInherited: boolean, isHighlight = false) {
    this.#owner = owner;
    this.styles = styles;
    this.#isInherited = isInherited;
    this.isHighlight = isHighlight;
  }

  /** The styles whose selectors and conditions match. An edit may change this. */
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
        const isOutOfReach = this.#isInherited && !this.isHighlight && !metadata.isPropertyInherited(property.name);
        // Derived longhands are handled together with their shorthand.
        if (isOutOfReach || (style.range && !property.range)) {
          continue;
        }
        const staysBehind = this.#isInherited && this.#owner.getRegisteredProperty(property.name)?.inherits() === false;
        if (!property.activeInStyle() || staysBehind) {
          this.propertiesState.set(property, 'Overloaded');
          continue;
        }
        this.#compete(property);
        for (const longhand of property.getLonghandProperties()) {
          if (metadata.isCSSPropertyName(longhand.name)) {
            this.#compete(longhand);
          }
        }
      }
    }
  }

  competitionName({name}: CSSProperty): string {
    return this.#owner.competitionName(name);
  }

  #compete(property: CSSProperty): void {
    const key = this.competitionName(property);
    const all = isSetByAll(key) ? this.activeProperties.get('all') : undefined;
    const holder = this.activeProperties.get(key) ?? all;
    if (holder && withstands(holder, property)) {
      this.propertiesState.set(property, 'Overloaded');
      return;
    }
    if (holder && holder !== all) {
      this.propertiesState.set(holder, 'Overloaded');
    }
    for (const [name, other] of key === 'all' ? this.activeProperties : []) {
      if (isSetByAll(name) && replaces(property, other) && !withstands(other, property)) {
        this.propertiesState.set(other, 'Overloaded');
        this.activeProperties.delete(name);
      }
    }
    this.propertiesState.set(property, 'Active');
    this.activeProperties.set(key, property);
  }
}

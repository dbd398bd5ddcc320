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

/** Whether it matters to a node what its ancestors declare for the property. `all` may stop what they would pass on. */
export function isInheritable(name: string): boolean {
  return name === 'all' || cssMetadata().isPropertyInherited(name);
}

/** Whether `all` sets the property, too. */
export function isSetByAll(name: string): boolean {
  return !/^(--.*|all|direction|unicode-bidi)$/s.test(name);
}

/** Whether a value that goes back, such as `revert-layer`, goes back further than to the other declaration. */
function isSkippedBy(rollback: CSSProperty, {ownerStyle: other}: CSSProperty): boolean {
  const {ownerStyle: style} = rollback;
  const [rule, otherRule] = [style.parentRule, other.parentRule];
  switch (rollback.valueWithoutImportant()) {
    case 'revert':
      return rule?.isUserAgent() || !otherRule?.isUserAgent();
    case 'revert-layer':
      return (
        !(otherRule instanceof CSSStyleRule) ||
        (rule instanceof CSSStyleRule && rule.origin === otherRule.origin && inSameLayer(rule, otherRule))
      );
    default:
      return style === other;
  }
}

/** The declarations that a value comes from: the strongest one and, if that goes back, what it goes back to. */
function sourcesOfValue(declarations: CSSProperty[]): CSSProperty[] {
  const sources: CSSProperty[] = [];
  for (const property of declarations) {
    if (!sources.some(rollback => isSkippedBy(rollback, property))) {
      sources.push(property);
      if (!/^revert(-layer|-rule)?$/.test(property.valueWithoutImportant())) {
        break;
      }
    }
  }
  return sources;
}

/**
 * What a later snapshot has for a style, by scope and range. The page forgets where bare declarations stand when the selector
 * around them is edited.
 */
export function findAtPlaceOf<T>(
  {parentRule, range}: CSSStyleDeclaration,
  scope: string,
  found: ReadonlyMap<string, T>,
): T | undefined {
  const isBare = parentRule instanceof CSSStyleRule && !parentRule.selectors.length;
  return found.get(`${scope} ${range}`) ?? (isBare ? found.get(`${scope} null`) : undefined);
}

/** The styles of one node, by descending precedence. Computes which of their declarations are active. */
export class NodeStylesCascade {
  readonly #owner: Owner;
  styles: CSSStyleDeclaration[];
  /** Whether the node is an ancestor of the one that is inspected. */
  readonly #isInherited: boolean;
  /** Highlights inherit all their properties. */
  readonly isHighlight: boolean;
  readonly propertiesState = new Map<CSSProperty, PropertyState>();
  /** By the names under which they compete. */
  readonly activeProperties = new Map<string, CSSProperty>();
  /** The declaration that the value finally comes from, where the active one goes back to another. */
  readonly valueSources = new Map<string, CSSProperty>();
  /** Those of the names whose active declaration may leave the value to the parent, as `inherit` does. */
  readonly inheritedNames = new Set<string>();

  constructor(owner: Owner, styles: CSSStyleDeclaration[], isInherited: boolean, isHighlight = false) {
    this.#owner = owner;
    this.styles = styles;
    this.#isInherited = isInherited;
    this.isHighlight = isHighlight;
  }

  /** What the other styles don't contain keeps its place. */
  rankLike(current: CSSStyleDeclaration[]): void {
    const sheetOf = ({parentRule, styleSheetId}: CSSStyleDeclaration) => parentRule?.styleSheetId ?? styleSheetId;
    const ranks = new Map<string, number>();
    for (const [rank, style] of current.entries()) {
      if (sheetOf(style)) {
        ranks.set(`${sheetOf(style)} ${style.range}`, rank);
      }
    }
    const rankOf = (style: CSSStyleDeclaration) => findAtPlaceOf(style, `${sheetOf(style)}`, ranks) ?? -1;
    const ranked = this.styles.filter(style => rankOf(style) >= 0).sort((a, b) => rankOf(a) - rankOf(b));
    this.styles = this.styles.map(style => (rankOf(style) >= 0 ? (ranked.shift() ?? style) : style));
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
    this.valueSources.clear();
    this.inheritedNames.clear();
    const metadata = cssMetadata();
    const declarations = new Set<CSSProperty>();
    /** By ascending precedence. */
    const ranking: CSSProperty[] = [];
    const add = (property: CSSProperty) => {
      if (!declarations.has(property)) {
        declarations.add(property);
        ranking.splice(ranking.findLastIndex(other => !withstands(other, property)) + 1, 0, property);
      }
    };
    for (const style of this.applyingStyles().reverse()) {
      for (const property of style.allProperties()) {
        const isOutOfReach = this.#isInherited && !this.isHighlight && !isInheritable(property.name);
        // Derived longhands are handled together with their shorthand.
        if (isOutOfReach || (style.range && !property.range)) {
          continue;
        }
        const staysBehind = this.#isInherited && this.#owner.getRegisteredProperty(property.name)?.inherits() === false;
        if (!property.activeInStyle() || staysBehind) {
          this.propertiesState.set(property, 'Overloaded');
          continue;
        }
        const longhands = property.getLonghandProperties().filter(({name}) => metadata.isCSSPropertyName(name));
        // A shorthand sets nothing itself. `InheritanceCascade` looks at what became of its longhands.
        this.propertiesState.set(property, 'Active');
        for (const each of longhands.length ? longhands : [property]) {
          add(each);
        }
      }
    }
    this.#compete(ranking.reverse());
  }

  competitionName({name}: CSSProperty): string {
    return this.#owner.competitionName(name);
  }

  /** Takes all declarations by descending precedence. */
  #compete(declarations: CSSProperty[]): void {
    const byName = Map.groupBy(declarations, property => this.competitionName(property));
    const alls = byName.get('all') ?? [];
    const ranks = new Map(alls.length ? declarations.map((property, rank) => [property, rank]) : []);
    for (const [name, own] of byName) {
      const rivals =
        alls.length && isSetByAll(name)
          ? [...own, ...alls].sort((a, b) => (ranks.get(a) ?? 0) - (ranks.get(b) ?? 0))
          : own;
      const sources = sourcesOfValue(rivals);
      for (const property of own) {
        this.propertiesState.set(property, sources.includes(property) ? 'Active' : 'Overloaded');
      }
      const source = sources.at(-1) as CSSProperty;
      this.valueSources.set(name, source);
      if (/^(inherit|unset|revert(-layer|-rule)?)$/.test(source.valueWithoutImportant())) {
        this.inheritedNames.add(name);
      }
      const active = own.find(property => sources.includes(property));
      if (active) {
        this.activeProperties.set(name, active);
      }
    }
  }
}

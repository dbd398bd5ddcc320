/*
 * Decides across a node and its ancestors which declarations are active, what custom properties
 * compute to and which declaration a CSS-wide keyword refers to. The first query for a state or
 * variable after construction or `reset()` runs three steps in a fixed order: the active
 * properties of the nodes, then variables from the outermost node inwards, then states from the
 * nearest node outwards. States come last because a value whose variables turn out invalid leaves
 * its property to the ancestors. Computed variables are kept per node, and a tracker passed down
 * the recursion finds cycles.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {CSSMetadata, cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {BottomUpTreeMatching, tokenizeDeclaration} from '#core/sdk/css/CSSPropertyParser.ts';
import {BaseVariableMatcher, substitutableValue} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import type {CSSRegisteredProperty} from '#core/sdk/css/CSSRegisteredProperty.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import {type CSSVariableValue, DeclarationSource} from '#core/sdk/css/DeclarationSource.ts';
import {inSameLayer, isSetByAll, type NodeStylesCascade, type PropertyState} from './NodeStylesCascade.ts';
import {type SCCEntry, SCCTracker} from './SCCTracker.ts';

/** Null for a variable that is invalid, part of a cycle, or registered without an initial value. */
type Variables = Map<string, CSSVariableValue | null>;

const MAX_CACHED_TREES = 5000;
const trees = new Map<string, ReturnType<typeof tokenizeDeclaration>>();

/** Trees are cached, because all nodes of a page inherit the same variables, and every edit computes them again. */
function treeOf(value: string): ReturnType<typeof tokenizeDeclaration> {
  // The check comes before the insertion, so the map holds at most 5001 trees. It is then emptied
  // as a whole, even if the requested value is in it.
  if (trees.size > MAX_CACHED_TREES) {
    trees.clear();
  }
  return getWithDefault(trees, value, () => tokenizeDeclaration('--variable', value));
}

/**
 * The first style with an active declaration of the name wins, so callers pass them by descending
 * precedence, nearest node first.
 */
function firstDeclarationIn(styles: CSSStyleDeclaration[], name: string): CSSProperty | null {
  return styles.find(style => style.hasActiveProperty(name))?.getActiveProperty(name) ?? null;
}

/**
 * The cascades of a node and its ancestors, from the nearest outwards. States and variables are computed when first
 * needed.
 */
export class InheritanceCascade {
  readonly #nodeCascades: NodeStylesCascade[];
  readonly #registeredProperties: CSSRegisteredProperty[];
  /**
   * The style of a rule that matches several nodes belongs to the nearest of them, as the
   * constructor goes outwards and skips known styles.
   */
  readonly #cascadeOfStyle = new Map<CSSStyleDeclaration, NodeStylesCascade>();
  readonly #states = new Map<CSSProperty, PropertyState>();
  /** The variables visible at each node: its own as written, inherited ones computed. */
  readonly #available = new Map<NodeStylesCascade, Variables>();
  /**
   * A null entry is a finished result, while a missing one is still to be computed.
   */
  readonly #computed = new Map<NodeStylesCascade, Variables>();
  #forPseudoElements: Variables = new Map();
  #isInitialized = false;
  /** For a pseudo-element, the cascade of its element. */
  readonly #element: InheritanceCascade | null;

  constructor(
    nodeCascades: NodeStylesCascade[],
    registeredProperties: CSSRegisteredProperty[],
    element: InheritanceCascade | null = null,
  ) {
    this.#nodeCascades = nodeCascades;
    this.#registeredProperties = registeredProperties;
    this.#element = element;
    for (const cascade of nodeCascades) {
      for (const style of cascade.styles.filter(each => !this.#cascadeOfStyle.has(each))) {
        this.#cascadeOfStyle.set(style, cascade);
      }
    }
  }

  styles(): CSSStyleDeclaration[] {
    return [...this.#cascadeOfStyle.keys()];
  }

  /**
   * `#forPseudoElements` needn't be cleared, as the next `#computeVariables` replaces it.
   */
  reset(): void {
    this.#isInitialized = false;
    this.#states.clear();
    this.#available.clear();
    this.#computed.clear();
  }

  /** Takes over the precedence that the same styles have in a later snapshot. `styles()` keeps its order. */
  rankLike(current: InheritanceCascade): void {
    // Nodes are paired by position. One without a counterpart gets an empty list, which leaves its
    // order as it is.
    for (const [index, cascade] of this.#nodeCascades.entries()) {
      cascade.rankLike(current.#nodeCascades[index]?.styles ?? []);
    }
  }

  #ensureInitialized(): void {
    if (!this.#isInitialized) {
      this.#isInitialized = true;
      // Has to run first: it clears `inheritedNames`, to which `#computeStates` adds, and fills
      // `activeProperties`, which `#computeVariables` reads.
      for (const cascade of this.#nodeCascades) {
        cascade.computeActiveProperties();
      }
      this.#computeVariables();
      this.#computeStates();
    }
  }

  // Whether the declaration is active.

  propertyState(property: CSSProperty): PropertyState | null {
    this.#ensureInitialized();
    return this.#states.get(property) ?? null;
  }

  #computeStates(): void {
    const winners = new Set<string>();
    /** The nearest node that inherits only what it names. */
    let reset: NodeStylesCascade | undefined;
    for (const cascade of this.#nodeCascades) {
      this.#findInvalidValues(cascade);
      // Collected apart from `winners`, because a node can have two active declarations of one
      // name. With `color: revert-layer` over a `color: red` from another layer, both are active,
      // and the second would lose if the first closed the name at once.
      const ownWinners: string[] = [];
      for (const [property, state] of cascade.propertiesState) {
        const key = cascade.competitionName(property);
        const wins =
          state === 'Active' && !winners.has(key) && !(reset && isSetByAll(key) && !reset.inheritedNames.has(key));
        // A rule that matches several of the nodes is active if it is for one of them.
        if (wins || !this.#states.has(property)) {
          this.#states.set(property, wins ? 'Active' : 'Overloaded');
        }
        // With `color: inherit`, the name stays open, so that the parent's `color` can be active
        // as well.
        if (wins && !cascade.inheritedNames.has(key)) {
          ownWinners.push(key);
        }
      }
      for (const key of ownWinners) {
        winners.add(key);
      }
      // Takes effect from the next ancestor on: with `all: initial` on the parent, a `color` of
      // the grandparent is overloaded even if no nearer node declares one, while `--x` and
      // `direction` can still come through.
      if (cascade.activeProperties.get('all')?.valueWithoutImportant() === 'initial') {
        reset ??= cascade;
      }
    }
    // A second pass, because it needs the final states of the longhands. If a child sets
    // `font-size`, its parent's `font` remains active as long as another longhand, such as
    // `font-family`, wins.
    for (const property of this.#states.keys()) {
      const longhands = property.getLonghandProperties();
      if (longhands.length) {
        const isActive = longhands.some(longhand => this.#states.get(longhand) === 'Active');
        this.#states.set(property, isActive ? 'Active' : 'Overloaded');
      }
    }
  }

  /** A value that is invalid once its variables are known, or has an unknown one, leaves the property to the parent. */
  #findInvalidValues(cascade: NodeStylesCascade): void {
    for (const property of cascade.propertiesState.keys()) {
      const {name} = property;
      const value = property.valueWithoutImportant();
      // A property that isn't inherited by default has no parent value to fall back on, and custom
      // properties are left to `#computeVariables`.
      if (name.startsWith('--') || !cssMetadata().isPropertyInherited(name) || !/var\(/i.test(value)) {
        continue;
      }
      const longhands = property.getLonghandProperties();
      // Keeps the names whose value comes from this declaration. Where another one supplies the
      // value, it doesn't matter that this one is invalid.
      const names = (longhands.length ? longhands : [property]).flatMap(each => {
        const key = cascade.competitionName(each);
        return cascade.valueSources.get(key) === each ? key : [];
      });
      if (!names.length) {
        continue;
      }
      const computed = this.#substitute(value, variable => this.#computeVariable(cascade, variable, new SCCTracker()));
      // With `--c: 5px`, `color: var(--c)` becomes `5px`, which `color` doesn't support. So
      // `color` joins `inheritedNames`, and an ancestor's `color` can be active.
      if (computed === null || !CSS.supports(name, computed)) {
        for (const each of names) {
          cascade.inheritedNames.add(each);
        }
      }
    }
  }

  // Custom properties.

  availableCSSVariables(style: CSSStyleDeclaration): string[] {
    this.#ensureInitialized();
    const cascade = this.#cascadeOfStyle.get(style);
    return [...((cascade && this.#available.get(cascade)?.keys()) ?? [])];
  }

  computeCSSVariable(style: CSSStyleDeclaration, name: string): CSSVariableValue | null {
    this.#ensureInitialized();
    const cascade = this.#cascadeOfStyle.get(style);
    return cascade ? this.#computeVariable(cascade, name, new SCCTracker()) : null;
  }

  /** All inherited ones and those of the node itself, computed. */
  variablesForPseudoElements(): Variables {
    this.#ensureInitialized();
    return this.#forPseudoElements;
  }

  #computeVariables(): void {
    const visible: Variables = new Map();
    const put = (declaration: DeclarationSource) => {
      const {name, value} = declaration;
      visible.set(name, value === null ? null : {value, declaration});
    };
    // Later entries replace earlier ones: first initial values, then the variables of the element,
    // then those of the nodes from the outermost to the nearest.
    for (const registration of this.#registeredProperties) {
      put(new DeclarationSource(registration));
    }
    for (const [name, variable] of this.#element?.variablesForPseudoElements() ?? []) {
      // An unregistered variable gives undefined here and is inherited. One registered as not
      // inherited keeps its entry from above.
      if (this.#registration(name)?.inherits() !== false) {
        visible.set(name, variable);
      }
    }
    for (const cascade of this.#nodeCascades.toReversed()) {
      const declared = [...cascade.activeProperties.values()].filter(({name}) => name.startsWith('--'));
      for (const property of declared) {
        put(new DeclarationSource(property));
      }
      // A copy, because the loop below replaces written values with computed ones for the
      // descendants. With `--a: 1px; --b: var(--a)` on the parent and `--a: 2px` on the child, the
      // child inherits `--b` as `1px`.
      this.#available.set(cascade, new Map(visible));
      this.#computed.set(cascade, new Map());
      for (const {name} of declared) {
        const written = visible.get(name);
        const computed = this.#computeVariable(cascade, name, new SCCTracker());
        // If parent and child both have `--a: inherit` and there is nothing further to inherit,
        // the result is `inherit` with the parent's declaration. The child's own is put back here.
        if (computed && computed.value === written?.value) {
          computed.declaration = written.declaration;
        }
        // A Map keeps the place of a key that is set again. Deleting it first moves the name to
        // the end.
        visible.delete(name);
        visible.set(name, computed);
      }
    }
    this.#forPseudoElements = visible;
  }

  #computeVariable(cascade: NodeStylesCascade, name: string, tracker: SCCTracker): CSSVariableValue | null {
    const computed = this.#computed.get(cascade);
    let variable = this.#available.get(cascade)?.get(name);
    if (!computed || !variable || computed.has(name)) {
      return computed?.get(name) ?? null;
    }
    // The declaration found may hold another keyword, so this repeats. Without a source, as for
    // `--x: initial` with no registration, the keyword itself is the result.
    while (CSSMetadata.isCSSWideKeyword(variable.value) && variable.declaration.declaration instanceof CSSProperty) {
      const declaration: DeclarationSource | null = this.resolveGlobalKeyword(
        variable.declaration.declaration,
        variable.value,
      );
      if (!declaration?.value) {
        return variable;
      }
      variable = {value: declaration.value, declaration};
    }
    // A page may have thousands of variables. Most of them refer to no other variable and needn't be parsed.
    if (!/var\(/i.test(variable.value)) {
      const plain = {value: variable.value.trim(), declaration: variable.declaration};
      computed.set(name, plain);
      return plain;
    }

    // Has to precede the substitution, so that a reference back to this variable finds it in
    // progress.
    const entry = tracker.add(cascade, name);
    // References are resolved on the node that declares the value, not on the node that uses it.
    const home = this.#cascadeOfStyle.get(variable.declaration.style) ?? cascade;
    const value = this.#substitute(variable.value, reference =>
      this.#resolveReference(home, reference, entry, tracker),
    );

    // An entry that isn't a root stays on the stack until its root is done. For `--a: var(--b);
    // --b: var(--a)`, `--b` takes over root 0 from `--a` and finishes nothing. `--a` then gets
    // both as its component, and both become null. A variable that refers just to itself is a
    // component of one, and its value is null already.
    const component = entry.isRootEntry ? tracker.finishSCC(entry) : [];
    if (component.length > 1) {
      for (const member of component) {
        console.assert(member.cascade === cascade, 'Circles should be within the cascade');
        computed.set(member.name, null);
      }
      return null;
    }
    const result = value === null ? null : {value, declaration: variable.declaration};
    computed.set(name, result);
    return result;
  }

  /** The text with the values of its variables; null if one of them has none. */
  #substitute(text: string, resolve: (name: string) => CSSVariableValue | null | 'cycle'): string | null {
    const ast = treeOf(text);
    if (!ast) {
      return null;
    }
    const matcher = new BaseVariableMatcher(match => {
      const value = resolve(match.name);
      // A cycle rules out the fallback: `--a: var(--a, 1px)` is null, not `1px`.
      return value === 'cycle' ? null : (substitutableValue(value) ?? match.fallbackValue());
    });
    const matching = BottomUpTreeMatching.walk(ast, [matcher]);
    if (matching.hasUnresolvedVars(ast.tree)) {
      return null;
    }
    return ASTUtils.declValue(ast.tree) ? matching.getComputedPropertyValueText() : '';
  }

  #resolveReference(
    cascade: NodeStylesCascade,
    name: string,
    from: SCCEntry,
    tracker: SCCTracker,
  ): CSSVariableValue | null | 'cycle' {
    const begun = tracker.get(cascade, name);
    // Computing a variable that is in progress would recurse without end.
    const value = begun && tracker.isInInProgressSCC(begun) ? null : this.#computeVariable(cascade, name, tracker);
    // Looked up again, as the computation may have added it. If it is still in progress, it leads
    // back to an unfinished variable, and the referring one adopts its root.
    const entry = tracker.get(cascade, name);
    if (entry && tracker.isInInProgressSCC(entry)) {
      from.updateRoot(entry);
      return 'cycle';
    }
    return value;
  }

  // What CSS-wide keywords refer to.

  /** The styles of the same node with a lower precedence. */
  #stylesBelow(style: CSSStyleDeclaration): CSSStyleDeclaration[] {
    const cascade = this.#cascadeOfStyle.get(style);
    const below = new Set(cascade?.styles.slice(cascade.styles.indexOf(style) + 1));
    return cascade?.applyingStyles().filter(candidate => below.has(candidate)) ?? [];
  }

  #inAncestors(name: string, style: CSSStyleDeclaration): CSSProperty | null {
    const index = this.#nodeCascades.findIndex(cascade => cascade.styles.includes(style));
    const ancestors = this.#nodeCascades.slice(index + 1);
    // A highlight inherits from those of the ancestors, and only its variables from the element.
    if (this.#element && (name.startsWith('--') || !this.#nodeCascades[index].isHighlight)) {
      ancestors.push(...this.#element.#nodeCascades);
    }
    return firstDeclarationIn(
      ancestors.flatMap(cascade => cascade.applyingStyles()),
      name,
    );
  }

  #registration(name: string): CSSRegisteredProperty | null {
    return this.#registeredProperties.find(registration => registration.propertyName() === name) ?? null;
  }

  #inherited(name: string, style: CSSStyleDeclaration): CSSProperty | null {
    const inherits = cssMetadata().isPropertyInherited(name) && this.#registration(name)?.inherits() !== false;
    return inherits ? this.#inAncestors(name, style) : null;
  }

  resolveProperty(name: string, style: CSSStyleDeclaration): CSSProperty | null {
    // Styles of higher precedence on the same node are ignored.
    return firstDeclarationIn([style, ...this.#stylesBelow(style)], name) ?? this.#inherited(name, style);
  }

  resolveGlobalKeyword(property: CSSProperty, keyword: string): DeclarationSource | null {
    // A pseudo-element can inherit a declaration of its element, whose keyword has to be resolved
    // among the element's nodes.
    if (this.#element && !this.#cascadeOfStyle.has(property.ownerStyle)) {
      return this.#element.resolveGlobalKeyword(property, keyword);
    }
    const source = this.#sourceOfKeyword(property, keyword);
    return source && new DeclarationSource(source);
  }

  /**
   * A rollback that finds nothing becomes a weaker keyword: `revert-layer` turns into `revert`,
   * and `revert` and `revert-rule` into `unset`.
   */
  #sourceOfKeyword(property: CSSProperty, keyword: string): CSSProperty | CSSRegisteredProperty | null {
    const {name, ownerStyle: style} = property;
    const rule = style.parentRule;
    const below = (test: (other: CSSStyleDeclaration['parentRule']) => boolean) =>
      firstDeclarationIn(
        this.#stylesBelow(style).filter(({parentRule}) => test(parentRule)),
        name,
      );
    // For a style attribute, a style rule in any layer qualifies. For a rule, it has to be a
    // regular one in a different layer, so `--x: revert-layer` in layer `a` skips another `--x` in
    // `a`.
    const isInOtherLayer = (other: unknown) =>
      other instanceof CSSStyleRule &&
      (style.type === 'Inline' || (rule instanceof CSSStyleRule && other.isRegular() && !inSameLayer(rule, other)));

    switch (keyword) {
      case 'initial':
        return this.#registration(name);
      case 'inherit':
        // Unlike `unset`, this doesn't ask whether the property is inherited by default.
        return this.#inAncestors(name, style) ?? this.#registration(name);
      case 'unset':
        return this.#inherited(name, style) ?? this.#registration(name);
      case 'revert':
        return (
          below(other => other !== null && other.origin !== (rule?.origin ?? 'regular')) ??
          this.#sourceOfKeyword(property, 'unset')
        );
      case 'revert-rule':
        return below(other => other !== rule) ?? this.#sourceOfKeyword(property, 'unset');
      case 'revert-layer':
        return below(isInOtherLayer) ?? this.#sourceOfKeyword(property, 'revert');
      default:
        return null;
    }
  }
}

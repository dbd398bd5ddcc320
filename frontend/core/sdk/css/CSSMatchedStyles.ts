/*
 * Turns the page's replies about a node into rule and style objects and answers questions about
 * their cascade. `fromReplies` arranges the replies, then `create` finds the ancestors and builds
 * the main cascade, followed by those of the pseudo-elements, which inherit from it. While
 * building, maps record the node, the match and the cascade that a style or rule belongs to; the
 * later queries look there and delegate to the cascade found. After an edit,
 * `recomputeMatchingSelectors` fetches the matches anew and `resetActiveProperties` discards
 * computed results.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {NodeType} from '#core/sdk/dom/NodeType.ts';
import {CSSFontPaletteValuesRule, type FontPaletteValuesPayload} from './CSSFontPaletteValuesRule.ts';
import {CSSFunctionRule} from './CSSFunctionRule.ts';
import {CSSKeyframesRule} from './CSSKeyframesRule.ts';
import {cssMetadata} from './CSSMetadata.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSPositionTryRule} from './CSSPositionTryRule.ts';
import type {CSSProperty} from './CSSProperty.ts';
import type {Matcher} from './CSSPropertyParser.ts';
import * as Matchers from './CSSPropertyParserMatchers.ts';
import {CSSPropertyRule} from './CSSPropertyRule.ts';
import {CSSRegisteredProperty} from './CSSRegisteredProperty.ts';
import {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import {CSSStyleRule} from './CSSStyleRule.ts';
import {InheritanceCascade} from './cascade/InheritanceCascade.ts';
import {findAtPlaceOf, isInheritable, NodeStylesCascade, type PropertyState} from './cascade/NodeStylesCascade.ts';
import {physicalNames} from './cascade/physicalNames.ts';
import {compactUserAgentMatches, highlightNamesToSelectorIndices} from './cascade/ruleMatches.ts';
import type {CSSVariableValue, DeclarationSource} from './DeclarationSource.ts';

type PseudoType = Protocol.DOM.PseudoType;

export type ComputedStyles = ReadonlyMap<string, string> | null;

/**
 * The page's answers about a node. Rule matches are ordered by ascending precedence, ancestors from the nearest
 * outwards.
 */
export interface CSSMatchedStylesPayload {
  cssModel: CSSModel;
  node: DOMNode;
  /**
   * Used for elements only; for other nodes it is ignored.
   */
  inlinePayload?: Protocol.CSS.CSSStyle;
  attributesPayload?: Protocol.CSS.CSSStyle;
  matchedPayload?: Protocol.CSS.RuleMatch[];
  pseudoPayload?: Protocol.CSS.PseudoElementMatches[];
  /**
   * The entry at index 0 belongs to the nearest ancestor. The two other lists of inherited entries
   * are indexed the same way.
   */
  inheritedPayload?: Protocol.CSS.InheritedStyleEntry[];
  inheritedPseudoPayload?: Protocol.CSS.InheritedPseudoElementMatches[];
  animationsPayload?: Protocol.CSS.CSSKeyframesRule[];
  parentLayoutNodeId?: Protocol.DOM.NodeId;
  positionTryRules?: Protocol.CSS.CSSPositionTryRule[];
  propertyRules?: Protocol.CSS.CSSPropertyRule[];
  functionRules?: Protocol.CSS.CSSFunctionRule[];
  cssPropertyRegistrations?: Protocol.CSS.CSSPropertyRegistration[];
  fontPaletteValuesRule?: FontPaletteValuesPayload;
  activePositionFallbackIndex?: number;
  animationStylesPayload?: Protocol.CSS.CSSAnimationStyle[];
  inheritedAnimatedPayload?: Protocol.CSS.InheritedAnimatedStyleEntry[];
  transitionsStylePayload?: Protocol.CSS.CSSStyle;
  /**
   * Read here for `writing-mode` and `direction`, which decide the side that a name like
   * `margin-inline-start` stands for.
   */
  computedStyle?: Map<string, string> | null;
}

/**
 * What the page last said about a listed rule. The rule stays listed for the life of the snapshot,
 * while `recomputeMatchingSelectors` overwrites the two mutable fields.
 */
interface RuleMatch {
  /** What the rule styles: a node by its id, or one of its pseudo-elements. */
  readonly subject: string;
  /** The texts of the selectors that match. */
  selectors: readonly string[];
  /** False once the edit of a selector, or of a condition around the rule, has ended that. */
  applies: boolean;
}

/**
 * Decides whether an ancestor's style is listed at all. One inheritable declaration that is active
 * within the style is enough.
 */
function hasInheritedProperties(style: CSSStyleDeclaration): boolean {
  return style.allProperties().some(property => property.activeInStyle() && isInheritable(property.name));
}

function findSameSource(
  styles: Iterable<CSSStyleDeclaration>,
  {styleSheetId, range}: CSSStyleDeclaration,
): CSSStyleDeclaration | undefined {
  // Styles without a sheet or range, such as generated ones, have no place to compare and count as
  // different.
  return styleSheetId && range
    ? [...styles].find(other => other.styleSheetId === styleSheetId && other.range?.equal(range))
    : undefined;
}

/** The node that this one inherits from: its assigned slot, otherwise its parent or shadow host. */
async function styleParent(node: DOMNode): Promise<DOMNode | null> {
  // The slot is known just by reference and may have to be fetched from the page, which makes
  // building asynchronous.
  const parent = node.assignedSlot ? await node.assignedSlot.deferredNode.resolvePromise() : node.parentNode;
  // A shadow root has no styles of its own, so its host takes its place.
  return parent?.isShadowRoot() ? parent.parentNode : parent;
}

/**
 * All styles that apply to a node or are inherited by it, and the result of the cascade. This is a snapshot that never
 * updates itself.
 */
export class CSSMatchedStyles {
  readonly #payload: CSSMatchedStylesPayload;
  readonly #cssModel: CSSModel;
  readonly #registeredProperties: CSSRegisteredProperty[];
  readonly #registrationByName: Map<string, CSSRegisteredProperty>;
  readonly #keyframes: CSSKeyframesRule[];
  readonly #positionTryRules: CSSPositionTryRule[];
  readonly #functionRules: CSSFunctionRule[];
  readonly #fontPaletteValuesRule: CSSFontPaletteValuesRule | undefined;
  /**
   * Maps a flow-relative property name to the physical one for this node's writing mode and
   * direction.
   */
  readonly #physicalName: (name: string) => string;
  /**
   * Also tells which styles are registered already. Null stands for a pseudo-element without a
   * node.
   */
  readonly #nodeOfStyle = new Map<CSSStyleDeclaration, DOMNode | null>();
  /**
   * Holds the rules of the node, its ancestors and the pseudo-elements, but no keyframes or other
   * at-rules.
   */
  readonly #matches = new Map<CSSStyleRule, RuleMatch>();
  readonly #inheritedStyles = new Set<CSSStyleDeclaration>();
  /**
   * Unlike `#nodeOfStyle`, this includes the styles of keyframes, position fallbacks and
   * functions, so that their variables can be computed.
   */
  readonly #cascadeOfStyle = new Map<CSSStyleDeclaration, InheritanceCascade>();
  /**
   * Assigned by `#buildMainCascade` before `create` hands out the object, hence the assertion.
   */
  #mainCascade!: InheritanceCascade;
  readonly #pseudoCascades = new Map<PseudoType, InheritanceCascade>();
  readonly #highlightCascades = new Map<string, InheritanceCascade>();

  /**
   * Private because the cascades are still missing at this point; `create` adds them once the
   * ancestors are known.
   */
  private constructor(payload: CSSMatchedStylesPayload) {
    const {cssModel, propertyRules = [], cssPropertyRegistrations = [], fontPaletteValuesRule} = payload;
    this.#payload = payload;
    this.#cssModel = cssModel;
    this.#registeredProperties = [
      ...propertyRules.map(rule => new CSSPropertyRule(cssModel, rule)),
      ...cssPropertyRegistrations,
    ].map(registration => new CSSRegisteredProperty(cssModel, registration));
    this.#registrationByName = new Map(this.#registeredProperties.map(property => [property.propertyName(), property]));
    this.#keyframes = payload.animationsPayload?.map(rule => new CSSKeyframesRule(cssModel, rule)) ?? [];
    this.#positionTryRules = payload.positionTryRules?.map(rule => new CSSPositionTryRule(cssModel, rule)) ?? [];
    this.#functionRules = payload.functionRules?.map(rule => new CSSFunctionRule(cssModel, rule)) ?? [];
    this.#fontPaletteValuesRule =
      fontPaletteValuesRule && new CSSFontPaletteValuesRule(cssModel, fontPaletteValuesRule);
    this.#physicalName = physicalNames(
      payload.computedStyle?.get('writing-mode'),
      payload.computedStyle?.get('direction'),
    );
  }

  static async create(payload: CSSMatchedStylesPayload): Promise<CSSMatchedStyles> {
    const ancestors: DOMNode[] = [];
    // The two lists can differ in length, so the longer one decides how many ancestors are needed.
    const count = Math.max(payload.inheritedPayload?.length ?? 0, payload.inheritedPseudoPayload?.length ?? 0);
    while (ancestors.length < count) {
      const parent = await styleParent(ancestors.at(-1) ?? payload.node);
      if (!parent) {
        // The chain ends early if a parent can't be found. The entries beyond it are then left
        // out.
        break;
      }
      ancestors.push(parent);
    }
    const matchedStyles = new CSSMatchedStyles(payload);
    // Has to come first: the cascades of pseudo-elements refer to the main one.
    matchedStyles.#buildMainCascade(ancestors);
    matchedStyles.#buildPseudoCascades(ancestors);
    return matchedStyles;
  }

  static fromReplies(
    cssModel: CSSModel,
    node: DOMNode,
    matched: Protocol.CSS.GetMatchedStylesForNodeResponse & {cssFontPaletteValuesRule?: FontPaletteValuesPayload},
    animated: Protocol.CSS.GetAnimatedStylesForNodeResponse | null,
    computedStyle: Map<string, string> | null,
  ): Promise<CSSMatchedStyles> {
    // Newer engines report the palette as one of the at-rules.
    const palette = matched.cssAtRules?.find(({type}) => type === 'font-palette-values');
    // The palette comes from its own field if there is one, otherwise from the at-rule, whose
    // `name` is passed on as `fontPaletteName`. An at-rule without a name gives no palette.
    return CSSMatchedStyles.create({
      cssModel,
      node,
      inlinePayload: matched.inlineStyle,
      attributesPayload: matched.attributesStyle,
      matchedPayload: matched.matchedCSSRules,
      pseudoPayload: matched.pseudoElements ?? [],
      inheritedPayload: matched.inherited,
      inheritedPseudoPayload: matched.inheritedPseudoElements,
      animationsPayload: matched.cssKeyframesRules,
      parentLayoutNodeId: matched.parentLayoutNodeId,
      positionTryRules: matched.cssPositionTryRules,
      propertyRules: matched.cssPropertyRules,
      functionRules: matched.cssFunctionRules,
      cssPropertyRegistrations: matched.cssPropertyRegistrations,
      fontPaletteValuesRule:
        matched.cssFontPaletteValuesRule ?? (palette?.name && {...palette, fontPaletteName: palette.name}),
      activePositionFallbackIndex: matched.activePositionFallbackIndex,
      animationStylesPayload: animated?.animationStyles,
      inheritedAnimatedPayload: animated?.inherited,
      transitionsStylePayload: animated?.transitionsStyle,
      computedStyle,
    });
  }

  // Building. Styles are listed highest precedence first.

  /** The styles that outrank all rules. */
  #stylesAboveRules(
    animated: Protocol.CSS.InheritedAnimatedStyleEntry | undefined,
    inline: Protocol.CSS.CSSStyle | undefined,
  ): CSSStyleDeclaration[] {
    const model = this.#cssModel;
    const {transitionsStyle, animationStyles = []} = animated ?? {};
    return [
      ...(transitionsStyle ? [new CSSStyleDeclaration(model, null, transitionsStyle, 'Transition')] : []),
      ...animationStyles.map(({name, style}) => new CSSStyleDeclaration(model, null, style, 'Animation', name)),
      ...(inline ? [new CSSStyleDeclaration(model, null, inline, 'Inline')] : []),
    ];
  }

  /**
   * Creates a new rule object for each match and reverses the order, since the page lists the
   * weakest rule first.
   */
  #stylesOfRules(matches: Protocol.CSS.RuleMatch[], {id}: DOMNode, pseudoElement = ''): CSSStyleDeclaration[] {
    return matches.toReversed().map(match => {
      const rule = new CSSStyleRule(this.#cssModel, match.rule);
      // Keeps texts instead of indices, because an edit can shift the positions. For `i, #p` with
      // matching index 1 this stores `#p`. An index without a selector is skipped.
      const selectors = match.matchingSelectors.flatMap(index => rule.selectors[index]?.text ?? []);
      // The subject of node 12 itself is `12 ` with the trailing space, that of its pseudo-element
      // `12 before`. `addNewRule` has to build the same text.
      this.#matches.set(rule, {subject: `${id} ${pseudoElement}`, selectors, applies: true});
      return rule.style;
    });
  }

  #nodeCascade(
    styles: CSSStyleDeclaration[],
    node: DOMNode | null,
    isInherited: boolean,
    isHighlight = false,
  ): NodeStylesCascade {
    // A style that several nodes share keeps the node that registered it first, which is the
    // nearest one. If that is the node itself, the style doesn't count as inherited.
    for (const style of styles.filter(each => !this.#nodeOfStyle.has(each))) {
      this.#nodeOfStyle.set(style, node);
      if (isInherited) {
        this.#inheritedStyles.add(style);
      }
    }
    return new NodeStylesCascade(this, styles, isInherited, isHighlight);
  }

  /**
   * Builds a cascade and records it for its styles. A style missing from that map gets empty
   * answers from the queries below. The optional element is the cascade whose variables and values
   * this one can draw on.
   */
  #inheritanceCascade(nodeCascades: NodeStylesCascade[], element?: InheritanceCascade): InheritanceCascade {
    const cascade = new InheritanceCascade(nodeCascades, this.#registeredProperties, element);
    for (const style of cascade.styles()) {
      this.#cascadeOfStyle.set(style, cascade);
    }
    return cascade;
  }

  #buildMainCascade(ancestors: DOMNode[]): void {
    const {node, inlinePayload, attributesPayload, matchedPayload = [], inheritedPayload = []} = this.#payload;
    const {transitionsStylePayload, animationStylesPayload, inheritedAnimatedPayload} = this.#payload;
    const own = [
      ...this.#stylesAboveRules(
        {transitionsStyle: transitionsStylePayload, animationStyles: animationStylesPayload},
        node.nodeType() === NodeType.ELEMENT_NODE ? inlinePayload : undefined,
      ),
      ...this.#stylesOfRules(compactUserAgentMatches(matchedPayload), node),
    ];
    if (attributesPayload) {
      // Presentational attributes have a lower precedence than the author's rules.
      const index = own.findIndex(({parentRule}) => parentRule?.isUserAgent() || parentRule?.isInjected());
      // With inline, `h1`, `*` and the browser's `h1`, the index is 3 and the attributes go in
      // between the last two. Without a browser or injected rule they go to the end.
      own.splice(
        index === -1 ? own.length : index,
        0,
        new CSSStyleDeclaration(this.#cssModel, null, attributesPayload, 'Attributes'),
      );
    }

    // The node's own cascade has to be created first, so that shared styles are assigned to it and
    // not to an ancestor.
    const cascades = [this.#nodeCascade(own, node, false)];
    // A rule that matches several of the nodes is listed once, so they share its style. Rules with variables are
    // repeated, because variables are computed on each node.
    const listed = (style: CSSStyleDeclaration) =>
      style.allProperties().some(({name}) => cssMetadata().isCustomProperty(name))
        ? style
        : (findSameSource(this.#nodeOfStyle.keys(), style) ?? style);
    // There can be more ancestors than entries when the pseudo-elements' list is longer. The slice
    // prevents reading an entry that doesn't exist.
    for (const [index, ancestor] of ancestors.slice(0, inheritedPayload.length).entries()) {
      const {inlineStyle, matchedCSSRules = []} = inheritedPayload[index];
      const styles = [
        ...this.#stylesAboveRules(inheritedAnimatedPayload?.[index], inlineStyle),
        ...this.#stylesOfRules(compactUserAgentMatches(matchedCSSRules), ancestor).map(listed),
      ];
      // Filtering comes before registration, so a style that passes on nothing is neither listed
      // nor given a node or cascade.
      cascades.push(this.#nodeCascade(styles.filter(hasInheritedProperties), ancestor, true));
    }
    this.#mainCascade = this.#inheritanceCascade(cascades);
    // These blocks have no place in the cascade, but use the node's variables.
    const others = [...this.#keyframes.flatMap(rule => rule.keyframes()), ...this.#positionTryRules];
    const styles = [...others.map(({style}) => style), ...this.#functionRules.flatMap(rule => rule.styles())];
    // The result isn't needed: the call records these styles with a cascade that leans on the main
    // one. They stay out of `nodeStyles`.
    this.#inheritanceCascade([new NodeStylesCascade(this, styles, false)], this.#mainCascade);
  }

  #buildPseudoCascades(ancestors: DOMNode[]): void {
    const {node, pseudoPayload, inheritedPseudoPayload = []} = this.#payload;
    // Also skips the inherited entries. `fromReplies` passes an empty list when there are none, so
    // it doesn't end here.
    if (!pseudoPayload) {
      return;
    }
    const byType = new Map<PseudoType, NodeStylesCascade[]>();
    const byHighlightName = new Map<string, NodeStylesCascade[]>();

    // One rule can style several highlights. `#a::highlight(one), #a::highlight(two)` is split
    // into two matches, each with the selectors for its name, and becomes a separate rule object
    // in each highlight's cascade.
    const addCustomHighlights = (matches: Protocol.CSS.RuleMatch[], owner: DOMNode) => {
      const named = matches.flatMap(match =>
        Array.from(highlightNamesToSelectorIndices(match), ([name, matchingSelectors]) => ({
          name,
          rule: match.rule,
          matchingSelectors,
        })),
      );
      // Grouping keeps the order of the matches, on which `#stylesOfRules` relies for precedence.
      for (const [name, matchesOfName] of Map.groupBy(named, match => match.name)) {
        const cascade = this.#nodeCascade(
          this.#stylesOfRules(matchesOfName, owner, `highlight ${name}`),
          owner,
          owner !== node,
          true,
        );
        getWithDefault(byHighlightName, name, () => []).push(cascade);
      }
    };
    const add = ({pseudoType, matches}: Protocol.CSS.PseudoElementMatches, owner: DOMNode) => {
      if (pseudoType === 'highlight') {
        addCustomHighlights(matches, owner);
        return;
      }
      // Highlights are not nodes of the tree. They style their element.
      const isHighlight = cssMetadata().isHighlightPseudoType(pseudoType);
      const isInherited = owner !== node;
      // A pseudo-element of the node is looked up in the tree, and the last one of its type is
      // taken. For highlights and inherited styles it is the element that the rule was matched on.
      const styled = isHighlight || isInherited ? owner : (node.pseudoElements().get(pseudoType)?.at(-1) ?? null);
      const cascade = this.#nodeCascade(
        this.#stylesOfRules(matches, owner, pseudoType),
        styled,
        isInherited,
        isHighlight,
      );
      // An entry of the node starts the list anew and those of ancestors are appended, so the
      // nearest comes first. This requires the node's entries to be added before the inherited
      // ones.
      byType.set(pseudoType, isInherited ? [...(byType.get(pseudoType) ?? []), cascade] : [cascade]);
    };

    for (const entry of pseudoPayload) {
      add(entry, node);
    }
    for (const [index, ancestor] of ancestors.entries()) {
      for (const entry of inheritedPseudoPayload[index]?.pseudoElements ?? []) {
        add(entry, ancestor);
      }
    }
    for (const [type, cascades] of byType) {
      // With the main cascade as its element, `color: inherit` in `::before` finds the color of
      // the node itself.
      this.#pseudoCascades.set(type, this.#inheritanceCascade(cascades, this.#mainCascade));
    }
    for (const [name, cascades] of byHighlightName) {
      this.#highlightCascades.set(name, this.#inheritanceCascade(cascades, this.#mainCascade));
    }
  }

  // Styles and at-rules.

  /** The node's own styles, then those of each ancestor. */
  nodeStyles(): CSSStyleDeclaration[] {
    return this.#mainCascade.styles();
  }

  /** Null for a pseudo-element that isn't a node of the tree. */
  nodeForStyle(style: CSSStyleDeclaration): DOMNode | null {
    return this.#nodeOfStyle.get(style) ?? null;
  }

  node(): DOMNode {
    return this.#payload.node;
  }

  cssModel(): CSSModel {
    return this.#cssModel;
  }

  getParentLayoutNodeId(): Protocol.DOM.NodeId | undefined {
    return this.#payload.parentLayoutNodeId;
  }

  /**
   * False for a rule that matches both the node and an ancestor, as its shared style belongs to
   * the node.
   */
  isInherited(style: CSSStyleDeclaration): boolean {
    return this.#inheritedStyles.has(style);
  }

  inheritedStyles(): CSSStyleDeclaration[] {
    return this.nodeStyles().filter(style => this.isInherited(style));
  }

  animationStyles(): CSSStyleDeclaration[] {
    return this.nodeStyles().filter(style => style.type === 'Animation' && !this.isInherited(style));
  }

  transitionsStyle(): CSSStyleDeclaration | null {
    return this.nodeStyles().find(style => style.type === 'Transition' && !this.isInherited(style)) ?? null;
  }

  /**
   * Includes types for which just an ancestor has rules.
   */
  pseudoTypes(): Set<PseudoType> {
    return new Set(this.#pseudoCascades.keys());
  }

  pseudoStyles(pseudoType: PseudoType): CSSStyleDeclaration[] {
    return this.#pseudoCascades.get(pseudoType)?.styles() ?? [];
  }

  customHighlightPseudoNames(): Set<string> {
    return new Set(this.#highlightCascades.keys());
  }

  customHighlightPseudoStyles(name: string): CSSStyleDeclaration[] {
    return this.#highlightCascades.get(name)?.styles() ?? [];
  }

  registeredProperties(): CSSRegisteredProperty[] {
    return this.#registeredProperties;
  }

  getRegisteredProperty(name: string): CSSRegisteredProperty | undefined {
    return this.#registrationByName.get(name);
  }

  keyframes(): CSSKeyframesRule[] {
    return this.#keyframes;
  }

  positionTryRules(): CSSPositionTryRule[] {
    return this.#positionTryRules;
  }

  /**
   * Returns -1 if the page reports no active fallback.
   */
  activePositionFallbackIndex(): number {
    return this.#payload.activePositionFallbackIndex ?? -1;
  }

  functionRules(): CSSFunctionRule[] {
    return this.#functionRules;
  }

  fontPaletteValuesRule(): CSSFontPaletteValuesRule | undefined {
    return this.#fontPaletteValuesRule;
  }

  // Selectors.

  /** Indices into the rule's selectors. */
  getMatchingSelectors(rule: CSSStyleRule): number[] {
    const matching = this.#matches.get(rule)?.selectors;
    // Compares by text, so in `i, #p` with `#p` stored the result is `[1]`. A selector written
    // twice gives both indices, and an unknown rule gives none.
    return rule.selectors.flatMap(({text}, index) => (matching?.includes(text) ? index : []));
  }

  /** Whether the rule applies: one of its selectors matches, if it has any, and all conditions around it are met. */
  hasMatchingSelectors(rule: CSSStyleRule): boolean {
    // A rule without a recorded match counts as applying. Rules for starting styles don't, even if
    // their selector matches.
    return this.#matches.get(rule)?.applies !== false && !rule.ruleTypes.includes('StartingStyleRule');
  }

  /**
   * Asks the page which of the rules still apply after a selector, or a condition around them, was edited, and which of them
   * override others. They stay listed as they were.
   */
  async recomputeMatchingSelectors(): Promise<void> {
    // Takes a second snapshot and copies its answers. Rules are paired by their place in the
    // sheet, so the ranges of the listed ones must already have been moved to fit the edit.
    const current = await this.#cssModel.getMatchedStyles(this.node().id);
    // Without an answer from the page, the previous matches are kept.
    if (!current) {
      return;
    }
    // The same rule can match the node, an ancestor and a pseudo-element, so its place alone isn't
    // unique. The subject tells these apart.
    const scopeOf = ({styleSheetId}: CSSStyleRule, {subject}: RuleMatch) => `${subject} ${styleSheetId}`;
    const matches = new Map(
      Array.from(current.#matches, ([rule, match]) => [`${scopeOf(rule, match)} ${rule.style.range}`, match]),
    );
    for (const [rule, match] of this.#matches) {
      if (rule.styleSheetId) {
        const found = findAtPlaceOf(rule.style, scopeOf(rule, match), matches);
        match.applies = found !== undefined;
        // The old texts are kept if the rule is no longer found. After `p` was changed to `i, b`
        // they match none of its selectors, but if just a condition failed, the matching selector
        // can still be shown.
        match.selectors = found?.selectors ?? match.selectors;
      }
    }
    this.#mainCascade.rankLike(current.#mainCascade);
    for (const [type, cascade] of current.#pseudoCascades) {
      // A type that has appeared since the snapshot was taken has no cascade here and is passed
      // over.
      this.#pseudoCascades.get(type)?.rankLike(cascade);
    }
    for (const [name, cascade] of current.#highlightCascades) {
      this.#highlightCascades.get(name)?.rankLike(cascade);
    }
  }

  addNewRule(rule: CSSStyleRule, node: DOMNode): Promise<void> {
    this.#nodeOfStyle.set(rule.style, node);
    // Starts as not applying. The query that follows finds the rule by its place and corrects this
    // if the page reports a match for the node.
    this.#matches.set(rule, {subject: `${node.id} `, selectors: [], applies: false});
    return this.recomputeMatchingSelectors();
  }

  // The cascade. A style that belongs to none, as that of a function, gets empty answers.

  /** Declarations of this node compete if they have the same of these names, such as `margin-left`. */
  competitionName(name: string): string {
    // Aliases are resolved first, then sides: in right-to-left text `margin-inline-start` gives
    // `margin-right`.
    return this.#physicalName(cssMetadata().canonicalPropertyName(name));
  }

  /** Null for a declaration outside the cascade, for example one of an ancestor that isn't inherited. */
  propertyState(property: CSSProperty): PropertyState | null {
    return this.#cascadeOfStyle.get(property.ownerStyle)?.propertyState(property) ?? null;
  }

  availableCSSVariables(style: CSSStyleDeclaration): string[] {
    return this.#cascadeOfStyle.get(style)?.availableCSSVariables(style) ?? [];
  }

  /** Null for a variable that is unknown, invalid, part of a cycle or a function's own. */
  computeCSSVariable(style: CSSStyleDeclaration, name: string): CSSVariableValue | null {
    // Parameters and variables set inside a function depend on the call, so the node's variable of
    // the same name would be the wrong answer.
    if (style.parentRule instanceof CSSFunctionRule && style.parentRule.hasOwnVariable(name)) {
      return null;
    }
    return this.#cascadeOfStyle.get(style)?.computeCSSVariable(style, name) ?? null;
  }

  /**
   * The declaration of that name in this style, otherwise in the styles with lower precedence and the inherited ones.
   */
  resolveProperty(name: string, style: CSSStyleDeclaration): CSSProperty | null {
    return this.#cascadeOfStyle.get(style)?.resolveProperty(name, style) ?? null;
  }

  resolveGlobalKeyword(property: CSSProperty, keyword: string): DeclarationSource | null {
    return this.#cascadeOfStyle.get(property.ownerStyle)?.resolveGlobalKeyword(property, keyword) ?? null;
  }

  /** Call this after an edit. The cascade is computed again when it is next needed. */
  resetActiveProperties(): void {
    // Many styles share a cascade, and the set makes sure that each is reset once.
    for (const cascade of new Set(this.#cascadeOfStyle.values())) {
      cascade.reset();
    }
  }

  /** The matchers in the order in which they are tried. */
  propertyMatchers(style: CSSStyleDeclaration, computedStyles: ComputedStyles): Matcher[] {
    // Variables are resolved from the point of view of the given style. The color matcher gets a
    // function, so the computed color is looked up when it is asked for, and is undefined without
    // computed styles.
    return [
      new Matchers.VariableMatcher(this, style),
      new Matchers.ColorMatcher(() => computedStyles?.get('color')),
      new Matchers.ColorMixMatcher(),
      new Matchers.URLMatcher(),
      new Matchers.AngleMatcher(),
      new Matchers.LinkableNameMatcher(),
      new Matchers.BezierMatcher(),
      new Matchers.StringMatcher(),
      new Matchers.ShadowMatcher(),
      new Matchers.LightDarkColorMatcher(style),
      new Matchers.GridTemplateMatcher(),
      new Matchers.LinearGradientMatcher(),
      new Matchers.AnchorFunctionMatcher(),
      new Matchers.PositionAnchorMatcher(),
      new Matchers.FlexGridMatcher(),
      new Matchers.PositionTryMatcher(),
      new Matchers.LengthMatcher(),
      new Matchers.MathFunctionMatcher(),
      new Matchers.AutoBaseMatcher(),
      new Matchers.BinOpMatcher(),
    ];
  }
}

// The pieces of a value that the Styles pane shows as more than text. The pane finds the renderer by the exact class of
// a match.
import {Nicknames} from '#core/common/color/ColorNames.ts';
import * as ASTUtils from './ASTUtils.ts';
import type {CSSMatchedStyles} from './CSSMatchedStyles.ts';
import {CSSMetadata, cssMetadata} from './CSSMetadata.ts';
import type {CSSProperty} from './CSSProperty.ts';
import {
  BaseMatch,
  type BottomUpTreeMatching,
  matcherBase,
  type SyntaxNode,
  tokenizeDeclaration,
} from './CSSPropertyParser.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import {CubicBezierKeywordValues} from './CubicBezierKeywordValues.ts';
import type {CSSVariableValue, DeclarationSource} from './DeclarationSource.ts';

/** The name of the function that the node calls; empty for other nodes. */
function calleeOf(node: SyntaxNode | null | undefined, {ast}: BottomUpTreeMatching): string {
  return node?.name === 'CallExpression' ? ast.text(node.getChild('Callee')) : '';
}

function unitOf(node: SyntaxNode, {ast}: BottomUpTreeMatching): string {
  return node.name === 'NumberLiteral' ? ast.text(node.getChild('Unit')) : '';
}

/** The arguments if the node is a call of this function with exactly two arguments that aren't empty. */
function argumentPair(node: SyntaxNode, matching: BottomUpTreeMatching, callee: string): SyntaxNode[][] | null {
  // Any other callee yields an empty list, which then fails the count. `light-dark(red, blue)` has
  // two lists of one node each; `light-dark(red)` gives null.
  const args = calleeOf(node, matching) === callee ? ASTUtils.callArgs(node) : [];
  return args.length === 2 && args.every(nodes => nodes.length) ? args : null;
}

/** Parses a text whose variables have been replaced. Returns its value nodes and a function that reads them. */
function reparse(text: string): {nodes: SyntaxNode[]; textOf(node: SyntaxNode | null): string} {
  // The nodes hold offsets into this new text, so they have to be read with the returned `textOf`;
  // the original tree would cut out unrelated characters.
  const ast = tokenizeDeclaration('--property', text);
  return {nodes: ASTUtils.siblings(ASTUtils.declValue(ast?.tree)), textOf: node => ast?.text(node) ?? ''};
}

function variableReference(
  node: SyntaxNode,
  matching: BottomUpTreeMatching,
): [name: string, fallback: SyntaxNode[]] | null {
  const args = calleeOf(node, matching) === 'var' ? ASTUtils.callArgs(node) : [];
  // The first argument must be the name alone, so further nodes in it land in `afterName` and
  // spoil the call. The default lets `var()` without arguments go on to the name check instead of
  // failing here.
  const [[nameNode, ...afterName] = [], fallback] = args;
  const name = nameNode?.name === 'VariableName' ? matching.ast.text(nameNode) : '';
  // An absent fallback is undefined and passes; an empty one, as in `var(--x,)`, has length 0 and
  // fails. `var(--x, a, b)` fails by its three arguments.
  const isWellFormed = !afterName.length && args.length <= 2 && fallback?.length !== 0;
  return name.startsWith('--') && isWellFormed ? [name, fallback ?? []] : null;
}

/**
 * The value that `var()` takes from a variable. A variable that computes to `initial` or the like has none, so the
 * fallback applies.
 */
export function substitutableValue(variable: CSSVariableValue | null): string | null {
  return variable && !CSSMetadata.isCSSWideKeyword(variable.value) ? variable.value : null;
}

/**
 * Supplies the text for a variable when it is asked for; null means that the variable can't be
 * resolved.
 */
type Substitute = (match: BaseVariableMatch, matching: BottomUpTreeMatching) => string | null;

export class BaseVariableMatch extends BaseMatch {
  readonly name: string;
  readonly fallback: SyntaxNode[];
  /**
   * Kept so that the fallback can be computed from the matches of its own nodes, which exist
   * before this match because children are matched first.
   */
  readonly matching: BottomUpTreeMatching;
  readonly substitute: Substitute;

  constructor(
    text: string,
    node: SyntaxNode,
    name: string,
    fallback: SyntaxNode[],
    matching: BottomUpTreeMatching,
    substitute: Substitute,
  ) {
    super(text, node);
    this.name = name;
    this.fallback = fallback;
    this.matching = matching;
    this.substitute = substitute;
  }

  computedText(): string | null {
    return this.substitute(this, this.matching);
  }

  /** Null if there is no fallback, or if it contains a variable that can't be resolved. */
  fallbackValue(): string | null {
    // Nested variables are substituted: with `--a` as `1px`, the fallback in `var(--c, var(--a))`
    // gives `1px`. If `--a` can't be resolved, the whole fallback is null as well.
    const [first, last] = ASTUtils.range(this.fallback);
    return !first || this.matching.hasUnresolvedVarsRange(first, last)
      ? null
      : this.matching.getComputedTextRange(first, last);
  }
}

/** Finds `var()`. A callback resolves the variables. */
export class BaseVariableMatcher extends matcherBase(BaseVariableMatch) {
  readonly #substitute: Substitute;

  constructor(substitute: Substitute) {
    super();
    this.#substitute = substitute;
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): BaseVariableMatch | null {
    const reference = variableReference(node, matching);
    // The spread fills in the name and the fallback nodes, so the order of that pair must agree
    // with the constructor.
    return reference && new BaseVariableMatch(matching.ast.text(node), node, ...reference, matching, this.#substitute);
  }
}

/**
 * Takes its value from the matched styles instead of a callback given from outside. It remains a
 * `BaseVariableMatch`, which the grid template matcher tests for.
 */
export class VariableMatch extends BaseVariableMatch {
  readonly matchedStyles: CSSMatchedStyles;
  readonly style: CSSStyleDeclaration;

  constructor(
    text: string,
    node: SyntaxNode,
    name: string,
    fallback: SyntaxNode[],
    matching: BottomUpTreeMatching,
    matchedStyles: CSSMatchedStyles,
    style: CSSStyleDeclaration,
  ) {
    // The callback uses `this` although `super()` hasn't returned. That works because the base
    // constructor only stores it; it must not be called before both fields below are set. The
    // variable's own value comes first, then the fallback.
    super(
      text,
      node,
      name,
      fallback,
      matching,
      () => substitutableValue(this.resolveVariable()) ?? this.fallbackValue(),
    );
    this.matchedStyles = matchedStyles;
    this.style = style;
  }

  /**
   * Returns the lookup result untouched, including a variable whose value is a CSS-wide keyword;
   * just the computed text filters those out.
   */
  resolveVariable(): CSSVariableValue | null {
    return this.matchedStyles.computeCSSVariable(this.style, this.name);
  }
}

export class VariableMatcher extends matcherBase(VariableMatch) {
  readonly #matchedStyles: CSSMatchedStyles;
  readonly #style: CSSStyleDeclaration;

  constructor(matchedStyles: CSSMatchedStyles, style: CSSStyleDeclaration) {
    super();
    this.#matchedStyles = matchedStyles;
    this.#style = style;
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): VariableMatch | null {
    const reference = variableReference(node, matching);
    return (
      reference &&
      new VariableMatch(matching.ast.text(node), node, ...reference, matching, this.#matchedStyles, this.#style)
    );
  }
}

export class ColorMatch extends BaseMatch {
  /** Only `currentcolor` has one. */
  readonly computedText?: () => string;

  constructor(text: string, node: SyntaxNode, currentColor?: () => string | null | undefined) {
    super(text, node);
    // Without a callback the property stays undefined, so the match offers no computed text. With
    // one, a null or undefined color leaves the keyword itself as the text.
    this.computedText = currentColor && (() => currentColor() ?? text);
  }
}

/**
 * Anchored at both ends, so `color-mix` doesn't pass as `color`, and the empty name of a node that
 * isn't a call fails as well.
 */
const COLOR_FUNCTION = /^(rgba?|hsla?|hwba?|(ok)?lab|(ok)?lch|color)$/;

export class ColorMatcher extends matcherBase(ColorMatch) {
  readonly #currentColor?: () => string | null | undefined;

  constructor(currentColor?: () => string | null | undefined) {
    super();
    this.#currentColor = currentColor;
  }

  override accepts(propertyName: string): boolean {
    return cssMetadata().isColorAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): ColorMatch | null {
    const text = matching.ast.text(node);
    // Checked before the named colors, and in any letter case. Without a callback the keyword goes
    // on to the ordinary test below.
    if (node.name === 'ValueName' && this.#currentColor && text.toLowerCase() === 'currentcolor') {
      return new ColorMatch(text, node, this.#currentColor);
    }
    // Three forms count: a hexadecimal literal, a named color and a color function. The name is
    // looked up as written, so the tests expect `red` but not `Red`.
    const isColor =
      node.name === 'ColorLiteral' ||
      (node.name === 'ValueName' && Nicknames.has(text)) ||
      COLOR_FUNCTION.test(calleeOf(node, matching));
    return isColor ? new ColorMatch(text, node) : null;
  }
}

export class ColorMixMatch extends BaseMatch {
  readonly space: SyntaxNode[];
  readonly color1: SyntaxNode[];
  readonly color2: SyntaxNode[];

  constructor(text: string, node: SyntaxNode, space: SyntaxNode[], color1: SyntaxNode[], color2: SyntaxNode[]) {
    super(text, node);
    this.space = space;
    this.color1 = color1;
    this.color2 = color2;
  }
}

export class ColorMixMatcher extends matcherBase(ColorMixMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isColorAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): ColorMixMatch | null {
    // The source itself must have three arguments; a variable that would supply a comma doesn't
    // help.
    const written = calleeOf(node, matching) === 'color-mix' ? ASTUtils.callArgs(node) : [];
    if (written.length !== 3) {
      return null;
    }
    // Variables may stand for any part of an argument, so the computed text decides whether the call is valid.
    const {nodes, textOf} = reparse(matching.getComputedText(node));
    // The parsed copy has the call as its first node. Comments are removed so that `in` is found
    // first even after a comment.
    const [space = [], ...colors] = ASTUtils.callArgs(nodes[0]).map(ASTUtils.stripComments);
    // One list of percentages for each color, empty if it has none: `red 40%, blue` gives `[40]`
    // and `[]`. Calls are not searched, so a percentage inside `rgb()` isn't taken for a share.
    const percentages = colors.map(color =>
      color
        .filter(part => part.name === 'NumberLiteral' && textOf(part.getChild('Unit')) === '%')
        .map(part => Number.parseFloat(textOf(part)) || 0),
    );
    // A missing share is undefined and so differs from 0; the last test fails only if both colors
    // state 0%. With `--mix` as `red 0%`, `color-mix(in srgb, var(--mix), blue 0%)` has the shares
    // 0 and 0 and is refused.
    const isValid =
      space.length >= 2 &&
      textOf(space[0]) === 'in' &&
      colors.length === 2 &&
      colors.every(color => color.length) &&
      percentages.every(({length}) => length <= 1) &&
      percentages.some(([share]) => share !== 0);
    // The nodes come from the source and not from the copy, whose offsets belong to another text.
    return isValid ? new ColorMixMatch(matching.ast.text(node), node, written[0], written[1], written[2]) : null;
  }
}

export class URLMatch extends BaseMatch {
  readonly url: string;

  constructor(text: string, node: SyntaxNode, url: string) {
    super(text, node);
    this.url = url;
  }
}

export class URLMatcher extends matcherBase(URLMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): URLMatch | null {
    // For `url()` the closing parenthesis arrives as `content` and `close` is undefined, so an
    // empty reference gives no match.
    const [tag, open, content, close] = node.name === 'CallLiteral' ? ASTUtils.children(node) : [];
    if (open?.name !== '(' || close?.name !== ')' || matching.ast.text(tag) !== 'url') {
      return null;
    }
    const text = matching.ast.text(content);
    // Quotes are cut off a string, and white space off unquoted text: `url( a.png )` gives
    // `a.png`. Another kind of content isn't in the table and ends in null. Escapes stay as
    // written.
    const url = {StringLiteral: text.slice(1, -1), ParenthesizedContent: text.trim()}[content.name];
    return url === undefined ? null : new URLMatch(matching.ast.text(node), node, url);
  }
}

/**
 * Carries both colors and the style given to the matcher; nothing here decides which color
 * applies.
 */
export class LightDarkColorMatch extends BaseMatch {
  readonly light: SyntaxNode[];
  readonly dark: SyntaxNode[];
  readonly style: CSSStyleDeclaration;

  constructor(text: string, node: SyntaxNode, light: SyntaxNode[], dark: SyntaxNode[], style: CSSStyleDeclaration) {
    super(text, node);
    this.light = light;
    this.dark = dark;
    this.style = style;
  }
}

export class LightDarkColorMatcher extends matcherBase(LightDarkColorMatch) {
  readonly #style: CSSStyleDeclaration;

  constructor(style: CSSStyleDeclaration) {
    super();
    this.#style = style;
  }

  override accepts(propertyName: string): boolean {
    return cssMetadata().isColorAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): LightDarkColorMatch | null {
    const args = argumentPair(node, matching, 'light-dark');
    return args && new LightDarkColorMatch(matching.ast.text(node), node, args[0], args[1], this.#style);
  }
}

/** The name of an at-rule, such as `@keyframes`, that the value refers to. */
export class LinkableNameMatch extends BaseMatch {
  readonly propertyName: string;

  constructor(text: string, node: SyntaxNode, propertyName: string) {
    super(text, node);
    this.propertyName = propertyName;
  }
}

export class LinkableNameMatcher extends matcherBase(LinkableNameMatch) {
  /**
   * Maps each keyword to the `animation` longhand that it would set, such as `both` to `fill-mode`
   * and `infinite` to `iteration-count`. A word that is missing here is taken for an animation
   * name, so a gap would turn a keyword into a name.
   */
  static readonly identifierAnimationLonghandMap: ReadonlyMap<string, string> = new Map(
    Object.entries({
      direction: ['normal', 'alternate', 'reverse', 'alternate-reverse'],
      'fill-mode': ['none', 'forwards', 'backwards', 'both'],
      'play-state': ['running', 'paused'],
      'iteration-count': ['infinite'],
      'easing-function': [...CubicBezierKeywordValues.keys(), 'steps', 'step-start', 'step-end'],
    }).flatMap(([longhand, keywords]) => keywords.map(keyword => [keyword, longhand] as const)),
  );

  static isLinkableNameProperty(propertyName: string): boolean {
    return ['animation', 'animation-name', 'font-palette', 'position-try-fallbacks', 'position-try'].includes(
      propertyName,
    );
  }

  override accepts(propertyName: string): boolean {
    return LinkableNameMatcher.isLinkableNameProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): LinkableNameMatch | null {
    const {propertyName} = matching.ast;
    const {parent} = node;
    // A dashed name qualifies in each accepted property. A plain word doesn't in the
    // `position-try` ones, where it is a keyword such as `most-width`.
    const isName =
      node.name === 'VariableName' || (node.name === 'ValueName' && !propertyName?.startsWith('position-try'));
    // The node must stand directly in the value or in a `var()` call; arguments of other functions
    // are passed over.
    const isInValue =
      parent?.name === 'Declaration' || (parent?.name === 'ArgList' && calleeOf(parent.parent, matching) === 'var');
    if (!propertyName || !isName || !isInValue) {
      return null;
    }
    return propertyName === 'animation'
      ? this.matchAnimationNameInShorthand(node, matching)
      : new LinkableNameMatch(matching.ast.text(node), node, propertyName);
  }

  /**
   * A keyword is the animation's name if an earlier keyword already sets the same longhand, as in `linear 1s linear`.
   */
  matchAnimationNameInShorthand(node: SyntaxNode, matching: BottomUpTreeMatching): LinkableNameMatch | null {
    const longhands = LinkableNameMatcher.identifierAnimationLonghandMap;
    const match = new LinkableNameMatch(matching.ast.text(node), node, 'animation');
    const longhand = longhands.get(match.text);
    // `fade` in `fade 1s both` isn't in the map and is the name at once.
    if (!longhand) {
      return match;
    }
    const animations = ASTUtils.split(ASTUtils.siblings(ASTUtils.declValue(matching.ast.tree)));
    // Found by containment and not by identity, because the node may lie inside a `var()` call
    // that is the actual part of the list.
    const animation = animations.find(parts => parts.some(part => part.from <= node.from && node.to <= part.to));
    // Reads from the start of this animation up to the node, with variables substituted, so
    // keywords supplied by a variable count as earlier ones.
    const {nodes, textOf} = reparse(matching.getComputedTextRange(animation?.[0], node));
    // The last node is the keyword itself and is left out. In `linear 1s linear` the first
    // `linear` has nothing before it and sets the easing; the second finds `easing-function` taken
    // and is the name.
    const isTaken = nodes
      .slice(0, -1)
      .some(part => part.name === 'ValueName' && longhands.get(textOf(part)) === longhand);
    return isTaken ? match : null;
  }
}

/** A whole value that the font editor can edit. */
export class FontMatch extends BaseMatch {}

export class FontMatcher extends matcherBase(FontMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isFontAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): FontMatch | null {
    const nodes = ASTUtils.siblings(ASTUtils.declValue(node));
    // A family list may hold strings and commas, the other font properties numbers instead. A call
    // such as `calc(1px)` is in neither list and prevents the match.
    const kinds =
      matching.ast.propertyName === 'font-family'
        ? ['ValueName', 'StringLiteral', 'Comment', ',']
        : ['Comment', 'ValueName', 'NumberLiteral'];
    const isPlain = nodes.length > 0 && nodes.every(({name}) => kinds.includes(name));
    return isPlain ? new FontMatch(matching.ast.textRange(...ASTUtils.range(nodes)), node) : null;
  }
}

/** A length in any unit except pixels. */
export class LengthMatch extends BaseMatch {
  readonly unit: string;

  constructor(text: string, node: SyntaxNode, unit: string) {
    super(text, node);
    this.unit = unit;
  }
}

export class LengthMatcher extends matcherBase(LengthMatch) {
  /**
   * Built from parts: `em` also gives `rem`, and `dv` with `min` gives `dvmin`, for 12 + 10 + 30 =
   * 52 units. `px` is absent, so pixel lengths give no match. Units are compared with their case,
   * hence the capital `Q`.
   */
  static readonly LENGTH_UNITS: ReadonlySet<string> = new Set([
    ...['em', 'ex', 'ch', 'cap', 'ic', 'lh'].flatMap(unit => [unit, `r${unit}`]),
    ...['pt', 'pc', 'in', 'cm', 'mm', 'Q', 'cqem', 'cqlh', 'cqex', 'cqch'],
    ...['v', 'dv', 'sv', 'lv', 'cq'].flatMap(box => ['w', 'h', 'i', 'b', 'min', 'max'].map(axis => box + axis)),
  ]);

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): LengthMatch | null {
    const unit = unitOf(node, matching);
    return LengthMatcher.LENGTH_UNITS.has(unit) ? new LengthMatch(matching.ast.text(node), node, unit) : null;
  }
}

/**
 * The `MathFunction` type is derived from this list, so adding a name extends both.
 */
const MATH_FUNCTIONS = ['min', 'max', 'clamp', 'calc'] as const;
export type MathFunction = (typeof MATH_FUNCTIONS)[number];

export class MathFunctionMatch extends BaseMatch {
  readonly func: MathFunction;
  readonly args: SyntaxNode[][];

  constructor(text: string, node: SyntaxNode, func: MathFunction, args: SyntaxNode[][]) {
    super(text, node);
    this.func = func;
    this.args = args;
  }
}

export class MathFunctionMatcher extends matcherBase(MathFunctionMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): MathFunctionMatch | null {
    const callee = calleeOf(node, matching);
    const func = MATH_FUNCTIONS.find(name => name === callee);
    const args = func ? ASTUtils.callArgs(node) : [];
    // `max()` fails for lack of arguments, `calc(var(--none))` for its unresolved variable.
    // `min(var(--a), 2px)` passes when `--a` has a value.
    const isComputable = args.length > 0 && args.every(nodes => nodes.length) && !matching.hasUnresolvedVars(node);
    return func && isComputable ? new MathFunctionMatch(matching.ast.text(node), node, func, args) : null;
  }
}

/** A `display` value that makes a flex or grid container. */
export class FlexGridMatch extends BaseMatch {
  readonly isFlex: boolean;

  constructor(text: string, node: SyntaxNode, isFlex: boolean) {
    super(text, node);
    this.isFlex = isFlex;
  }
}

export class FlexGridMatcher extends matcherBase(FlexGridMatch) {
  static readonly FLEX = ['flex', 'inline-flex', 'block flex', 'inline flex'];
  static readonly GRID = ['grid', 'inline-grid', 'block grid', 'inline grid'];

  override accepts(propertyName: string): boolean {
    return propertyName === 'display';
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): FlexGridMatch | null {
    // Joining the computed parts lets `inline var(--flex)` become `inline flex`. Parts that
    // compute to nothing are dropped, since they would leave a double space and miss the lists
    // above.
    const value = ASTUtils.valueNodes(node)
      .map(part => matching.getComputedText(part).trim())
      .filter(Boolean)
      .join(' ');
    const isFlex = FlexGridMatcher.FLEX.includes(value);
    return isFlex || FlexGridMatcher.GRID.includes(value)
      ? new FlexGridMatch(matching.ast.text(node), node, isFlex)
      : null;
  }
}

/** A grid template, split into rows. */
export class GridTemplateMatch extends BaseMatch {
  readonly lines: SyntaxNode[][];

  constructor(text: string, node: SyntaxNode, lines: SyntaxNode[][]) {
    super(text, node);
    this.lines = lines;
  }
}

export class GridTemplateMatcher extends matcherBase(GridTemplateMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isGridAreaDefiningProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): GridTemplateMatch | null {
    // The text of a variable decides where rows begin, so an unresolved one makes splitting
    // impossible.
    if (node.name !== 'Declaration' || matching.hasUnresolvedVars(node)) {
      return null;
    }
    // Starts with one empty row so that parts before the first string or line names have a place.
    // It is removed at the end if it stays empty.
    const lines: SyntaxNode[][] = [[]];
    // These two flags tell what the current row can still take without a new row beginning: its
    // string, and line names before or after it.
    let takesString = false;
    let takesNames = false;
    /** A row consists of line names, a string, a size and line names again. Each of these is optional. */
    const startsRow = (part: SyntaxNode): boolean => {
      if (part.name === 'StringLiteral') {
        // A string joins the row only if line names have opened it. Afterwards the row takes no
        // second string but may take closing names.
        const starts = !takesString;
        [takesString, takesNames] = [false, true];
        return starts;
      }
      if (ASTUtils.isLineNames(part)) {
        // Names that the row can't take open a new one, which then waits for its string. Names
        // that it can take close it, so the next string or names begin another row.
        const starts = !takesNames;
        [takesString, takesNames] = [starts, starts];
        return starts;
      }
      // Sizes and slashes stay in the row at hand and leave both flags alone.
      return false;
    };
    // A slash makes the parser join its neighbors into a binary expression, as in `2fr / auto`.
    // Unfolding it brings back the single parts, which may include strings.
    const flatten = (parts: SyntaxNode[]): SyntaxNode[] =>
      parts.flatMap(part => (part.name === 'BinaryExpression' ? flatten(ASTUtils.children(part)) : [part]));

    for (const part of flatten(ASTUtils.siblings(ASTUtils.declValue(node)))) {
      const isVariable = matching.getMatch(part) instanceof BaseVariableMatch;
      // A variable is never split. The beginning of its value decides which row it belongs to.
      const [starts] = (isVariable ? flatten(reparse(matching.getComputedText(part)).nodes) : [part]).map(startsRow);
      // The pieces of a variable all pass through `startsRow`, so the flags end as after its last
      // piece, but just the first result counts. With `--row` as `[x] "a"`, the names open the row
      // and the string joins it; in `var(--row) 1fr [y]` the rest then follows in the same row.
      if (starts) {
        lines.push([part]);
      } else {
        lines[lines.length - 1].push(part);
      }
    }
    return new GridTemplateMatch(
      matching.ast.text(node),
      node,
      lines.filter(line => line.length),
    );
  }
}

/** A call that uses the default anchor or, if there is no function name, the anchor's name inside a call. */
export class AnchorFunctionMatch extends BaseMatch {
  readonly functionName: string | null;

  constructor(text: string, node: SyntaxNode, functionName: string | null) {
    super(text, node);
    this.functionName = functionName;
  }
}

export class AnchorFunctionMatcher extends matcherBase(AnchorFunctionMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): AnchorFunctionMatch | null {
    const isName = node.name === 'VariableName' && node.parent?.name === 'ArgList';
    // For a name, the call is two levels up, past the argument list.
    const callee = calleeOf(isName ? node.parent?.parent : node, matching);
    if (callee !== 'anchor' && callee !== 'anchor-size') {
      return null;
    }
    if (isName) {
      return new AnchorFunctionMatch(matching.ast.text(node), node, null);
    }
    const args = ASTUtils.callArgs(node).flat();
    // `anchor(top)` names no anchor and so uses the default one. `anchor()` lacks its side and
    // doesn't match, whereas `anchor-size()` may be empty. In `anchor(--a top)` the call is passed
    // over and `--a` gets the match.
    const usesDefaultAnchor =
      !args.some(({name}) => name === 'VariableName') && (callee !== 'anchor' || args.length > 0);
    return usesDefaultAnchor ? new AnchorFunctionMatch(matching.ast.text(node), node, callee) : null;
  }
}

export class CSSWideKeywordMatch extends BaseMatch {
  readonly property: CSSProperty;
  readonly matchedStyles: CSSMatchedStyles;

  constructor(text: string, node: SyntaxNode, property: CSSProperty, matchedStyles: CSSMatchedStyles) {
    super(text, node);
    this.property = property;
    this.matchedStyles = matchedStyles;
  }

  /** The declaration that supplies the value for the keyword. */
  resolveProperty(): DeclarationSource | null {
    return this.matchedStyles.resolveGlobalKeyword(this.property, this.text);
  }
}

export class CSSWideKeywordMatcher extends matcherBase(CSSWideKeywordMatch) {
  readonly #property: CSSProperty;
  readonly #matchedStyles: CSSMatchedStyles;

  constructor(property: CSSProperty, matchedStyles: CSSMatchedStyles) {
    super();
    this.#property = property;
    this.#matchedStyles = matchedStyles;
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): CSSWideKeywordMatch | null {
    if (node.name !== 'ValueName' || !CSSMetadata.isCSSWideKeyword(matching.ast.text(node))) {
      return null;
    }
    const isWholeValue = ASTUtils.stripComments(ASTUtils.siblings(ASTUtils.declValue(node.parent))).length === 1;
    return isWholeValue
      ? new CSSWideKeywordMatch(matching.ast.text(node), node, this.#property, this.#matchedStyles)
      : null;
  }
}

/** The preamble includes everything up to the keyword for the order of the fallbacks. */
export class PositionTryMatch extends BaseMatch {
  readonly preamble: SyntaxNode[];
  readonly fallbacks: SyntaxNode[][];

  constructor(text: string, node: SyntaxNode, preamble: SyntaxNode[], fallbacks: SyntaxNode[][]) {
    super(text, node);
    this.preamble = preamble;
    this.fallbacks = fallbacks;
  }
}

export class PositionTryMatcher extends matcherBase(PositionTryMatch) {
  override accepts(propertyName: string): boolean {
    return propertyName === 'position-try' || propertyName === 'position-try-fallbacks';
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): PositionTryMatch | null {
    if (node.name !== 'Declaration') {
      return null;
    }
    const nodes = ASTUtils.siblings(ASTUtils.declValue(node));
    // No comma follows the order keyword, so at this point it is still part of the first fallback.
    const fallbacks = ASTUtils.split(nodes);
    let preamble: SyntaxNode[] = [];
    if (matching.ast.propertyName === 'position-try') {
      const texts = fallbacks[0].map(part => matching.getComputedText(part));
      // A CSS-wide keyword stands for the whole value, so there are no fallbacks to list. The
      // texts are computed, so one that comes from a variable is noticed too.
      if (texts.some(CSSMetadata.isCSSWideKeyword)) {
        return null;
      }
      // `splice` removes the preamble from the first fallback and returns it. For `most-width --a`
      // the index is 0, so one node moves; without an order keyword it is -1, so none does.
      preamble = fallbacks[0].splice(0, texts.findIndex(CSSMetadata.isPositionTryOrderKeyword) + 1);
    }
    return new PositionTryMatch(matching.ast.textRange(...ASTUtils.range(nodes)), node, preamble, fallbacks);
  }
}

export class AngleMatch extends BaseMatch {
  /** With a computed text, a substitution can replace the angle inside a larger value. */
  computedText(): string {
    return this.text;
  }
}

export class AngleMatcher extends matcherBase(AngleMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isAngleAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): AngleMatch | null {
    // A bare number has no unit and fails, so `rotate: 1 0 .5turn` gives just `.5turn`.
    return /^(deg|grad|rad|turn)$/.test(unitOf(node, matching)) ? new AngleMatch(matching.ast.text(node), node) : null;
  }
}

/** An easing that the easing editor can edit. */
export class BezierMatch extends BaseMatch {}

export class BezierMatcher extends matcherBase(BezierMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isBezierAwareProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): BezierMatch | null {
    const text = matching.ast.text(node);
    const isKeyword = node.name === 'ValueName' && CubicBezierKeywordValues.has(text);
    // `steps(2)` isn't among the functions and gives no match, while `linear(0, 1)` does.
    return isKeyword || ['cubic-bezier', 'linear'].includes(calleeOf(node, matching))
      ? new BezierMatch(text, node)
      : null;
  }
}

export class StringMatch extends BaseMatch {}

export class StringMatcher extends matcherBase(StringMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isStringProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): StringMatch | null {
    // The text keeps its quotes.
    return node.name === 'StringLiteral' ? new StringMatch(matching.ast.text(node), node) : null;
  }
}

export type ShadowType = 'boxShadow' | 'textShadow';

/** A whole list of shadows. */
export class ShadowMatch extends BaseMatch {
  readonly shadowType: ShadowType;

  constructor(text: string, node: SyntaxNode, shadowType: ShadowType) {
    super(text, node);
    this.shadowType = shadowType;
  }
}

export class ShadowMatcher extends matcherBase(ShadowMatch) {
  override accepts(propertyName: string): boolean {
    return cssMetadata().isShadowProperty(propertyName);
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): ShadowMatch | null {
    const nodes = ASTUtils.siblings(ASTUtils.declValue(node));
    // The name is lowered for the comparison because the tree keeps it as written. Any other
    // accepted property counts as a box shadow.
    const type = matching.ast.propertyName?.toLowerCase() === 'text-shadow' ? 'textShadow' : 'boxShadow';
    // The contents aren't checked, so `box-shadow: none` matches as well.
    return nodes.length ? new ShadowMatch(matching.ast.textRange(...ASTUtils.range(nodes)), node, type) : null;
  }
}

export class LinearGradientMatch extends BaseMatch {}

export class LinearGradientMatcher extends matcherBase(LinearGradientMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): LinearGradientMatch | null {
    // Compared exactly, so `repeating-linear-gradient` doesn't match.
    return calleeOf(node, matching) === 'linear-gradient'
      ? new LinearGradientMatch(matching.ast.text(node), node)
      : null;
  }
}

export class PositionAnchorMatch extends BaseMatch {}

export class PositionAnchorMatcher extends matcherBase(PositionAnchorMatch) {
  override accepts(propertyName: string): boolean {
    return propertyName === 'position-anchor';
  }

  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): PositionAnchorMatch | null {
    // A name inside `var()` has an argument list as its parent and doesn't count as the anchor.
    return node.name === 'VariableName' && node.parent?.name === 'Declaration'
      ? new PositionAnchorMatch(matching.ast.text(node), node)
      : null;
  }
}

/** Two values between which the engine chooses by the control's `appearance`. */
export class AutoBaseMatch extends BaseMatch {
  readonly auto: SyntaxNode[];
  readonly base: SyntaxNode[];

  constructor(text: string, node: SyntaxNode, auto: SyntaxNode[], base: SyntaxNode[]) {
    super(text, node);
    this.auto = auto;
    this.base = base;
  }
}

export class AutoBaseMatcher extends matcherBase(AutoBaseMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): AutoBaseMatch | null {
    // Both values have to be present; one argument or three give null.
    const args = argumentPair(node, matching, '-internal-auto-base');
    return args && new AutoBaseMatch(matching.ast.text(node), node, args[0], args[1]);
  }
}

/** The node's children are the left operand, the operator and the right operand. */
export class BinOpMatch extends BaseMatch {}

export class BinOpMatcher extends matcherBase(BinOpMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): BinOpMatch | null {
    // Operands are matched before the expression, so their own matches can be looked up from this
    // node.
    return node.name === 'BinaryExpression' ? new BinOpMatch(matching.ast.text(node), node) : null;
  }
}

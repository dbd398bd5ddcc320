// Parses one declaration and finds the meaningful pieces of its value, starting with the innermost.
import type {SyntaxNode, TreeCursor} from '@lezer/common';
import {parser} from '@lezer/css';
import * as ASTUtils from './ASTUtils.ts';
import {ComputedTextStore} from './ComputedTextStore.ts';

export type {SyntaxNode};

export interface Match {
  readonly text: string;
  readonly node: SyntaxNode;
  /** The text that the piece stands for, such as a variable's value; null when it can't be resolved. */
  computedText?(): string | null;
}

export type MatchClass<T extends Match = Match> = new (...args: never[]) => T;

export interface Matcher<T extends Match = Match> {
  readonly matchType: MatchClass<T>;
  accepts(propertyName: string): boolean;
  matches(node: SyntaxNode, matching: BottomUpTreeMatching): T | null;
}

/** Replacements for matches in a computed text. */
export type Substitutions = ReadonlyMap<Match, string | null>;

/** The rendered controls of a value by their kind, such as "color". @public */
export class CSSControlMap extends Map<string, HTMLElement[]> {}

export class DeclarationTree {
  readonly propertyValue: string;
  /** The whole text that was parsed. Nodes hold offsets into it. */
  readonly rule: string;
  readonly tree: SyntaxNode;
  /** Nodes that don't belong to the declaration. */
  readonly trailingNodes: SyntaxNode[];
  readonly propertyName: string | undefined;

  constructor(
    propertyValue: string,
    rule: string,
    tree: SyntaxNode,
    propertyName?: string,
    trailingNodes: SyntaxNode[] = [],
  ) {
    this.propertyValue = propertyValue;
    this.rule = rule;
    this.tree = tree;
    this.propertyName = propertyName;
    this.trailingNodes = trailingNodes;
  }

  text(node: SyntaxNode | null = this.tree): string {
    return node ? this.textRange(node, node) : '';
  }

  textRange(first: SyntaxNode | undefined, last: SyntaxNode | undefined): string {
    return first && last ? this.rule.slice(first.from, last.to) : '';
  }

  subtree(node: SyntaxNode): DeclarationTree {
    return new DeclarationTree(this.propertyValue, this.rule, node);
  }
}

/** Null if the name isn't a single name, or if name and value don't make a declaration. */
export function tokenizeDeclaration(propertyName: string, propertyValue: string): DeclarationTree | null {
  const rule = `*{${propertyName}: ${propertyValue};}`;
  const declaration = parser.parse(rule).topNode.getChild('RuleSet')?.getChild('Block')?.getChild('Declaration');
  if (!declaration) {
    return null;
  }
  const [name, colon, first] = ASTUtils.children(declaration);
  if (
    colon?.name !== ':' ||
    name.type.isError ||
    first?.type.isError ||
    rule.slice(name.from, name.to) !== propertyName
  ) {
    return null;
  }
  const trailingNodes = ASTUtils.siblings(declaration.nextSibling);
  const [semicolon, brace] = trailingNodes.splice(-2);
  if (semicolon?.name !== ';' && brace?.name !== '}') {
    return null;
  }
  return new DeclarationTree(propertyValue, rule, declaration, propertyName, trailingNodes);
}

type WalkerClass<T, Args extends unknown[]> = new (ast: DeclarationTree, ...args: Args) => T;

export class TreeWalker {
  readonly ast: DeclarationTree;

  constructor(ast: DeclarationTree) {
    this.ast = ast;
  }

  /** Walks the tree's node and all following siblings. For a declaration, walks its value. */
  static walk<T extends TreeWalker, Args extends unknown[]>(
    this: WalkerClass<T, Args>,
    ast: DeclarationTree,
    ...args: Args
  ): T {
    const walker = new this(ast, ...args);
    if (ast.tree.name === 'Declaration') {
      walker.iterateDeclaration(ast.tree);
    } else {
      walker.iterate(ast.tree);
    }
    return walker;
  }

  static walkExcludingSuccessors<T extends TreeWalker, Args extends unknown[]>(
    this: WalkerClass<T, Args>,
    ast: DeclarationTree,
    ...args: Args
  ): T {
    const walker = new this(ast, ...args);
    if (ast.tree.name === 'Declaration') {
      walker.iterateDeclaration(ast.tree);
    } else {
      walker.iterateExcludingSuccessors(ast.tree);
    }
    return walker;
  }

  iterateDeclaration(declaration: SyntaxNode): void {
    const value = this.enter(declaration.cursor()) && ASTUtils.declValue(declaration);
    if (value) {
      this.iterate(value);
    }
    this.leave(declaration.cursor());
  }

  iterate(node: SyntaxNode): void {
    for (const sibling of ASTUtils.siblings(node)) {
      this.iterateExcludingSuccessors(sibling);
    }
  }

  iterateExcludingSuccessors(node: SyntaxNode): void {
    if (this.enter(node.cursor()) && node.firstChild) {
      this.iterate(node.firstChild);
    }
    this.leave(node.cursor());
  }

  /** Returns whether to visit the node's children. */
  protected enter(_cursor: Pick<TreeCursor, 'node'>): boolean {
    return true;
  }

  protected leave(_cursor: Pick<TreeCursor, 'node'>): void {}
}

export class TreeSearch extends TreeWalker {
  readonly #predicate: (node: SyntaxNode) => boolean;
  readonly #found: SyntaxNode[] = [];

  constructor(ast: DeclarationTree, predicate: (node: SyntaxNode) => boolean) {
    super(ast);
    this.#predicate = predicate;
  }

  /** In tree order. */
  static findAll(ast: DeclarationTree, predicate: (node: SyntaxNode) => boolean): SyntaxNode[] {
    return TreeSearch.walk(ast, predicate).#found;
  }

  protected override enter({node}: Pick<TreeCursor, 'node'>): boolean {
    if (this.#predicate(node)) {
      this.#found.push(node);
    }
    return true;
  }
}

/** The base class for matchers. A matcher applies to all properties unless it overrides `accepts`. */
export function matcherBase<T extends Match>(matchType: MatchClass<T>): new () => Matcher<T> {
  return class {
    readonly matchType = matchType;

    accepts(): boolean {
      return true;
    }

    matches(): T | null {
      return null;
    }
  };
}

/** The base class of all matches. */
export abstract class BaseMatch implements Match {
  readonly text: string;
  readonly node: SyntaxNode;

  constructor(text: string, node: SyntaxNode) {
    this.text = text;
    this.node = node;
  }
}

export class TextMatch extends BaseMatch {
  render(): Node[] {
    return [document.createTextNode(this.text)];
  }
}

/** Matches leaves that no other matcher has matched, and a number together with its unit. */
export class TextMatcher extends matcherBase(TextMatch) {
  override matches(node: SyntaxNode, matching: BottomUpTreeMatching): TextMatch | null {
    const text = !node.firstChild || node.name === 'NumberLiteral' ? matching.ast.text(node) : '';
    return text ? new TextMatch(text, node) : null;
  }
}

const spanOf = ({from, to}: SyntaxNode) => `${from}:${to}`;

/**
 * Gives each node the match of the first matcher that accepts it. Children are matched first, so matchers can look at
 * them.
 */
export class BottomUpTreeMatching extends TreeWalker {
  readonly computedText: ComputedTextStore;
  #matchers: Matcher[];
  readonly #matches = new Map<string, Match>();

  constructor(ast: DeclarationTree, matchers: Matcher[]) {
    super(ast);
    const {propertyName} = ast;
    this.#matchers = [...matchers.filter(matcher => !propertyName || matcher.accepts(propertyName)), new TextMatcher()];
    this.computedText = new ComputedTextStore(ast.rule.slice(ast.tree.from));
  }

  protected override leave({node}: Pick<TreeCursor, 'node'>): void {
    for (const matcher of this.#matchers) {
      const match = matcher.matches(node, this);
      if (match) {
        this.computedText.push(match, node.from - this.ast.tree.from);
        this.#matches.set(spanOf(node), match);
        return;
      }
    }
  }

  /** Matches a subtree as plain text. */
  matchText(node: SyntaxNode): void {
    const matchers = this.#matchers;
    this.#matchers = [new TextMatcher()];
    this.iterateExcludingSuccessors(node);
    this.#matchers = matchers;
  }

  getMatch(node: SyntaxNode): Match | undefined {
    return this.#matches.get(spanOf(node));
  }

  hasMatches(...matchTypes: MatchClass[]): boolean {
    return [...this.#matches.values()].some(match => matchTypes.some(type => match instanceof type));
  }

  hasUnresolvedVars(node: SyntaxNode): boolean {
    return this.hasUnresolvedVarsRange(node, node);
  }

  hasUnresolvedVarsRange(first: SyntaxNode | undefined, last: SyntaxNode | undefined): boolean {
    const {from} = this.ast.tree;
    return Boolean(first && last && this.computedText.hasUnresolvedVars(first.from - from, last.to - from));
  }

  getComputedText(node: SyntaxNode, substitutions?: Substitutions): string {
    return this.getComputedTextRange(node, node, substitutions);
  }

  getComputedTextRange(
    first: SyntaxNode | undefined,
    last: SyntaxNode | undefined,
    substitutions?: Substitutions,
  ): string {
    const {from} = this.ast.tree;
    return first && last ? this.computedText.get(first.from - from, last.to - from, substitutions) : '';
  }

  getComputedPropertyValueText(substitutions?: Substitutions): string {
    const {tree} = this.ast;
    const [first = tree, last = tree] = ASTUtils.range(ASTUtils.siblings(ASTUtils.declValue(tree)));
    return this.getComputedTextRange(first, last, substitutions);
  }
}

/** Null if name and value don't make a declaration. */
export function matchDeclaration(name: string, value: string, matchers: Matcher[]): BottomUpTreeMatching | null {
  const ast = tokenizeDeclaration(name, value);
  if (!ast) {
    return null;
  }
  const matching = BottomUpTreeMatching.walk(ast, matchers);
  for (const node of ast.trailingNodes) {
    matching.matchText(node);
  }
  return matching;
}

/** The comma-separated parts of a value. Each is a list of its nodes' texts, with strings unquoted. */
function listItems(name: string, value: string): string[][] {
  const ast = tokenizeDeclaration(name, value);
  if (!ast) {
    return [];
  }
  const textOf = (node: SyntaxNode) => (node.name === 'StringLiteral' ? ast.text(node).slice(1, -1) : ast.text(node));
  return ASTUtils.split(ASTUtils.valueNodes(ast.tree)).map(nodes => nodes.map(textOf));
}

export function parseFontFamily(value: string): string[] {
  return listItems('font-family', value)
    .map(texts => texts.join(' '))
    .filter(Boolean);
}

export function parseFontVariationSettings(value: string): Array<{tag: string; value: number}> {
  return listItems('font-variation-settings', value)
    .map(([tag, number]) => ({tag, value: Number(number)}))
    .filter(setting => !Number.isNaN(setting.value));
}

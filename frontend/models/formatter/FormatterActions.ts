/** The types that the formatter supports. Texts of other types are returned unchanged. */
export const FORMATTABLE_MEDIA_TYPES: readonly string[] = [
  'application/javascript',
  'application/json',
  'application/manifest+json',
  'text/css',
  'text/html',
  'text/javascript',
];

/**
 * Pairs of corresponding offsets in both texts, in ascending order and starting with 0. Between two pairs, both texts
 * advance together.
 */
export interface FormatMapping {
  readonly original: ArrayLike<number>;
  readonly formatted: ArrayLike<number>;
}

export interface FormatResult {
  content: string;
  mapping: FormatMapping;
}

/** How a name is declared in a scope. Scope trees contain these numbers. */
export const DefinitionKind = Object.freeze({
  /** Used in the scope but declared elsewhere. */
  None: 0,
  Let: 1,
  Var: 2,
  /** `this` and `arguments` in a function. */
  Fixed: 3,
} as const);
export type DefinitionKind = (typeof DefinitionKind)[keyof typeof DefinitionKind];

export interface ScopeTreeNode {
  start: number;
  end: number;
  /** The names in the scope, each with the offsets where it is declared and used. Includes uses in nested scopes. */
  variables: Array<{name: string; kind: DefinitionKind; offsets: number[]}>;
  children: ScopeTreeNode[];
  /** Only for functions: where the code names them. A constructor has the name of its class. */
  nameOffset?: number | undefined;
  /** For arrow functions without braces. The runtime sees their return right behind them. */
  returnsAtEnd?: boolean | undefined;
}

/** Lines and columns start at 0. */
export interface RuleRange {
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;
}

export interface CSSProperty {
  name: string;
  value: string;
  range: RuleRange;
  nameRange: RuleRange;
  valueRange: RuleRange;
  /** Whether the declaration is commented out. */
  disabled?: boolean;
}

/** The declarations that stand directly in a rule. */
export interface CSSStyleRule {
  /** Empty for declarations that stand directly in an at-rule, which is then the last one of `ancestors`. */
  selectorText: string;
  lineNumber: number;
  columnNumber: number;
  styleRange: RuleRange;
  properties: CSSProperty[];
  /** The selectors and conditions of the rules around it, outermost first. */
  ancestors: string[];
}

export interface CSSAtRule {
  atRule: string;
  hasBlock: boolean;
  lineNumber: number;
  columnNumber: number;
  ancestors: string[];
}

export type CSSRule = CSSStyleRule | CSSAtRule;

/** Replacements for names, in the order in which they are applied. Null means that the variable can't be accessed. */
export type NameMapping = ReadonlyMap<string, string | null>;

/** The requests that a formatter worker accepts, and their replies. Each request is sent as {method, params}. */
export interface FormatterActions {
  format: {params: {mimeType: string; content: string; indentString?: string}; reply: FormatResult};
  /** The reply consists of several messages. */
  parseCSS: {params: {content: string}; reply: {chunk: CSSRule[]; isLastChunk: boolean}};
  javaScriptSubstitute: {params: {content: string; mapping: NameMapping}; reply: string};
  javaScriptScopeTree: {
    params: {content: string; sourceType: 'script' | 'module'};
    reply: ScopeTreeNode | undefined;
  };
  evaluatableJavaScriptSubstring: {params: {content: string}; reply: string};
}

export type FormatterAction = keyof FormatterActions;
export type FormatterRequest = {
  [Method in FormatterAction]: {method: Method; params: FormatterActions[Method]['params']};
}[FormatterAction];

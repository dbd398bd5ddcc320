/** What the formatter can lay out; every other text comes back as it is. */
export const FORMATTABLE_MEDIA_TYPES: readonly string[] = [
  'application/javascript',
  'application/json',
  'application/manifest+json',
  'text/css',
  'text/html',
  'text/javascript',
];

/**
 * Offsets that correspond to each other, ascending and beginning with 0. Between two of them both texts advance
 * together.
 */
export interface FormatMapping {
  readonly original: ArrayLike<number>;
  readonly formatted: ArrayLike<number>;
}

export interface FormatResult {
  content: string;
  mapping: FormatMapping;
}

/** How a name is bound in a scope; the numbers travel in scope trees. */
export const DefinitionKind = Object.freeze({
  /** Only used there. */
  None: 0,
  Let: 1,
  Var: 2,
  /** `this` and `arguments` of a function. */
  Fixed: 3,
} as const);
export type DefinitionKind = (typeof DefinitionKind)[keyof typeof DefinitionKind];

export interface ScopeTreeNode {
  start: number;
  end: number;
  /** The names bound there, each with the offsets at which it is bound and used, also by nested scopes. */
  variables: Array<{name: string; kind: DefinitionKind; offsets: number[]}>;
  children: ScopeTreeNode[];
}

/** Lines and columns count from 0. */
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
  /** A declaration that stands in a comment. */
  disabled?: boolean;
}

export interface CSSStyleRule {
  selectorText: string;
  lineNumber: number;
  columnNumber: number;
  styleRange: RuleRange;
  properties: CSSProperty[];
}

export interface CSSAtRule {
  atRule: string;
  lineNumber: number;
  columnNumber: number;
}

export type CSSRule = CSSStyleRule | CSSAtRule;

/** The names to use instead of others, in the order of their substitution; null for a name that cannot be reached. */
export type NameMapping = ReadonlyMap<string, string | null>;

/** What a formatter worker can be asked, and its answer. Each request goes out as {method, params}. */
export interface FormatterActions {
  format: {params: {mimeType: string; content: string; indentString?: string}; reply: FormatResult};
  /** Answered in several messages. */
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

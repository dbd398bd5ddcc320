import {CompletionContext, type CompletionResult} from '@codemirror/autocomplete';
import {javascriptLanguage} from '@codemirror/lang-javascript';
import {EditorState, type Extension} from '@codemirror/state';
import {parse} from 'acorn';
import type {Suggestion} from '#ui/legacy/editing/SuggestBox.ts';
import type {CompletionSet} from './CompletionSet.ts';
import {findQuery, type Query} from './completionQuery.ts';
import {parsedTree} from './parsedTree.ts';
import {
  completeFromScopes,
  completeGlobals,
  completeMapKeys,
  completeProperties,
  IDENTIFIER,
  isPausedInPluginScript,
} from './runtimeCompletions.ts';

/** Patterns for unfinished strings, by their quote. */
const partialStrings: Readonly<Record<string, RegExp>> = {
  "'": /^'(?:[^\\'\n]|\\.)*\\?'?$/,
  '"': /^"(?:[^\\"\n]|\\.)*\\?"?$/,
};

/** Completes JavaScript from the runtime in which it would be evaluated. */
export function completion(): Extension {
  return javascriptLanguage.data.of({autocomplete: javascriptCompletionSource});
}

export async function javascriptCompletionSource(context: CompletionContext): Promise<CompletionResult | null> {
  const {state, pos, explicit} = context;
  const query = findQuery(parsedTree(state, pos), pos, state.doc);
  if (!query || (query.kind === 'expression' && query.from === undefined && !explicit) || isPausedInPluginScript()) {
    return null;
  }
  const from = query.from ?? pos;
  const quote = query.kind === 'property-expression' ? quoteOf(query.from, state) : '';
  const completions = await complete(query, state, pos, quote);
  return completions && {from, options: completions.completions, validFor: partialStrings[quote] ?? IDENTIFIER};
}

/** A string that hasn't been started yet gets single quotes. */
function quoteOf(from: number | undefined, state: EditorState): string {
  return from === undefined ? "'" : state.sliceDoc(from, from + 1);
}

async function complete(
  query: Query,
  state: EditorState,
  position: number,
  quote: string,
): Promise<CompletionSet | null> {
  const after = state.sliceDoc(position, position + 1);
  if (query.kind === 'map-key') {
    return completeMapKeys(state.sliceDoc(query.object.from, query.object.to), after === ')');
  }
  if (query.kind === 'expression') {
    const [scopes, globals] = await Promise.all([completeFromScopes(), completeGlobals()]);
    if (!scopes.completions.length) {
      return globals;
    }
    for (const completion of globals.completions) {
      scopes.add(completion);
    }
    return scopes;
  }
  const object = query.member.getChild('Expression');
  if (!object) {
    return null;
  }
  const quotedName = quote
    ? {quote, hasClosingQuote: query.from !== undefined && after === quote, hasClosingBracket: after === ']'}
    : undefined;
  return completeProperties(state.sliceDoc(object.from, object.to), quotedName);
}

/** The same completions for prompts that aren't editors. */
export async function completeInContext(textBefore: string, word: string, force = false): Promise<Suggestion[]> {
  const doc = textBefore + word;
  const state = EditorState.create({doc, selection: {anchor: doc.length}, extensions: javascriptLanguage});
  const result = await javascriptCompletionSource(new CompletionContext(state, doc.length, force));
  return (result?.options ?? [])
    .filter(({label}) => label.startsWith(word))
    .map(({label, boost = 0}) => ({text: label, priority: boost}));
}

/**
 * Whether the text can be sent as it is. A text with an error that no further line could fix counts as complete, so
 * that the error is shown. The result is there before the next key event.
 */
export async function isExpressionComplete(text: string): Promise<boolean> {
  try {
    // The line end keeps the parser from waiting for more characters of the last token.
    parse(`${text}\n`, {ecmaVersion: 'latest', allowAwaitOutsideFunction: true});
    return true;
  } catch (error) {
    const {pos, message} = error as SyntaxError & {pos: number};
    const isOpenString = message.startsWith('Unterminated string') && text.endsWith('\\');
    return !(pos >= text.length || isOpenString || /^Unterminated (?:template|comment)/.test(message));
  }
}

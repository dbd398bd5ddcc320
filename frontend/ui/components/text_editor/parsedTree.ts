import {ensureSyntaxTree, syntaxTree} from '@codemirror/language';
import type {EditorState} from '@codemirror/state';
import type {Tree} from '@lezer/common';

/** How long a key may wait for the parser, in milliseconds. */
const PATIENCE = 100;

/** The syntax up to a position, parsed now if need be: the editor's own parsing lags behind on a busy machine. */
export function parsedTree(state: EditorState, position: number): Tree {
  return ensureSyntaxTree(state, position, PATIENCE) ?? syntaxTree(state);
}

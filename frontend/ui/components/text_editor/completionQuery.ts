import type {Text} from '@codemirror/state';
import type {SyntaxNode, Tree} from '@lezer/common';

/** What is being typed at a place in JavaScript code. Without `from` nothing of it has been typed yet. */
export type Query =
  | {kind: 'expression'; from?: number}
  /** After the dot, or inside the brackets, of a member expression. */
  | {kind: 'property-name' | 'property-expression'; from?: number; member: SyntaxNode}
  /** In the call of `get` of an object. */
  | {kind: 'map-key'; from?: undefined; object: SyntaxNode};

/** Nodes in which a new name is declared, or which contain no names. */
const nodesWithoutCompletions = new Set([
  'BlockComment',
  'Escape',
  'InvalidEscape',
  'Label',
  'LineComment',
  'Number',
  'PrivatePropertyDefinition',
  'PropertyDefinition',
  'RegExp',
  'TemplateString',
  'TypeDefinition',
  'TypeName',
  'VariableDefinition',
]);

const MAX_WORD_LENGTH = 20;

export function findQuery(tree: Tree, position: number, doc: Text): Query | null {
  let node = tree.resolveInner(position, -1);
  const {parent} = node;
  const isInMember = parent?.name === 'MemberExpression';
  if (nodesWithoutCompletions.has(node.name)) {
    return null;
  }
  if (node.name === 'PropertyName' || node.name === 'PrivatePropertyName') {
    return isInMember ? {kind: 'property-name', from: node.from, member: parent} : null;
  }
  if (node.name === 'VariableName' || isWord(node, doc)) {
    return {kind: 'expression', from: node.from};
  }
  if (node.name === 'String') {
    const isKey = isInMember && node.prevSibling?.name === '[';
    return isKey ? {kind: 'property-expression', from: node.from, member: parent} : null;
  }
  node = node.enterUnfinishedNodesBefore(position);
  if (node.to === position && node.parent?.name === 'MemberExpression') {
    node = node.parent;
  }
  if (node.name === 'MemberExpression') {
    const before = node.childBefore(Math.min(position, node.to))?.name;
    if (before === '[') {
      return {kind: 'property-expression', member: node};
    }
    if (before === '.' || before === '?.') {
      return {kind: 'property-name', member: node};
    }
  }
  const object = node.name === '(' ? receiverOfGet(node.parent, doc) : null;
  return object ? {kind: 'map-key', object} : {kind: 'expression'};
}

/** Whether a keyword is being typed. */
function isWord({firstChild, from, to}: SyntaxNode, doc: Text): boolean {
  return !firstChild && to - from < MAX_WORD_LENGTH && /^[a-z]+$/.test(doc.sliceString(from, to));
}

function receiverOfGet(list: SyntaxNode | null, doc: Text): SyntaxNode | null {
  const callee = list?.name === 'ArgList' && list.parent?.name === 'CallExpression' ? list.parent.firstChild : null;
  const name = callee?.name === 'MemberExpression' ? callee.lastChild : null;
  return name && doc.sliceString(name.from, name.to) === 'get' ? callee!.firstChild : null;
}

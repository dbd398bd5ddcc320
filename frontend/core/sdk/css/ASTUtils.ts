// Helpers for navigating the syntax tree of a declaration.
import type {SyntaxNode} from '@lezer/common';

/** The node and all siblings that follow it. */
export function siblings(node: SyntaxNode | null | undefined): SyntaxNode[] {
  const nodes: SyntaxNode[] = [];
  for (let next = node; next; next = next.nextSibling) {
    nodes.push(next);
  }
  return nodes;
}

/** Punctuation included. */
export function children(node: SyntaxNode | null | undefined): SyntaxNode[] {
  return siblings(node?.firstChild);
}

/** The first node of a declaration's value. */
export function declValue(node: SyntaxNode | null | undefined): SyntaxNode | null {
  return node?.name === 'Declaration' ? (node.getChild(':')?.nextSibling ?? null) : null;
}

/** The nodes of a declaration's value, without comments and `!important`. */
export function valueNodes(declaration: SyntaxNode): SyntaxNode[] {
  return stripComments(siblings(declValue(declaration))).filter(node => node.name !== 'Important');
}

/** Splits the nodes at commas. */
export function split(nodes: SyntaxNode[]): SyntaxNode[][] {
  const groups: SyntaxNode[][] = [[]];
  for (const node of nodes) {
    if (node.name === ',') {
      groups.push([]);
    } else {
      groups[groups.length - 1].push(node);
    }
  }
  return groups;
}

/** The nodes of each argument. A call without arguments gives one empty group; other nodes give no groups. */
export function callArgs(call: SyntaxNode | null | undefined): SyntaxNode[][] {
  const nodes = children(call?.getChild('ArgList'));
  return nodes.shift()?.name === '(' && nodes.pop()?.name === ')' ? split(nodes) : [];
}

export function stripComments(nodes: SyntaxNode[]): SyntaxNode[] {
  return nodes.filter(node => node.name !== 'Comment');
}

/** @public */
export function equals(a: SyntaxNode, b: SyntaxNode): boolean {
  return a.name === b.name && a.from === b.from && a.to === b.to;
}

/** The first and the last. */
export function range(nodes: SyntaxNode[]): [SyntaxNode | undefined, SyntaxNode | undefined] {
  return [nodes[0], nodes.at(-1)];
}

/** A bracketed list of grid line names, as in `[main-start]`. */
export function isLineNames(node: SyntaxNode): boolean {
  return node.name === 'BracketedValue';
}

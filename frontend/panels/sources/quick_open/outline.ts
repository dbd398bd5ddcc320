/*
 * Finds the named functions, classes and selectors in an editor's syntax tree. A table maps names
 * of grammar nodes to rules, and a walk over the tree asks the matching rule for the symbols at
 * each node. Node names of all languages share this table, so a new rule applies wherever a
 * grammar uses that name. If the editor's own parser can't finish in time, the generator parses on
 * by itself in short slices, reusing what is done, and yields a complete new list after each part.
 */
import {DocInput, ensureSyntaxTree, language, syntaxTree} from '@codemirror/language';
import type {EditorState, Text} from '@codemirror/state';
import {type SyntaxNode, type Tree, TreeFragment} from '@lezer/common';

/** How long the parser may block the page at once, in milliseconds. */
const PATIENCE = 100;

/**
 * In characters. Parsing beyond the editor's own tree goes at least this far before the next
 * outline.
 */
const FIRST_PART = 500_000;

export interface OutlineItem {
  title: string;
  /** The parameters, in parentheses. */
  subtitle?: string;
  lineNumber: number;
  columnNumber: number;
}

/** `node` has the position of the symbol. */
type Found = {node: SyntaxNode; title: string; subtitle?: string};
type Rule = (node: SyntaxNode, doc: Text) => Found[];

/**
 * These are names of grammar nodes and at the same time the words to show, so they can be printed
 * as they are.
 */
const MODIFIERS = new Set(['abstract', 'async', 'get', 'set', 'static']);
const NAMES = new Set(['PropertyDefinition', 'PrivatePropertyDefinition', 'VariableDefinition']);
const PARAMETER_SIGNS: Readonly<Record<string, string>> = {
  ArrayPattern: '[‥]',
  ObjectPattern: '{‥}',
  Spread: '...',
  ',': ', ',
};

const textOf = ({from, to}: SyntaxNode, doc: Text): string => doc.sliceString(from, to);

/**
 * Includes punctuation and keywords, which the rules for parameters, modifiers and selectors
 * depend on. A missing node gives an empty list.
 */
function childrenOf(node: SyntaxNode | null): SyntaxNode[] {
  const children = [];
  for (let child = node?.firstChild; child; child = child.nextSibling) {
    children.push(child);
  }
  return children;
}

/** A function, a method or an arrow function under a name. */
function callable(node: SyntaxNode, name: SyntaxNode, doc: Text): Found {
  // For "async function* gen" this gives "async " and "*", and an empty string for other children,
  // so the title becomes "async *gen".
  const modifiers = childrenOf(node).map(({name}) => (MODIFIERS.has(name) ? `${name} ` : name === 'Star' ? '*' : ''));
  // Types, default values and the parentheses have no sign and vanish: "(a, {c} = {}, ...d)"
  // becomes "a, {‥}, ...d".
  const parameters = childrenOf(node.getChild('ParamList')).map(child =>
    child.name === 'VariableDefinition' ? textOf(child, doc) : (PARAMETER_SIGNS[child.name] ?? ''),
  );
  return {node: name, title: modifiers.join('') + textOf(name, doc), subtitle: `(${parameters.join('')})`};
}

/** A name that is given a value is a symbol when the value is a function or a class. */
function named(name: SyntaxNode | null | undefined, value: SyntaxNode | null | undefined, doc: Text): Found[] {
  if (name && value?.name === 'ClassExpression') {
    return [{node: name, title: `class ${textOf(name, doc)}`}];
  }
  return name && (value?.name === 'ArrowFunction' || value?.name === 'FunctionExpression')
    ? [callable(value, name, doc)]
    : [];
}

const declaration: Rule = (node, doc) => {
  // A default export may have no name and is then left out.
  const name = childrenOf(node).find(({name}) => NAMES.has(name));
  return name ? [callable(node, name, doc)] : [];
};

const typeDeclaration =
  (keyword: string, nameKind: string): Rule =>
  (node, doc) =>
    node.getChildren(nameKind).map(name => ({node: name, title: `${keyword} ${textOf(name, doc)}`}));

/** In WebAssembly text everything is an s-expression that begins with a keyword. */
function keywordAndName(node: SyntaxNode, doc: Text): [keyword?: string, name?: SyntaxNode] {
  const keyword = node.firstChild?.nextSibling;
  const name = keyword?.nextSibling;
  // The optional name counts only if it is an identifier; in "(param i32)" a type stands in its
  // place.
  return keyword?.name === 'Keyword' ? [textOf(keyword, doc), name?.name === 'Identifier' ? name : undefined] : [];
}

const RULES: Readonly<Record<string, Rule>> = {
  // Style sheets
  RuleSet: (node, doc) =>
    childrenOf(node)
      .filter(({prevSibling}) => !prevSibling || prevSibling.name === ',')
      .map(selector => ({node: selector, title: textOf(selector, doc)})),

  // Scripts
  FunctionDeclaration: declaration,
  MethodDeclaration: declaration,
  ClassDeclaration: typeDeclaration('class', 'VariableDefinition'),
  Property(node, doc) {
    const name = node.getChild('PropertyDefinition');
    // A parameter list directly in the property marks a method, as in "{g(y) {}}". Otherwise the
    // value after the name decides.
    return name && node.getChild('ParamList') ? [callable(node, name, doc)] : named(name, node.lastChild, doc);
  },
  VariableDefinition(node, doc) {
    // Steps over a type, so that "f: F = () => {}" is found as well.
    const next = node.nextSibling?.name === 'TypeAnnotation' ? node.nextSibling.nextSibling : node.nextSibling;
    // The parent check keeps out parameters and function names, which are nodes of the same kind.
    return node.parent?.name === 'VariableDeclaration' && next?.name === 'Equals'
      ? named(node, next.nextSibling, doc)
      : [];
  },
  AssignmentExpression(node, doc) {
    // For "a.b = ..." the last child is the property "b". For "a[b] = ..." it is a bracket, which
    // the next line turns away.
    const name = node.firstChild?.name === 'MemberExpression' ? node.firstChild.lastChild : null;
    return name?.name === 'PropertyName' ? named(name, node.getChild('Equals')?.nextSibling, doc) : [];
  },

  // WebAssembly
  App(node, doc) {
    const [keyword, name] = keywordAndName(node, doc);
    if (name && keyword === 'module') {
      return [{node: name, title: textOf(name, doc)}];
    }
    // A function counts only directly within a module, so one nested in an import is left out.
    if (!name || keyword !== 'func' || !node.parent || keywordAndName(node.parent, doc)[0] !== 'module') {
      return [];
    }
    // Parameters without a name are shown by their position: "(param $a i32) (param i32)" gives
    // "$a, $1".
    const parameters = node
      .getChildren('App')
      .map(child => keywordAndName(child, doc))
      .filter(([keyword]) => keyword === 'param')
      .map(([, name], index) => (name ? textOf(name, doc) : `$${index}`));
    return [{node: name, title: textOf(name, doc), subtitle: `(${parameters.join(', ')})`}];
  },

  // C and C++
  FunctionDeclarator: (node, doc) =>
    childrenOf(node)
      .filter(({name}) => name === 'Identifier' || name === 'FieldIdentifier')
      .map(name => ({node: name, title: textOf(name, doc)})),
  ClassSpecifier: typeDeclaration('class', 'TypeIdentifier'),
  StructSpecifier: typeDeclaration('struct', 'TypeIdentifier'),
};

/**
 * The functions, classes and selectors of an editor's text, nested ones too, in the order of the text. A long text takes
 * seconds to parse. Meanwhile this yields what is known of its beginning, each time at least twice as much of it.
 */
export async function* outline(state: EditorState): AsyncGenerator<OutlineItem[]> {
  const {doc} = state;
  let tree = ensureSyntaxTree(state, doc.length, PATIENCE);
  const parser = state.facet(language)?.parser;
  // Either everything was parsed in time or there is no language. In the second case the tree is
  // empty and so is the list.
  if (tree || !parser) {
    yield itemsOf(tree ?? syntaxTree(state), doc);
    return;
  }
  tree = syntaxTree(state);
  let fragments: readonly TreeFragment[] = [];
  while (tree.length < doc.length) {
    yield itemsOf(tree, doc);
    // The last argument marks the tree as partial, so the parser doesn't take its cut-off end for
    // the real end of the text.
    fragments = TreeFragment.addTree(tree, fragments, true);
    const parse = parser.startParse(new DocInput(doc), fragments);
    // If the editor's tree covers 30,000 characters, the first stop is at 500,000 and the next at
    // about a million. Doubling keeps the repeated walks over the tree few.
    const end = Math.max(FIRST_PART, 2 * tree.length);
    // Without a stop the last round runs to the end of the text, which ends the outer loop.
    if (end < doc.length) {
      parse.stopAt(end);
    }
    let sliceEnd = performance.now() + PATIENCE;
    for (tree = parse.advance(); !tree; tree = parse.advance()) {
      if (performance.now() > sliceEnd) {
        // Gives the page a turn for input and drawing before the next slice.
        await new Promise(resolve => setTimeout(resolve));
        sliceEnd = performance.now() + PATIENCE;
      }
    }
  }
  yield itemsOf(tree, doc);
}

function itemsOf(tree: Tree, doc: Text): OutlineItem[] {
  const items: OutlineItem[] = [];
  tree.iterate({
    enter(reference) {
      // The own-property check matters because a node name such as "constructor" would otherwise
      // find a member of Object.prototype. The callback returns nothing, so the walk goes on into
      // the children and finds nested symbols.
      for (const {node, ...names} of Object.hasOwn(RULES, reference.name)
        ? RULES[reference.name](reference.node, doc)
        : []) {
        // CodeMirror counts lines from 1, the outline from 0.
        const line = doc.lineAt(node.from);
        items.push({...names, lineNumber: line.number - 1, columnNumber: node.from - line.from});
      }
    },
  });
  return items;
}

/*
 * Reads parameter names from source text by parsing it with the JavaScript grammar, without
 * running it. The text is tried as a class member first and then as an expression, which covers
 * methods, functions, arrow functions and classes. Either way a cursor is brought to the
 * function's node, and its parameter list is walked to build the signature. A list that isn't
 * there gives an empty signature, while text that is no function throws.
 */
import {javascriptLanguage} from '@codemirror/lang-javascript';
import type {TreeCursor} from '@lezer/common';
import type {Signature} from '#models/javascript_metadata/NativeFunctions.ts';

/**
 * A strict parser throws on a syntax error instead of returning a tree with error nodes. The
 * fallback from method to expression depends on that.
 */
const parserFor = (top: string) => javascriptLanguage.parser.configure({strict: true, top});
const methodParser = parserFor('SingleClassItem');
const expressionParser = parserFor('SingleExpression');

/** Reads the parameters from a function's source: of a function, a method, or a class with its constructor. */
export function parseParameters(source: string): Signature {
  let failure: unknown;
  try {
    return parametersOfMethod(source);
  } catch (error) {
    failure = error;
  }
  try {
    return parametersOfExpression(source);
  } catch {
    // The cause is the error of the first attempt, as a method; that of the second is dropped.
    throw new Error(`Failed to parse for arguments list: ${source}`, {cause: failure});
  }
}

function parametersOfMethod(source: string): Signature {
  const cursor = methodParser.parse(source).cursor();
  if (!cursor.firstChild() || cursor.name !== 'MethodDeclaration') {
    throw new Error('SingleClassItem rule is expected to have exactly one MethodDeclaration child');
  }
  return collectParameters(cursor, source);
}

function parametersOfExpression(source: string): Signature {
  const cursor = expressionParser.parse(source).cursor();
  enter(cursor);
  switch (cursor.name) {
    case 'ArrowFunction':
    case 'FunctionExpression':
      return collectParameters(cursor, source);
    case 'ClassExpression':
      return parametersOfConstructor(cursor, source);
    default:
      throw new Error('Unexpected expression');
  }
}

function parametersOfConstructor(cursor: TreeCursor, source: string): Signature {
  enter(cursor);
  while (cursor.name !== 'ClassBody') {
    if (!cursor.nextSibling()) {
      return [];
    }
  }
  // Other methods are passed over, so a class without a constructor of its own gives an empty
  // list, even if it extends another.
  for (const method of cursor.node.getChildren('MethodDeclaration')) {
    const name = method.firstChild;
    if (name?.name === 'PropertyDefinition' && source.slice(name.from, name.to) === 'constructor') {
      return collectParameters(method.cursor(), source);
    }
  }
  return [];
}

function enter(cursor: TreeCursor): void {
  const {name} = cursor;
  if (!cursor.firstChild()) {
    throw new Error(`${name} rule is expected to have children`);
  }
}

/** The cursor stands on the function. */
function collectParameters(cursor: TreeCursor, source: string): Signature {
  enter(cursor);
  while (cursor.name !== 'ParamList') {
    if (!cursor.nextSibling()) {
      return [];
    }
  }
  const signature: Signature = [];
  let prefix = '';
  for (let hasNode = cursor.firstChild(); hasNode; hasNode = cursor.nextSibling()) {
    const name = nameOfParameter(cursor, source);
    if (name) {
      signature.push(prefix + name);
    }
    // The dots are a node of their own before the parameter: `...[first]` sets the prefix, then
    // the array pattern becomes `...arr`. Any other node resets it.
    prefix = isSpread(cursor) ? '...' : '';
  }
  return signature;
}

const isSpread = ({name}: TreeCursor): boolean => name === 'Spread';

function nameOfParameter({name, from, to}: TreeCursor, source: string): string | null {
  switch (name) {
    case 'ArrayPattern':
      return 'arr';
    case 'ObjectPattern':
      return 'obj';
    case 'VariableDefinition':
      return source.slice(from, to);
    default:
      // Punctuation and default values end up here, so `b = {c: 1}` yields just `b`.
      return null;
  }
}

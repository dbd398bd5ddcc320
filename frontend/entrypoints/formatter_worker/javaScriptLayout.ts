/*
 * Decides where a script gets spaces, line breaks and nesting levels, and expresses this as short
 * strings of layout signs. One function judges a single token by the node it belongs to, the other
 * the point where a node ends; both look at the nearest ancestors where the node alone doesn't
 * settle it. They depend on each other: a level that a token opens with ">" has to be closed by
 * exactly one "<", either at a later token or at the end of the node. A change to one of them
 * therefore often needs a matching change to the other.
 */
import {type AnyNode, type TokenType, tokTypes as tt} from 'acorn';

/**
 * How a token is written: "s" a soft space, "S" a hard one, "n" a line break, ">" one nesting level deeper and "<" one
 * less, "t" the token itself.
 */
export type Layout = string;

const isBlock = (node: AnyNode | null | undefined) => node?.type === 'BlockStatement';

/** Keywords that stand for a value, such as `this`, are written like names and don't count. */
const isKeyword = ({keyword}: TokenType) =>
  keyword !== undefined && keyword !== 'this' && keyword !== 'true' && keyword !== 'false' && keyword !== 'null';

/**
 * The parent alone doesn't tell, because the body of the loop has the same parent as the parts of
 * its header.
 */
function isInForHeader(node: AnyNode, parent: AnyNode | undefined): boolean {
  switch (parent?.type) {
    case 'ForStatement':
      return node === parent.init || node === parent.test || node === parent.update;
    case 'ForInStatement':
    case 'ForOfStatement':
      return node === parent.left || node === parent.right;
    default:
      return false;
  }
}

/** For a token that belongs to the node itself and to none of its children. */
export function layoutOfToken(node: AnyNode, parent: AnyNode | undefined, type: TokenType, text: string): Layout {
  // A case that breaks instead of returning leaves the token to the last line of the function,
  // which puts a space after a keyword and nothing around other tokens.
  switch (node.type) {
    case 'Identifier':
    case 'PrivateIdentifier':
    case 'YieldExpression':
    case 'Super':
    case 'ImportExpression':
    case 'DebuggerStatement':
      return 't';
    // `1 .a` keeps its space, whereas `1..b` and `1.5.c` need none, because the number already has
    // a decimal point and so fails the pattern.
    case 'MemberExpression':
      // Written next to a whole number, the dot would become its decimal point.
      return type === tt.dot && node.object.type === 'Literal' && /^[\d_]+$/.test(node.object.raw ?? '') ? 'st' : 't';
    case 'UnaryExpression':
      // Covers `- -b` and `- --d`, where the inner operator starts with the outer one. `-a++`
      // isn't affected, since its `++` is no prefix.
      if (type === tt.plusMin && 'prefix' in node.argument && node.argument.prefix) {
        // Two signs must not become one operator.
        return node.argument.operator.startsWith(node.operator) ? 'ts' : 't';
      }
      break;
    case 'CallExpression':
    case 'ArrayExpression':
      if (type === tt.comma) {
        return 'ts';
      }
      break;
    case 'Property':
      return type === tt.colon ? 'ts' : 't';
    case 'ObjectExpression':
      // Without this, `{}` would be spread over two lines.
      if (!node.properties.length) {
        return 't';
      }
      switch (type) {
        case tt.braceL:
          return 'tn>';
        case tt.braceR:
          return 'n<t';
        case tt.comma:
          return 'tn';
      }
      break;
    case 'LogicalExpression':
    case 'AssignmentExpression':
    case 'BinaryExpression':
      // `in` and `instanceof` are operators as well as keywords, so they get their layout from the
      // last line.
      if (!type.keyword) {
        return 'sts';
      }
      break;
    case 'ConditionalExpression':
      if (type === tt.question || type === tt.colon) {
        return 'sts';
      }
      break;
    case 'SequenceExpression':
      if (type === tt.comma) {
        // The expressions of `case a,b:` stay on one line.
        return parent?.type === 'SwitchCase' ? 'ts' : 'tn';
      }
      break;
    case 'VariableDeclaration':
      if (type === tt.comma) {
        // If all variables have a value, each goes on a line of its own. For `var a=1,b=2` the
        // comma gets two hard spaces before it and a soft one after it, which puts `b` in column
        // 4, right below `a`. `var a,b` and the header of a loop stay on one line.
        return !isInForHeader(node, parent) && node.declarations.every(({init}) => init) ? 'nSSts' : 'ts';
      }
      break;
    case 'VariableDeclarator':
      if (type === tt.eq) {
        return 'sts';
      }
      break;
    case 'ObjectPattern':
      if (type === tt.braceL && parent?.type === 'VariableDeclarator') {
        return 'st';
      }
      if (type === tt.comma) {
        return 'ts';
      }
      break;
    case 'ArrowFunctionExpression':
      if (type === tt.arrow) {
        return 'sts';
      }
      if (type === tt.parenL) {
        return 'st';
      }
      if (type === tt.comma || type === tt.parenR) {
        return 'ts';
      }
      break;
    case 'FunctionExpression':
      if (type === tt._function) {
        // Gives `function f(` but `function(`.
        return node.id ? 'ts' : 't';
      }
      if (type === tt.comma || type === tt.parenR) {
        return 'ts';
      }
      break;
    case 'FunctionDeclaration':
      if (type === tt.comma || type === tt.parenR) {
        return 'ts';
      }
      break;
    case 'ClassBody':
      return type === tt.braceL ? 'stn>' : type === tt.braceR ? '<ntn' : 't';
    case 'PropertyDefinition':
      if (type === tt.eq) {
        return 'sts';
      }
      if (type === tt.semi) {
        return 'tn';
      }
      break;
    case 'StaticBlock':
    case 'BlockStatement':
      if (type === tt.braceL) {
        // `static` is no keyword to the tokenizer and gets no space after it, so the brace has to
        // bring one. An empty block stays `{}`.
        return (node.type === 'StaticBlock' ? 's' : '') + (node.body.length ? 'tn>' : 't');
      }
      if (type === tt.braceR) {
        return node.body.length ? 'n<t' : 't';
      }
      break;
    case 'ReturnStatement':
    case 'AwaitExpression':
      // A bare `return` has no argument and so gets no trailing space.
      return type !== tt.semi && node.argument ? 'ts' : 't';
    case 'BreakStatement':
    case 'ContinueStatement':
      return node.label && isKeyword(type) ? 'ts' : 't';
    case 'LabeledStatement':
      if (type === tt.colon) {
        return 'ts';
      }
      break;
    case 'CatchClause':
      if (type === tt.parenR) {
        return 'ts';
      }
      break;
    case 'IfStatement':
      if (type === tt.parenR) {
        // A body without braces goes on the next line, one level deeper. That level is closed by
        // `else` if there is one, and otherwise at the end of the statement.
        return isBlock(node.consequent) ? 'ts' : 'tn>';
      }
      if (type === tt._else) {
        // In `if(a)b;else c`, the parenthesis opens a level, `else` closes it and opens another
        // for `c`, and the end of the statement closes that one. An `else if` opens none, as the
        // inner statement takes care of its own.
        const before = isBlock(node.consequent) ? 'st' : 'n<t';
        return before + (isBlock(node.alternate) || node.alternate?.type === 'IfStatement' ? 's' : 'n>');
      }
      break;
    case 'ForStatement':
    case 'ForInStatement':
    case 'ForOfStatement':
      if (type === tt.semi) {
        return 'ts';
      }
      // `of` is an ordinary name to the tokenizer, so only its text gives it away.
      if (type === tt._in || text === 'of') {
        return 'sts';
      }
      if (type === tt.parenR) {
        // The level opened here is closed in layoutAfter(), which must test the body in the same
        // way.
        return isBlock(node.body) ? 'ts' : 'tn>';
      }
      break;
    case 'WhileStatement':
    case 'WithStatement':
      if (type === tt.parenR) {
        return isBlock(node.body) ? 'ts' : 'tn>';
      }
      break;
    case 'DoWhileStatement':
      if (type === tt._do) {
        return isBlock(node.body) ? 'ts' : 'tn>';
      }
      if (type === tt._while) {
        // The level of a body without braces ends at this keyword, which is why layoutAfter() has
        // nothing to close for this loop.
        return isBlock(node.body) ? 'sts' : 'n<ts';
      }
      if (type === tt.semi) {
        return 'tn';
      }
      break;
    // The brace opens a level that each `case` closes and its colon opens again. So the labels
    // line up with `switch`, the statements are one level deeper, and the last brace closes what
    // is left, even if there are no cases.
    case 'SwitchStatement':
      switch (type) {
        case tt.braceL:
          return 'tn>';
        case tt.braceR:
          return 'n<tn';
        case tt.parenR:
          return 'ts';
      }
      break;
    case 'SwitchCase':
      switch (type) {
        case tt._case:
          return 'n<ts';
        case tt._default:
          return 'n<t';
        case tt.colon:
          return 'tn>';
      }
      break;
    case 'ExportAllDeclaration':
      return type === tt.star ? 'sts' : 't';
    case 'ExportNamedDeclaration':
    case 'ImportDeclaration':
      switch (type) {
        case tt.braceL:
          return 'st';
        case tt.braceR:
          // `from` follows the brace only if there is a source.
          return node.source ? 'ts' : 't';
        case tt.comma:
          return 'ts';
        case tt.star:
          return 'sts';
      }
      return 't';
  }
  return isKeyword(type) ? 'ts' : 't';
}

/** What follows once the node has ended. */
export function layoutAfter(node: AnyNode, parent: AnyNode | undefined, grandparent: AnyNode | undefined): Layout {
  switch (node.type) {
    case 'ForStatement':
    case 'ForInStatement':
    case 'ForOfStatement':
    case 'WhileStatement':
    case 'WithStatement':
      // A body in braces has closed its own level and gets its line break from layoutAfterBlock().
      return isBlock(node.body) ? '' : 'n<';
    case 'VariableDeclaration':
      // In the header of a loop, a semicolon, `in` or `of` comes next on the same line.
      return isInForHeader(node, parent) ? '' : 'n';
    case 'BlockStatement':
      return layoutAfterBlock(node, parent, grandparent);
    case 'IfStatement':
      // Only the last branch matters, because `else` has closed the level of the first.
      return isBlock(node.alternate ?? node.consequent) || node.alternate?.type === 'IfStatement' ? '' : '<';
    case 'BreakStatement':
    case 'ContinueStatement':
    case 'DebuggerStatement':
    case 'EmptyStatement':
    case 'ThrowStatement':
    case 'ReturnStatement':
    case 'ExpressionStatement':
    case 'ImportDeclaration':
    case 'ExportAllDeclaration':
    case 'ExportDefaultDeclaration':
    case 'ExportNamedDeclaration':
    // A field may end without a semicolon; then only the line's end parts it from the next.
    case 'PropertyDefinition':
    case 'StaticBlock':
      return 'n';
    default:
      return '';
  }
}

function layoutAfterBlock(block: AnyNode, parent: AnyNode | undefined, grandparent: AnyNode | undefined): Layout {
  switch (parent?.type) {
    case 'IfStatement':
      // An `else` continues the line of the closing brace.
      return parent.alternate && block === parent.consequent ? '' : 'n';
    case 'FunctionExpression':
      // As a property, an initial value or an argument, a function is followed by a comma, a
      // bracket or a semicolon that belongs on the same line. The body of a class method has
      // another grandparent and ends its line.
      return grandparent?.type === 'Property' ||
        grandparent?.type === 'VariableDeclarator' ||
        grandparent?.type === 'CallExpression'
        ? ''
        : 'n';
    case 'DoWhileStatement':
      return '';
    case 'TryStatement':
      // Keeps `} catch (e) {` or `} finally {` on one line. The block of `finally` ends the
      // statement and gets the line break.
      return block === parent.block ? 's' : 'n';
    case 'CatchClause':
      // The block of `catch` has the clause as its parent, so whether a `finally` follows is found
      // one node further up.
      return grandparent?.type === 'TryStatement' && grandparent.finalizer ? 's' : 'n';
    default:
      return 'n';
  }
}

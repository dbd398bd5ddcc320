/*
 * Calls one function before the children of a node and another after them, for the whole tree
 * below a root. A stack of pending nodes takes the place of the call stack: walk() takes the top
 * one off, and pushChildren() puts its children on top in reverse, so that the first child comes
 * off next. Which properties hold children is read from a table by the type of the node, except
 * for templates, whose children alternate between two lists. Both functions can read the shared
 * list of ancestors to find out where the node stands.
 */
import type {AnyNode} from 'acorn';

/** The children of each kind of node, in the order in which they are visited. */
const WALK_ORDER: Readonly<Record<string, readonly string[]>> = {
  ArrayExpression: ['elements'],
  ArrayPattern: ['elements'],
  ArrowFunctionExpression: ['params', 'body'],
  AssignmentExpression: ['left', 'right'],
  AssignmentPattern: ['left', 'right'],
  AwaitExpression: ['argument'],
  BinaryExpression: ['left', 'right'],
  BlockStatement: ['body'],
  BreakStatement: ['label'],
  CallExpression: ['callee', 'arguments'],
  CatchClause: ['param', 'body'],
  ChainExpression: ['expression'],
  ClassBody: ['body'],
  ClassDeclaration: ['id', 'superClass', 'body'],
  ClassExpression: ['id', 'superClass', 'body'],
  ConditionalExpression: ['test', 'consequent', 'alternate'],
  ContinueStatement: ['label'],
  DebuggerStatement: [],
  DoWhileStatement: ['body', 'test'],
  EmptyStatement: [],
  ExportAllDeclaration: ['source'],
  ExportDefaultDeclaration: ['declaration'],
  ExportNamedDeclaration: ['specifiers', 'source', 'declaration'],
  ExportSpecifier: ['exported', 'local'],
  ExpressionStatement: ['expression'],
  ForInStatement: ['left', 'right', 'body'],
  ForOfStatement: ['left', 'right', 'body'],
  ForStatement: ['init', 'test', 'update', 'body'],
  FunctionDeclaration: ['id', 'params', 'body'],
  FunctionExpression: ['id', 'params', 'body'],
  Identifier: [],
  IfStatement: ['test', 'consequent', 'alternate'],
  ImportDeclaration: ['specifiers', 'source'],
  ImportDefaultSpecifier: ['local'],
  ImportExpression: ['source'],
  ImportNamespaceSpecifier: ['local'],
  ImportSpecifier: ['imported', 'local'],
  LabeledStatement: ['label', 'body'],
  Literal: [],
  LogicalExpression: ['left', 'right'],
  MemberExpression: ['object', 'property'],
  MetaProperty: ['meta', 'property'],
  MethodDefinition: ['key', 'value'],
  NewExpression: ['callee', 'arguments'],
  ObjectExpression: ['properties'],
  ObjectPattern: ['properties'],
  ParenthesizedExpression: ['expression'],
  PrivateIdentifier: [],
  Program: ['body'],
  Property: ['key', 'value'],
  PropertyDefinition: ['key', 'value'],
  RestElement: ['argument'],
  ReturnStatement: ['argument'],
  SequenceExpression: ['expressions'],
  SpreadElement: ['argument'],
  StaticBlock: ['body'],
  Super: [],
  SwitchCase: ['test', 'consequent'],
  SwitchStatement: ['discriminant', 'cases'],
  TaggedTemplateExpression: ['tag', 'quasi'],
  TemplateElement: [],
  ThisExpression: [],
  ThrowStatement: ['argument'],
  TryStatement: ['block', 'handler', 'finalizer'],
  UnaryExpression: ['argument'],
  UpdateExpression: ['argument'],
  VariableDeclaration: ['declarations'],
  VariableDeclarator: ['id', 'init'],
  WhileStatement: ['test', 'body'],
  WithStatement: ['object', 'body'],
  YieldExpression: ['argument'],
};

type Visit = (node: AnyNode) => void;
/**
 * Optional children, such as the alternate of an `if` without `else`, are null or undefined in the
 * tree.
 */
type Child = AnyNode | null | undefined;

/** Goes through a tree without recursion, because chains of thousands of calls or additions are nested that deeply. */
export class SyntaxTreeWalker {
  readonly #beforeVisit: Visit;
  readonly #afterVisit: Visit;
  /** The ancestors of the visited node, from the root down. */
  readonly ancestors: AnyNode[] = [];

  constructor(beforeVisit: Visit, afterVisit: Visit) {
    this.#beforeVisit = beforeVisit;
    this.#afterVisit = afterVisit;
  }

  /**
   * For `a+b` as the root, the calls are: before `+`, before `a`, after `a`, before `b`, after
   * `b`, after `+`.
   */
  walk(root: AnyNode): void {
    /** The nodes to visit; the last one is next. A null marks the end of a node's children. */
    const pending: Child[] = [root];
    while (pending.length) {
      const node = pending.pop();
      if (node) {
        // The node is not in the list yet, so the last ancestor is its parent. The same holds in
        // the call after the children.
        this.#beforeVisit(node);
        this.ancestors.push(node);
        // Must go in before the children, so that it lies below them and comes off when all of
        // them are done.
        pending.push(null);
        pushChildren(node, pending);
      } else {
        // Each null was pushed along with one ancestor, so the list can't be empty here.
        this.#afterVisit(this.ancestors.pop()!);
      }
    }
  }
}

/** From the last to the first. */
function pushChildren(node: AnyNode, pending: Child[]): void {
  if (node.type === 'TemplateLiteral') {
    // There is one more quasi than there are expressions. `a${b}c` pushes `c`, `b`, `a` and so is
    // visited from left to right.
    for (let i = node.quasis.length - 1; i >= 0; i--) {
      if (i < node.expressions.length) {
        pending.push(node.expressions[i]);
      }
      pending.push(node.quasis[i]);
    }
    return;
  }
  const order = WALK_ORDER[node.type];
  // An empty list in the table is truthy and marks a known node without children, so it doesn't
  // count as undefined.
  if (!order) {
    // Its children are not visited, so their tokens count as its own.
    console.error(`Walk order not defined for ${node.type}`);
    return;
  }
  for (let i = order.length - 1; i >= 0; i--) {
    const child = (node as unknown as Record<string, Child | readonly Child[]>)[order[i]];
    if (Array.isArray(child)) {
      for (let j = child.length - 1; j >= 0; j--) {
        // The hole in `[,a]` is a null. On the stack it would pass for an end marker and take an
        // ancestor off too early.
        if (child[j]) {
          pending.push(child[j]);
        }
      }
    } else if (child) {
      pending.push(child as AnyNode);
    }
  }
}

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
type Children = Record<string, AnyNode | ReadonlyArray<AnyNode | null> | null | undefined>;

export class SyntaxTreeWalker {
  readonly #beforeVisit: Visit;
  readonly #afterVisit: Visit;
  /** The way from the root down to the parent of the node that is visited. */
  readonly ancestors: AnyNode[] = [];

  constructor(beforeVisit: Visit, afterVisit: Visit) {
    this.#beforeVisit = beforeVisit;
    this.#afterVisit = afterVisit;
  }

  walk(node: AnyNode): void {
    this.#beforeVisit(node);
    this.ancestors.push(node);
    if (node.type === 'TemplateLiteral') {
      for (const [index, expression] of node.expressions.entries()) {
        this.walk(node.quasis[index]);
        this.walk(expression);
      }
      this.walk(node.quasis.at(-1)!);
    } else {
      const order = WALK_ORDER[node.type];
      if (!order) {
        // Its tokens are left to the nodes around it.
        console.error(`Walk order not defined for ${node.type}`);
        this.ancestors.pop();
        return;
      }
      for (const key of order) {
        const child = (node as unknown as Children)[key];
        if (Array.isArray(child)) {
          for (const element of child) {
            if (element) {
              this.walk(element);
            }
          }
        } else if (child) {
          this.walk(child as AnyNode);
        }
      }
    }
    this.ancestors.pop();
    this.#afterVisit(node);
  }
}

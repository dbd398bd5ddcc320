/*
 * Builds a tree of scopes from a syntax tree and assigns each recorded name to the scope that
 * binds it. #visit() handles names that are used, #bind() those that are defined, and both record
 * them in the current scope. When a scope is complete, #inScope() hands the names that it doesn't
 * bind to the parent, so a use may come before its definition. Names that arrive at the root
 * without a definition are the free variables. Beside this, the analysis notes where functions get
 * their names, which has to happen before the function is visited.
 */
import {
  type AnyNode,
  type CatchClause,
  type Class,
  type ClassExpression,
  type Function as FunctionNode,
  type Node,
  type Pattern,
  type Program,
  parse,
} from 'acorn';
import {DefinitionKind, type ScopeTreeNode} from '#models/formatter/FormatterActions.ts';
import {LANGUAGE} from './parseJavaScript.ts';

/** One place where a name stands. */
export interface Use {
  offset: number;
  /**
   * The scope in which the name was found. It stays the same when the use is handed to an outer
   * scope.
   */
  scope: Scope;
  /** Where a name is also the key of a property, as in {a}. */
  isShorthandAssignmentProperty: boolean;
}

export interface Variable {
  definitionKind: DefinitionKind;
  uses: Use[];
}

/** The names that are bound in a part of a script. While it is analysed, also those that are only used there. */
export class Scope {
  /**
   * Entries of kind None are names without a binding so far. Once the analysis is done, only the
   * root still has them.
   */
  readonly variables = new Map<string, Variable>();
  readonly parent: Scope | null;
  readonly start: number;
  readonly end: number;
  readonly children: Scope[] = [];
  nameOffset?: number | undefined;
  /**
   * True for arrow functions whose body is an expression, otherwise undefined.
   */
  returnsAtEnd?: boolean | undefined;

  constructor(start: number, end: number, parent: Scope | null) {
    this.start = start;
    this.end = end;
    this.parent = parent;
    parent?.children.push(this);
  }

  /**
   * Gives plain nested data. Links to parents and the scopes of uses are left out, as they would
   * lead back into the tree.
   */
  export(): ScopeTreeNode {
    return {
      start: this.start,
      end: this.end,
      variables: Array.from(this.variables, ([name, {definitionKind, uses}]) => ({
        name,
        kind: definitionKind,
        offsets: uses.map(({offset}) => offset),
      })),
      children: this.children.map(child => child.export()),
      nameOffset: this.nameOffset,
      returnsAtEnd: this.returnsAtEnd,
    };
  }

  addVariable(
    name: string,
    offset: number,
    definitionKind: DefinitionKind,
    isShorthandAssignmentProperty: boolean,
  ): void {
    this.#merge(name, {definitionKind, uses: [{offset, scope: this, isShorthandAssignmentProperty}]});
  }

  /** The bindings of a name that are seen from here, the innermost first. */
  findBinders(name: string): Variable[] {
    const binders: Variable[] = [];
    for (let scope: Scope | null = this; scope; scope = scope.parent) {
      const variable = scope.variables.get(name);
      // Skips entries of kind None, which has to be falsy for this test and for the assignment in
      // #merge().
      if (variable?.definitionKind) {
        binders.push(variable);
      }
    }
    return binders;
  }

  /** Passes names that aren't bound here to the parent. To be called when all inner scopes are complete. */
  finalizeToParent(isFunctionScope: boolean): void {
    if (!this.parent) {
      console.error('Internal error: wrong nesting in scope analysis.');
      throw new Error('Internal error');
    }
    for (const [name, variable] of this.variables) {
      const {definitionKind} = variable;
      // In the block { var a; let b; c; } only b stays. The definition of a moves on to the
      // nearest function scope or the root, and c moves on until a scope binds it.
      if (definitionKind === DefinitionKind.None || (definitionKind === DefinitionKind.Var && !isFunctionScope)) {
        // An inner use is added to the entry of the same name outside, or makes a new one there.
        this.parent.#merge(name, variable);
        this.variables.delete(name);
      }
    }
  }

  /** The first binding counts: a `var` that repeats a parameter is that parameter. */
  #merge(name: string, {definitionKind, uses}: Variable): void {
    const variable = this.variables.get(name);
    if (!variable) {
      this.variables.set(name, {definitionKind, uses});
      return;
    }
    // In "function f(a) { var a; }" the parameter comes first, as Let at offset 11, then the var
    // at 20. The result is one variable of kind Let with both uses. A name that was only used so
    // far takes the new kind.
    variable.definitionKind ||= definitionKind;
    // Pushed one by one, because spreading a very long list into arguments can exceed the limit of
    // the engine.
    for (const use of uses) {
      variable.uses.push(use);
    }
  }
}

/** Finds the scopes of a program, and which of them binds each of its names. */
export class ScopeVariableAnalysis {
  readonly #program: Program;
  readonly #rootScope: Scope;
  readonly #allNames = new Set<string>();
  /** Where a function or class gets its name, if it has none of its own. */
  readonly #nameOffsets = new Map<Node, number>();
  #currentScope: Scope;

  constructor(program: Program) {
    this.#program = program;
    this.#rootScope = new Scope(program.start, program.end, null);
    this.#currentScope = this.#rootScope;
  }

  /**
   * To be called once, before the results are read. The root isn't finalized, since it has no
   * parent to pass names to.
   */
  run(): Scope {
    this.#visitAll(this.#program.body);
    return this.#rootScope;
  }

  /** The uses of the names that nothing binds. */
  getFreeVariables(): Map<string, Use[]> {
    const free = new Map<string, Use[]>();
    for (const [name, {definitionKind, uses}] of this.#rootScope.variables) {
      if (definitionKind === DefinitionKind.None) {
        free.set(name, uses);
      }
    }
    return free;
  }

  getAllNames(): Set<string> {
    return this.#allNames;
  }

  #addVariable(name: string, offset: number, kind: DefinitionKind = DefinitionKind.None, isShorthand = false): void {
    // Includes "this" and "arguments", which are recorded like variables.
    this.#allNames.add(name);
    this.#currentScope.addVariable(name, offset, kind, isShorthand);
  }

  /** As in "a = () => {}", "a.b = class {}" and "{a() {}}". */
  #nameValue(value: AnyNode | null | undefined, name: AnyNode): void {
    // A function or class with a name of its own is left out, because that name is used instead.
    const isNamedHere =
      value?.type === 'ArrowFunctionExpression' ||
      ((value?.type === 'FunctionExpression' || value?.type === 'ClassExpression') && !value.id);
    // In "a.b = class {}" the name is b, at offset 2. For a[b] the whole expression remains, which
    // isn't among the accepted types, so nothing is recorded.
    const token = name.type === 'MemberExpression' && !name.computed ? name.property : name;
    if (isNamedHere && ['Identifier', 'PrivateIdentifier', 'Literal'].includes(token.type)) {
      this.#nameOffsets.set(value, token.start);
    }
  }

  /**
   * Gives the constructor function the name of its class: in "class A { constructor() {} }" that
   * is offset 6. An anonymous class uses the name that #nameValue() found, so both have to run
   * before the body is visited.
   */
  #nameConstructor(node: Class): void {
    const nameOffset = node.id?.start ?? this.#nameOffsets.get(node);
    const method = node.body.body.find(member => member.type === 'MethodDefinition' && member.kind === 'constructor');
    if (method?.type === 'MethodDefinition' && nameOffset !== undefined) {
      this.#nameOffsets.set(method.value, nameOffset);
    }
  }

  /**
   * The new scope is current only during the visit. Passing names on has to wait until then,
   * because inner scopes still add theirs to this one.
   */
  #inScope(start: number, end: number, isFunctionScope: boolean, visit: () => void): void {
    const scope = new Scope(start, end, this.#currentScope);
    this.#currentScope = scope;
    visit();
    scope.finalizeToParent(isFunctionScope);
    this.#currentScope = scope.parent!;
  }

  #visitAll(nodes: ReadonlyArray<AnyNode | null | undefined>): void {
    for (const node of nodes) {
      this.#visit(node);
    }
  }

  #visit(node: AnyNode | null | undefined): void {
    // Holes in arrays and absent parts, such as a missing else, are null or undefined and match no
    // case. Neither do nodes without names of interest, such as literals.
    switch (node?.type) {
      case 'AwaitExpression':
      case 'SpreadElement':
      case 'ThrowStatement':
      case 'UnaryExpression':
      case 'UpdateExpression':
      case 'ReturnStatement':
      case 'YieldExpression':
        this.#visit(node.argument);
        break;
      case 'ArrayExpression':
      case 'ArrayPattern':
        this.#visitAll(node.elements);
        break;
      case 'ExpressionStatement':
      case 'ChainExpression':
        this.#visit(node.expression);
        break;
      case 'ArrowFunctionExpression':
        // Unlike #visitFunction(), this binds neither "this" nor "arguments", so their uses pass
        // to the function around the arrow function.
        this.#inScope(node.start, node.end, true, () => {
          this.#currentScope.nameOffset = this.#nameOffsets.get(node);
          // In "a => a + 1" no return statement marks the place of the return, it is the end of
          // the scope.
          this.#currentScope.returnsAtEnd = node.expression || undefined;
          this.#bindAll(node.params, DefinitionKind.Var);
          this.#visitFunctionBody(node);
        });
        break;
      case 'AssignmentExpression':
      case 'AssignmentPattern':
        this.#nameValue(node.right, node.left);
        this.#visit(node.left);
        this.#visit(node.right);
        break;
      case 'BinaryExpression':
      case 'LogicalExpression':
        this.#visit(node.left);
        this.#visit(node.right);
        break;
      case 'BlockStatement':
        this.#inScope(node.start, node.end, false, () => this.#visitAll(node.body));
        break;
      case 'CallExpression':
      case 'NewExpression':
        this.#visit(node.callee);
        this.#visitAll(node.arguments);
        break;
      case 'VariableDeclaration':
        for (const {id, init} of node.declarations) {
          // Let stays in the block, whereas Var leaves it when the scope is finalized.
          this.#bind(id, node.kind === 'var' ? DefinitionKind.Var : DefinitionKind.Let);
          this.#nameValue(init, id);
          this.#visit(init);
        }
        break;
      case 'CatchClause':
        this.#visitCatchClause(node);
        break;
      case 'ClassBody':
        this.#visitAll(node.body);
        break;
      case 'ClassDeclaration':
        this.#bind(node.id, DefinitionKind.Let);
        this.#nameConstructor(node);
        this.#visit(node.superClass);
        this.#visit(node.body);
        break;
      case 'ClassExpression':
        this.#visitClassExpression(node);
        break;
      case 'ConditionalExpression':
      case 'IfStatement':
        this.#visit(node.test);
        this.#visit(node.consequent);
        this.#visit(node.alternate);
        break;
      case 'DoWhileStatement':
        this.#visit(node.body);
        this.#visit(node.test);
        break;
      case 'ForInStatement':
      case 'ForOfStatement':
        // The scope covers the head and the body, so a variable declared with let in the head is
        // seen in both but not behind the loop. A body in braces gets another scope inside.
        this.#inScope(node.start, node.end, false, () => this.#visitAll([node.left, node.right, node.body]));
        break;
      case 'ForStatement':
        this.#inScope(node.start, node.end, false, () =>
          this.#visitAll([node.init, node.test, node.update, node.body]),
        );
        break;
      case 'ExportDefaultDeclaration':
      case 'ExportNamedDeclaration':
        this.#visit(node.declaration);
        break;
      case 'FunctionDeclaration':
        // As Var, the name of a function declared in a block is bound in the function around that
        // block, or at the root.
        this.#bind(node.id, DefinitionKind.Var);
        this.#visitFunction(node);
        break;
      case 'FunctionExpression':
        this.#visitFunction(node);
        break;
      case 'Identifier':
        // Recorded without a kind. Which scope binds it turns out when scopes are finalized.
        this.#addVariable(node.name, node.start);
        break;
      case 'ImportExpression':
        this.#visit(node.source);
        break;
      case 'LabeledStatement':
        // A label isn't a variable. For the same reason break and continue have no case here.
        this.#visit(node.body);
        break;
      case 'MethodDefinition':
      case 'PropertyDefinition':
        if (node.computed) {
          this.#visit(node.key);
        } else if (node.type === 'PropertyDefinition' || node.kind !== 'constructor') {
          // A constructor already has the name of its class, which the key would overwrite.
          this.#nameValue(node.value, node.key);
        }
        this.#visit(node.value);
        break;
      case 'MemberExpression':
        this.#visit(node.object);
        // In a.b the b is just the name of a property, in a[b] it is a variable.
        if (node.computed) {
          this.#visit(node.property);
        }
        break;
      case 'ObjectExpression':
      case 'ObjectPattern':
        this.#visitAll(node.properties);
        break;
      case 'Property':
        if (node.shorthand && node.key.type === 'Identifier') {
          // Key and value are the same piece of text here. Visiting both would record the name
          // twice.
          this.#addVariable(node.key.name, node.value.start, DefinitionKind.None, true);
          const value: AnyNode = node.value;
          // A pattern may have a default there: ({a = b} = c).
          this.#visit(value.type === 'AssignmentPattern' ? value.right : null);
          break;
        }
        if (node.computed) {
          this.#visit(node.key);
        } else {
          this.#nameValue(node.value, node.key);
        }
        this.#visit(node.value);
        break;
      case 'RestElement':
        this.#bind(node.argument, DefinitionKind.Let);
        break;
      case 'SequenceExpression':
      case 'TemplateLiteral':
        this.#visitAll(node.expressions);
        break;
      case 'StaticBlock':
        this.#inScope(node.start, node.end, true, () => {
          // Bound here so that a "this" in the block doesn't pass to the outside. The entry begins
          // with a use at the start of the block, where no such word stands.
          this.#addVariable('this', node.start, DefinitionKind.Fixed);
          this.#visitAll(node.body);
        });
        break;
      case 'SwitchCase':
        this.#visit(node.test);
        this.#visitAll(node.consequent);
        break;
      case 'SwitchStatement':
        this.#visit(node.discriminant);
        this.#visitAll(node.cases);
        break;
      case 'TaggedTemplateExpression':
        this.#visit(node.tag);
        this.#visit(node.quasi);
        break;
      case 'ThisExpression':
        this.#addVariable('this', node.start);
        break;
      case 'TryStatement':
        this.#visitAll([node.block, node.handler, node.finalizer]);
        break;
      case 'WithStatement':
        this.#visit(node.object);
        this.#visit(node.body);
        break;
      case 'WhileStatement':
        this.#visit(node.test);
        this.#visit(node.body);
        break;
      case 'VariableDeclarator':
        // Declarators are handled together with their declaration, because the kind of binding is
        // known only there.
        console.error('Should not encounter VariableDeclarator in general traversal.');
    }
  }

  #visitCatchClause({start, end, param, body}: CatchClause): void {
    this.#inScope(start, end, false, () => {
      // Belongs to the whole clause, while the block that follows gets a scope inside this one.
      // Without a parameter nothing is bound.
      this.#bind(param, DefinitionKind.Let);
      this.#visit(body);
    });
  }

  /** Only the class itself sees its name. */
  #visitClassExpression(node: ClassExpression): void {
    const {id, superClass, body, end} = node;
    this.#nameConstructor(node);
    const visit = () => this.#visitAll([superClass, body]);
    if (id) {
      // Starts behind the name, at 7 in "class A extends B {}". The superclass is visited inside
      // as well.
      this.#inScope(id.end, end, false, () => {
        this.#bind(id, DefinitionKind.Let);
        visit();
      });
    } else {
      visit();
    }
  }

  #visitFunction(node: FunctionNode): void {
    // Starts behind the name, so for "function a() {}" the scope begins at offset 10 and its name
    // offset is 9.
    this.#inScope(node.id?.end ?? node.start, node.end, true, () => {
      this.#currentScope.nameOffset = node.id?.start ?? this.#nameOffsets.get(node);
      // Stops uses of these two names from passing outwards. Each entry begins with a use at the
      // start of the function, which isn't a place where the word stands.
      this.#addVariable('this', node.start, DefinitionKind.Fixed);
      this.#addVariable('arguments', node.start, DefinitionKind.Fixed);
      this.#bindAll(node.params, DefinitionKind.Let);
      // The name of a declaration is bound by #visit() instead, in the scope around the function.
      if (node.type === 'FunctionExpression') {
        // Only the function itself sees its name.
        this.#bind(node.id, DefinitionKind.Var);
      }
      this.#visitFunctionBody(node);
    });
  }

  /** The outermost block of a function has no scope of its own. */
  #visitFunctionBody({body}: FunctionNode): void {
    // Visiting the block itself would open a second scope, and a var that repeats a parameter
    // should meet it in the same one.
    if (body.type === 'BlockStatement') {
      this.#visitAll(body.body);
    } else {
      this.#visit(body);
    }
  }

  #bindAll(patterns: ReadonlyArray<Pattern | null>, kind: DefinitionKind): void {
    for (const pattern of patterns) {
      this.#bind(pattern, kind);
    }
  }

  /**
   * Takes a pattern apart and defines the names in it. Defaults and computed keys are ordinary
   * expressions and go to #visit(): {a: b = c} defines b and uses c, while a is merely a key.
   */
  #bind(pattern: Pattern | null | undefined, kind: DefinitionKind, isShorthand = false): void {
    switch (pattern?.type) {
      case 'ArrayPattern':
        this.#bindAll(pattern.elements, kind);
        break;
      case 'AssignmentPattern':
        // The flag is passed on because in {a = 1} the name is still both key and variable.
        this.#bind(pattern.left, kind, isShorthand);
        this.#nameValue(pattern.right, pattern.left);
        this.#visit(pattern.right);
        break;
      case 'Identifier':
        this.#addVariable(pattern.name, pattern.start, kind, isShorthand);
        break;
      case 'MemberExpression':
        this.#visit(pattern);
        break;
      case 'ObjectPattern':
        for (const property of pattern.properties) {
          if (property.type === 'RestElement') {
            this.#bind(property.argument, kind);
            continue;
          }
          if (property.computed) {
            this.#visit(property.key);
          }
          this.#bind(property.value, kind, property.shorthand);
        }
        break;
      case 'RestElement':
        this.#bind(pattern.argument, kind);
    }
  }
}

/** Null for a text that does not parse. */
export function parseScopes(text: string, sourceType: 'script' | 'module' = 'script'): Scope | null {
  let program: Program;
  try {
    // Only parsing is guarded. An error in the analysis below reaches the caller.
    program = parse(text, {...LANGUAGE, sourceType});
  } catch {
    return null;
  }
  return new ScopeVariableAnalysis(program).run();
}

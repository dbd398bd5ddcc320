/*
 * Builds a table of native functions and their parameter names from TypeScript's own declaration
 * files. Each file is cleaned of some syntax, parsed, and fed to one reader, which gathers
 * functions, methods, parents and global objects across all of them. Only after the last file are
 * inherited methods resolved, because an interface and its parents may be declared in different
 * files. The result is then grouped by name and signatures and served as a virtual module.
 */
import {readdirSync, readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {dirname, join} from 'node:path';
import type {SyntaxNode, Tree} from '@lezer/common';
import type {Plugin} from 'vite';

const moduleName = 'virtual:native-functions';

/** A parameter's text ends with "?" where it may be left out, and begins with "..." where it takes all that follow. */
type Signature = string[];
type Methods = Map<string, Signature[]>;

interface NativeFunction {
  name: string;
  signatures: Signature[];
  /**
   * Absent for plain functions.
   */
  receivers?: string[];
}

/** Reads the compiler's declarations of the language and the web platform. */
function readDeclarations(): string[] {
  const compiler = createRequire(import.meta.url).resolve('typescript/package.json');
  const platformPackage = `@typescript/typescript-${process.platform}-${process.arch}/package.json`;
  // The platform package is resolved from the compiler's location, since it is the compiler's
  // dependency and may not be reachable from this project directly.
  const folder = join(dirname(createRequire(compiler).resolve(platformPackage)), 'lib');
  return readdirSync(folder)
    .filter(file => /^lib\.(?:es5|es20\d\d\..+|dom(?:\..+)?)\.d\.ts$/.test(file))
    .map(file => withoutPitfalls(readFileSync(join(folder, file), 'utf8')));
}

/** Removes syntax that the parser doesn't support and that isn't needed here. */
function withoutPitfalls(source: string): string {
  // The steps drop generic call signatures, which have no name, and type aliases without braces.
  // Type predicates become plain results: `isArray(arg: any): arg is any[]` turns into
  // `isArray(arg: any): boolean`, so the parameters survive.
  return source
    .replace(/^ +<[^;]*;$/gm, '')
    .replace(/^(?:declare )?type [^;{]*;$/gm, '')
    .replace(/(=>|\):) (?:asserts )?\w+ is [^,;)]+/g, '$1 boolean');
}

const without = (parameter: string) => parameter.replace('?', '');
const isRest = (parameter: string | undefined) => Boolean(parameter?.startsWith('...'));

/** Merges two parameter lists if one is the start of the other. Null if they differ. */
function mergeTwo(a: Signature, b: Signature): Signature | null {
  const [short, long] = a.length <= b.length ? [a, b] : [b, a];
  const difference = short.findIndex((parameter, index) => without(parameter) !== without(long[index]));
  // At the first differing name, a list that takes all remaining parameters there stands for both:
  // `[...items]` and `[a, b]` give `[...items]`. Without one, the overloads stay separate.
  if (difference >= 0) {
    const rest = [short, long].find(signature => isRest(signature[difference]));
    return rest ?? null;
  }
  return long.map((parameter, index) => {
    // A parameter that the shorter list lacks can be left out: `[a]` and `[a, b]` give `[a, b?]`.
    // A rest parameter gets no mark, as it may be empty anyway.
    const isOptional = index >= short.length || short[index].endsWith('?');
    return isOptional && !isRest(parameter) ? `${without(parameter)}?` : parameter;
  });
}

function addSignature(methods: Methods, name: string, signature: Signature): void {
  const signatures = methods.get(name) ?? [];
  methods.set(name, signatures);
  for (const [index, known] of signatures.entries()) {
    const merged = mergeTwo(known, signature);
    if (merged) {
      // The merged list may now fit another known one, so it is added anew. Each round first
      // removes an entry, which ends the recursion, and returning at once avoids iterating over
      // the changed array.
      signatures.splice(index, 1);
      addSignature(methods, name, merged);
      return;
    }
  }
  signatures.push(signature);
}

/** Reads what can be called, and on what, from declarations. */
class DeclarationReader {
  readonly functions: Methods = new Map();
  /**
   * Keyed by interface or namespace name; static methods are under the name with `Constructor`
   * appended.
   */
  readonly #methods = new Map<string, Methods>();
  readonly #parents = new Map<string, string[]>();
  /** Global objects by name: constructors and objects such as `Math`. Other interfaces only exist for the compiler. */
  readonly #objects = new Map<string, string>();
  /**
   * Node positions refer to this text, so it must be the one the current tree was parsed from.
   */
  #source = '';

  read(source: string, tree: Tree): void {
    this.#source = source;
    this.#readScope(tree.topNode, null);
  }

  #textOf({from, to}: SyntaxNode): string {
    return this.#source.slice(from, to);
  }

  #nameOf(node: SyntaxNode, type = 'VariableDefinition'): string {
    const name = node.getChild(type);
    return name ? this.#textOf(name) : '';
  }

  #methodsOf(receiver: string): Methods {
    const methods: Methods = this.#methods.get(receiver) ?? new Map();
    // Stores a new map at once, so that what callers add to the result is kept.
    this.#methods.set(receiver, methods);
    return methods;
  }

  #readScope(scope: SyntaxNode, namespace: string | null): void {
    for (let node = scope.firstChild; node; node = node.nextSibling) {
      switch (node.name) {
        case 'AmbientDeclaration':
        case 'ExportDeclaration':
          this.#readScope(node, namespace);
          break;
        case 'NamespaceDeclaration': {
          const name = this.#nameOf(node);
          // A namespace is its own type, and its functions count as its methods. Interfaces and
          // variables inside are recorded under their bare names.
          this.#objects.set(name, name);
          this.#readScope(node.getChild('Block')!, name);
          break;
        }
        case 'AmbientFunctionDeclaration':
        case 'FunctionDeclaration':
          addSignature(
            namespace ? this.#methodsOf(namespace) : this.functions,
            this.#nameOf(node),
            this.#readParameters(node),
          );
          break;
        case 'VariableDeclaration':
          this.#readVariable(node);
          break;
        case 'InterfaceDeclaration':
          this.#readInterface(node);
      }
    }
  }

  #readVariable(node: SyntaxNode): void {
    const name = this.#nameOf(node);
    const type = node.getChild('TypeAnnotation')?.lastChild;
    if (type?.name === 'ObjectType') {
      // An inline type holds the static side, so its methods are filed as if an interface
      // `NameConstructor` had declared them.
      this.#readMembers(type, `${name}Constructor`);
      this.#objects.set(name, name);
    } else if (type?.name === 'TypeName') {
      const typeName = this.#textOf(type);
      // `Array: ArrayConstructor` is recorded as Array, whose interface describes the instances;
      // otherwise static methods would be listed as instance methods. `document: Document` keeps
      // the type's name.
      this.#objects.set(name, typeName === `${name}Constructor` ? name : typeName);
    }
  }

  #readInterface(node: SyntaxNode): void {
    const name = this.#nameOf(node, 'TypeDefinition');
    const parents = [...node.getChildren('TypeName'), ...node.getChildren('ParameterizedType')].map(type =>
      this.#textOf(type.getChild('TypeName') ?? type),
    );
    // Declarations of one interface add up, so parents from earlier files must be kept.
    this.#parents.set(name, [...(this.#parents.get(name) ?? []), ...parents]);
    this.#readMembers(node.getChild('ObjectType')!, name);
  }

  #readMembers(type: SyntaxNode, receiver: string): void {
    for (const member of type.getChildren('MethodType')) {
      const name = this.#nameOf(member, 'PropertyDefinition');
      const isAccessor = member.firstChild?.name === 'get' || member.firstChild?.name === 'set';
      // Members without a plain name yield an empty string. Constructors and accessors are left
      // out, since neither is called as a method.
      if (name && name !== 'new' && !isAccessor) {
        addSignature(this.#methodsOf(receiver), name, this.#readParameters(member));
      }
    }
  }

  #readParameters(node: SyntaxNode): Signature {
    return node
      .getChild('ParamList')!
      .getChildren('VariableDefinition')
      .map(parameter => {
        // The marks are sibling nodes of the name, not part of it: `slice(start?, end?)` gives
        // `start?` and `end?`, `push(...items)` gives `...items`.
        const prefix = parameter.prevSibling?.name === 'Spread' ? '...' : '';
        const suffix = parameter.nextSibling?.name === 'Optional' ? '?' : '';
        return prefix + this.#textOf(parameter) + suffix;
      });
  }

  /** Methods by class, including those of interfaces that the class implements. */
  methodsByReceiver(): Map<string, Methods> {
    const receivers = new Map<string, Methods>();
    for (const [name, type] of this.#objects) {
      // `document` is a `Document`, which has its own entry; `console` is the only one of its kind.
      if (type === name || !this.#objects.has(type)) {
        receivers.set(name, this.#collect(type));
      }
      // Static methods form a receiver of their own, so `isArray` is found under
      // `ArrayConstructor`, not `Array`.
      const statics = this.#methods.get(`${name}Constructor`);
      if (statics) {
        receivers.set(`${name}Constructor`, statics);
      }
    }
    return receivers;
  }

  #collect(type: string): Methods {
    // Works on a copy, so inherited methods don't leak into the stored ones.
    const methods: Methods = new Map(this.#methods.get(type));
    for (const parent of this.#parents.get(type) ?? []) {
      // A parent that is a global object has its own entry and is skipped. Methods of other
      // parents are copied down, and the type's own signatures win over inherited ones.
      if (!this.#objects.has(parent)) {
        for (const [name, signatures] of this.#collect(parent)) {
          methods.set(name, methods.get(name) ?? signatures);
        }
      }
    }
    return methods;
  }
}

/** Functions first, then methods. Methods with the same signature share one entry with several receivers. */
async function collectNativeFunctions(): Promise<NativeFunction[]> {
  const {typescriptLanguage} = await import('@codemirror/lang-javascript');
  const reader = new DeclarationReader();
  for (const source of readDeclarations()) {
    reader.read(source, typescriptLanguage.parser.parse(source));
  }
  const entries = new Map<string, NativeFunction & {receivers: string[]}>();
  const lookOf = new Map<string, Set<string>>();
  for (const [receiver, methods] of reader.methodsByReceiver()) {
    for (const [name, signatures] of methods) {
      // The text serves as a key by content: two receivers with `item(index)` share one entry,
      // while one with `item(name)` gets another.
      const look = JSON.stringify([name, signatures]);
      const entry = entries.get(look) ?? {name, signatures, receivers: []};
      entry.receivers.push(receiver);
      entries.set(look, entry);
      lookOf.set(name, (lookOf.get(name) ?? new Set()).add(look));
    }
  }
  // Plain functions are looked up by name only, so leave out names that methods have too.
  const functions = [...reader.functions].filter(([name, signatures]) => {
    const looks = lookOf.get(name);
    // A shared name stays only if its methods all look exactly like the function, because the
    // parameters are then the same either way.
    return !looks || (looks.size === 1 && looks.has(JSON.stringify([name, signatures])));
  });
  return [...functions.map(([name, signatures]) => ({name, signatures})), ...entries.values()];
}

/** Provides the parameters of native functions, whose source the runtime doesn't reveal. */
export function nativeFunctions(): Plugin {
  let code: Promise<string> | undefined;
  return {
    name: 'native-functions',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load(id) {
      if (id !== `\0${moduleName}`) {
        return undefined;
      }
      // Keeping the promise, not the finished text, lets loads that overlap share one run.
      code ??= collectNativeFunctions().then(functions => `export default ${JSON.stringify(functions)}`);
      return code;
    },
  };
}

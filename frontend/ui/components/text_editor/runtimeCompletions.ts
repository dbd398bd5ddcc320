/*
 * Finds completions by asking the runtime: properties of a value, variables of the paused
 * function, globals and map keys. Expressions are evaluated with side effects refused, inside an
 * object group that frees the remote objects afterwards, and the findings are collected in a
 * `CompletionSet`. Properties and globals go through a cache of promises, which is emptied when
 * something runs, on pause and resume, and when another context is selected. Sets from the cache
 * are shared between callers, so they must be copied before anything is added.
 */
import {experiments, RNExperimentName} from '#core/root/Runtime.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {resolveScopeInObject} from '#models/source_map_scopes/NameResolvingScope.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {appCompletions, pageCompletions, scriptCompletions} from './baseCompletions.ts';
import {CompletionSet} from './CompletionSet.ts';
import {type Evaluate, selectedExecutionContext, withObjectGroup} from './evaluateForEditor.ts';

/**
 * Completions that overlap in time share this group, and its objects are released when the last of
 * them ends.
 */
const OBJECT_GROUP = 'completion';

/** A name that can stand after a dot. */
export const IDENTIFIER = /^[$_\p{ID_Start}](?:[$\p{ID_Continue}]|\u200C|\u200D)*$/u;

/** The constructors whose prototypes have the properties of primitive values. */
const wrappers: Readonly<Record<string, string>> = {
  string: 'String',
  number: 'Number',
  boolean: 'Boolean',
  bigint: 'BigInt',
  symbol: 'Symbol',
};

/**
 * In milliseconds, counted from the question and not from its answer.
 */
const CACHE_TIME = 30_000;

/** What was found for an expression holds until something runs in the app, or for half a minute. */
class CompletionCache {
  /**
   * Holds promises rather than results, so that a question asked while the same one is pending
   * joins it instead of evaluating again.
   */
  readonly #sets = new Map<string, Promise<CompletionSet>>();

  constructor(targetManager: TargetManager) {
    // After each of these events the same expression may have another value, or be evaluated
    // elsewhere.
    const clear = () => this.#sets.clear();
    targetManager.addModelListener(ConsoleModel, 'CommandEvaluated', clear);
    targetManager.addModelListener(DebuggerModel, 'DebuggerPaused', clear);
    targetManager.addModelListener(DebuggerModel, 'DebuggerResumed', clear);
    Context.instance().addFlavorChangeListener(ExecutionContext, clear);
  }

  get(expression: string): Promise<CompletionSet> | undefined {
    return this.#sets.get(expression);
  }

  set(expression: string, completions: Promise<CompletionSet>): void {
    this.#sets.set(expression, completions);
    setTimeout(() => {
      // The entry may be a newer one. If it is set at 0 s, cleared at 10 s and set again at 15 s,
      // the first timer fires at 30 s and must leave the second promise alone.
      if (this.#sets.get(expression) === completions) {
        this.#sets.delete(expression);
      }
    }, CACHE_TIME);
  }
}

/**
 * One cache for each target manager, so that its listeners are added just once.
 */
const caches = new WeakMap<TargetManager, CompletionCache>();

function completionCache(): CompletionCache {
  const targetManager = TargetManager.instance();
  let cache = caches.get(targetManager);
  if (!cache) {
    cache = new CompletionCache(targetManager);
    caches.set(targetManager, cache);
  }
  return cache;
}

/** A string that names a property: its quote, and what follows the cursor already. */
export interface QuotedName {
  quote: string;
  /** The closing quote follows the cursor, because the string was started already. */
  hasClosingQuote: boolean;
  /**
   * The bracket comes directly after the cursor. In `shop['m|']` this is false, because the quote
   * comes first.
   */
  hasClosingBracket: boolean;
}

/** The properties that the value of an expression has, own and inherited. */
export async function completeProperties(expression: string, quotedName?: QuotedName): Promise<CompletionSet> {
  const context = selectedExecutionContext();
  // Quoted names bypass the cache: their labels depend on the quote and on what follows the
  // cursor, but the key is the expression alone.
  const cached = quotedName ? undefined : completionCache().get(expression);
  if (cached) {
    return cached;
  }
  if (!context) {
    return new CompletionSet();
  }
  const completions = findProperties(expression, context, quotedName);
  if (!quotedName) {
    // Stored before the answer is there, so that a second question in the meantime finds it.
    completionCache().set(expression, completions);
  }
  return completions;
}

function findProperties(
  expression: string,
  context: ExecutionContext,
  quotedName?: QuotedName,
): Promise<CompletionSet> {
  return withObjectGroup(context, OBJECT_GROUP, async evaluate => {
    const object = await evaluateToObject(expression, evaluate);
    // An expression without a usable object leads to an empty set, not to an error.
    const {properties} = object ? await object.getAllProperties(false, false, true) : {properties: null};
    const isFunction = object?.type === 'function';
    const isGlobal = expression === 'globalThis';
    const completions = new CompletionSet();
    for (const {name, symbol, value, isOwn, enumerable} of properties ?? []) {
      // Symbols can't be typed as names, and a function's `arguments` and `caller` are of no use
      // here.
      if (symbol || (isFunction && (name === 'arguments' || name === 'caller'))) {
        continue;
      }
      // After a dot a name like `my key` would be a syntax error; it is offered in brackets only.
      if (!quotedName && !IDENTIFIER.test(name)) {
        continue;
      }
      // Globals are named without an object before them, so they are shown as functions and
      // variables.
      const [method, property] = isGlobal ? ['function', 'variable'] : ['method', 'property'];
      completions.add({
        ...(quotedName ? quoted(name, quotedName) : {label: name}),
        type: value?.type === 'function' ? method : property,
        boost: 2 * Number(isOwn) + Number(enumerable),
      });
    }
    return completions;
  });
}

function quoted(name: string, {quote, hasClosingQuote, hasClosingBracket}: QuotedName) {
  // Backslashes must be doubled first, or those added before the quotes would be doubled too. With
  // single quotes `it's` becomes `'it\'s`.
  const text = quote + name.replaceAll('\\', '\\\\').replaceAll(quote, `\\${quote}`);
  const label = text + quote;
  // The label still shows the closing quote, but inserting it would double the one after the
  // cursor.
  if (hasClosingQuote) {
    return {label, apply: text};
  }
  return hasClosingBracket ? {label} : {label, apply: `${label}]`};
}

/** Looks through proxies, and at the prototype of a primitive value. */
async function evaluateToObject(expression: string, evaluate: Evaluate): Promise<RemoteObject | null> {
  let object = await evaluate(expression);
  // A proxy may wrap another, so this goes on until the target is none. Listing a proxy's keys
  // could run its traps in the app.
  while (object?.subtype === 'proxy') {
    const {internalProperties}: {internalProperties: RemoteObjectProperty[] | null} =
      await object.getOwnProperties(false);
    object = internalProperties?.find(({name}) => name === '[[Target]]')?.value ?? null;
  }
  // For `"tea"` the type is `string`, so the object becomes `String.prototype`, where `trim` is
  // found. Undefined has no wrapper and ends as null.
  if (object && Object.hasOwn(wrappers, object.type)) {
    object = await evaluate(`${wrappers[object.type]}.prototype`);
  }
  return object?.type === 'object' || object?.type === 'function' ? object : null;
}

/** During such a pause the user types in the plugin's language, which the runtime can't complete. */
export function isPausedInPluginScript(): boolean {
  const script = selectedExecutionContext()?.debuggerModel.selectedCallFrame()?.script;
  return Boolean(
    script &&
      DebuggerWorkspaceBinding.hasInstance() &&
      DebuggerWorkspaceBinding.instance().pluginManager.hasPluginForScript(script),
  );
}

/** The variables around the place where the app is paused. */
export async function completeFromScopes(): Promise<CompletionSet> {
  const completions = new CompletionSet();
  const callFrame = selectedExecutionContext()?.debuggerModel.selectedCallFrame();
  // The results keep the order of the scope chain, whichever scope answers first, so names of
  // inner scopes are added before those of outer ones.
  const scopes = await Promise.all(
    (callFrame?.scopeChain() ?? []).map(scope => resolveScopeInObject(scope).getAllProperties(false, false)),
  );
  for (const {properties} of scopes) {
    for (const {name, value} of properties ?? []) {
      completions.add({label: name, type: value?.type === 'function' ? 'function' : 'variable'});
    }
  }
  return completions;
}

/** What can be named everywhere: the language's own words and names, then those of the app. */
export async function completeGlobals(): Promise<CompletionSet> {
  const cache = completionCache();
  // The globals lie in the same cache as the expressions and are dropped by the same events.
  const cached = cache.get('');
  if (cached) {
    return cached;
  }
  const context = selectedExecutionContext();
  const base = baseCompletions(context);
  // Without a context there is nothing to ask, and the plain set isn't cached, so a context
  // selected later is used at once.
  if (!context) {
    return base;
  }
  // The base sets are shared constants, so the app's names go into a copy.
  const completions = addGlobals(base.copy(), context);
  cache.set('', completions);
  return completions;
}

function baseCompletions(context: ExecutionContext | null): CompletionSet {
  if (experiments.isEnabled(RNExperimentName.REACT_NATIVE_SPECIFIC_UI)) {
    return appCompletions;
  }
  // A target that isn't a frame, such as a Node process, gets no names of a page. With no context
  // at all the page's are offered.
  return context && context.target().type() !== Type.FRAME ? scriptCompletions : pageCompletions;
}

async function addGlobals(completions: CompletionSet, context: ExecutionContext): Promise<CompletionSet> {
  // Top-level `let`, `const` and `class` declarations are not properties of `globalThis`, so their
  // names are asked for separately.
  const [properties, names] = await Promise.all([
    findProperties('globalThis', context),
    context.globalLexicalScopeNames(),
  ]);
  for (const completion of properties.completions) {
    completions.add(completion);
  }
  for (const label of names) {
    completions.add({label, type: 'variable'});
  }
  return completions;
}

/** The keys of a map as the literals that stand for them; keys without one, as objects are, can't be typed. */
export async function completeMapKeys(expression: string, hasClosingParenthesis: boolean): Promise<CompletionSet> {
  const context = selectedExecutionContext();
  if (!context) {
    return new CompletionSet();
  }
  return withObjectGroup(context, OBJECT_GROUP, async evaluate => {
    // Calling the prototype's method throws for anything but a map, which gives no completions,
    // and it ignores a `keys` that the object defines itself. The spread makes an array whose
    // indices give the order of the keys.
    const keys = await evaluate(`[...Map.prototype.keys.call(${expression})]`);
    const {properties} = keys ? await keys.getOwnProperties(false) : {properties: null};
    const completions = new CompletionSet();
    for (const {name, value} of properties ?? []) {
      // The array's own `length` is listed among its properties but is no key.
      const literal = name !== 'length' && value ? literalOf(value) : null;
      if (literal !== null) {
        const label = `${literal})`;
        // Undefined lets the editor insert the label, with its parenthesis. If one follows the
        // cursor, just the literal is inserted.
        const apply = hasClosingParenthesis ? literal : undefined;
        // The name is the index, so the key at 0 ranks first and the one at 3 gets -3.
        completions.add({label, apply, type: 'constant', boost: -Number(name)});
      }
    }
    return completions;
  });
}

function literalOf(key: RemoteObject): string | null {
  if (key.type === 'string') {
    return JSON.stringify(key.value);
  }
  const isPrimitive = ['number', 'boolean', 'bigint', 'undefined'].includes(key.type) || key.subtype === 'null';
  // Values that JSON can't carry, such as `8n`, `NaN` or `-0`, come as ready text; the others are
  // converted, as in `true` or `null`.
  return isPrimitive ? (key.unserializableValue() ?? String(key.value)) : null;
}

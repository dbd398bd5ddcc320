/*
 * Presents one scope of a paused call frame: its label, its range in the script and an object that
 * holds its variables. That object is made on first use and kept until `invalidate` drops it. From
 * then on, except in WebAssembly, a new object gets a callback that reads current values through
 * the call frame, leaving out names that inner scopes hide.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import type {CallFrame} from './CallFrame.ts';
import {Location, type LocationRange} from './Location.ts';

const UIStrings = {
  local: 'Local',
  closure: 'Closure',
  catchBlock: 'Catch block',
  block: 'Block',
  script: 'Script',
  withBlock: 'With block',
  global: 'Global',
  module: 'Module',
  expression: 'Expression',
  exception: 'Exception',
  returnValue: 'Return value',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/debugger/Scope', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps the protocol's scope types to untranslated strings; `typeName` translates them when it is
 * called.
 */
const typeNames: Readonly<Record<string, string>> = {
  local: UIStrings.local,
  closure: UIStrings.closure,
  catch: UIStrings.catchBlock,
  block: UIStrings.block,
  script: UIStrings.script,
  with: UIStrings.withBlock,
  global: UIStrings.global,
  module: UIStrings.module,
  'wasm-expression-stack': UIStrings.expression,
};

/** One level of a call frame's scopes, either of the running code or of its original source. */
export interface ScopeChainEntry {
  callFrame(): CallFrame;
  type(): string;
  typeName(): string;
  name(): string | undefined;
  range(): LocationRange | null;
  /** An object whose properties are the variables. */
  object(): RemoteObject;
  description(): string;
  icon(): string | undefined;
  /** Properties that are shown above the variables. */
  extraProperties(): RemoteObjectProperty[];
}

/** A scope as reported by the backend. */
export class Scope implements ScopeChainEntry {
  readonly #callFrame: CallFrame;
  readonly #payload: Protocol.Debugger.Scope;
  readonly #ordinal: number;
  readonly #range: LocationRange | null;
  #object: RemoteObject | null = null;
  #isOutdated = false;

  constructor(callFrame: CallFrame, ordinal: number) {
    this.#callFrame = callFrame;
    // The ordinal counts from the innermost scope, which is 0. It also identifies the scope in
    // `#createObject` and tells `#readValues` which scopes lie further in, so it must be the index
    // in this very list.
    this.#payload = callFrame.getPayload().scopeChain[ordinal];
    this.#ordinal = ordinal;
    const {startLocation: start, endLocation: end} = this.#payload;
    const {debuggerModel} = callFrame;
    // Both ends are optional in the payload. Without one of them, or with ends in different
    // scripts, there is no usable range.
    this.#range =
      start && end && start.scriptId === end.scriptId
        ? {start: Location.fromPayload(debuggerModel, start), end: Location.fromPayload(debuggerModel, end)}
        : null;
  }

  callFrame(): CallFrame {
    return this.#callFrame;
  }

  type(): Protocol.Debugger.ScopeType {
    return this.#payload.type;
  }

  typeName(): string {
    const type = this.type();
    if (type === 'eval') {
      return 'Eval';
    }
    // The check for own keys keeps inherited names such as `toString` from being looked up. A type
    // that isn't in the table gets an empty label.
    return Object.hasOwn(typeNames, type) ? i18nString(typeNames[type]) : '';
  }

  name(): string | undefined {
    return this.#payload.name;
  }

  range(): LocationRange | null {
    return this.#range;
  }

  object(): RemoteObject {
    this.#object ??= this.#createObject();
    return this.#object;
  }

  /**
   * The objects of `with` and global scopes are wrapped as they are. Other scopes also pass their
   * number and call frame id, which say where the variables belong.
   */
  #createObject(): RemoteObject {
    const runtimeModel = this.#callFrame.debuggerModel.runtimeModel();
    return this.#isObject()
      ? runtimeModel.createRemoteObject(this.#payload.object)
      : runtimeModel.createScopeRemoteObject(this.#payload.object, {
          number: this.#ordinal,
          callFrameId: this.#callFrame.id,
          readValues: this.#isOutdated ? names => this.#readValues(names) : undefined,
        });
  }

  /** The runtime describes a scope as it was when the pause began. After this call, `object` has the current values. */
  invalidate(): void {
    // Both fields matter: clearing the object makes the next `object()` call build another, and
    // the flag gives that one the callback. An object handed out earlier isn't changed by this.
    // Scopes of WebAssembly never get the callback.
    this.#object = null;
    this.#isOutdated = !this.#callFrame.script.isWasm();
  }

  async #readValues(names: string[]): Promise<ReadonlyMap<string, RemoteObject>> {
    // An evaluation in the frame sees only the innermost variable of each name.
    const innerScopes = this.#callFrame.scopeChain().slice(0, this.#ordinal);
    // For ordinal 2, this lists the properties of scopes 0 and 1 at the same time. If scope 0 has
    // an `x`, the `x` of scope 2 is missing from the result, since evaluating that name would
    // yield the inner value. A scope whose properties are null hides nothing.
    const inner = await Promise.all(innerScopes.map(scope => scope.object().getOwnProperties(false)));
    const hidden = new Set(inner.flatMap(({properties}) => properties?.map(({name}) => name) ?? []));
    return this.#callFrame.readVariables(names.filter(name => !hidden.has(name)));
  }

  /** Whether the scope is an object of the app rather than a list of variables. */
  #isObject(): boolean {
    return this.type() === 'with' || this.type() === 'global';
  }

  description(): string {
    return (this.#isObject() && this.#payload.object.description) || '';
  }

  icon(): undefined {
    return undefined;
  }

  extraProperties(): RemoteObjectProperty[] {
    // Only a local scope that is also the innermost one qualifies. If the frame is paused inside a
    // block scope, the local scope has a higher ordinal and shows neither value.
    if (this.#ordinal !== 0 || this.type() !== 'local' || this.#callFrame.script.isWasm()) {
      return [];
    }
    const properties = [];
    const {exception} = this.#callFrame;
    if (exception) {
      properties.push(syntheticProperty(i18nString(UIStrings.exception), exception));
    }
    const returnValue = this.#callFrame.returnValue();
    if (returnValue) {
      // Bound because the property gets the bare function and would otherwise call it without its
      // call frame.
      const setter = this.#callFrame.setReturnValue.bind(this.#callFrame);
      properties.push(syntheticProperty(i18nString(UIStrings.returnValue), returnValue, setter));
    }
    return properties;
  }
}

function syntheticProperty(
  name: string,
  value: RemoteObject,
  setter?: (expression: string) => Promise<RemoteObject | null>,
): RemoteObjectProperty {
  // The setter decides the fourth argument too: it is true for the return value and false for the
  // exception, which comes without a setter.
  return new RemoteObjectProperty(name, value, true, Boolean(setter), undefined, undefined, undefined, true, setter);
}

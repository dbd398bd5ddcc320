/*
 * Presents one scope of the source code to the debugger, although its values live in the compiled
 * code. An entry takes its type and name from the original scope, and object() hands the frame,
 * scope and range to a remote object. When that object is asked for properties, it picks each
 * variable's expression out of the range for the paused location and evaluates it in the call
 * frame. A variable that can't be read is still listed, without a value.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {GetPropertiesResult, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectImpl} from '#core/sdk/runtime/RemoteObjectImpl.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {contains, type GeneratedRange, type OriginalScope} from './SourceMapScopes.ts';

const UIStrings = {
  global: 'Global',
  local: 'Local',
  closure: 'Closure',
  block: 'Block',
  returnValue: 'Return value',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/source_maps/SourceMapScopeChainEntry', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** An original scope, with the variables' values taken from the running code. */
export class SourceMapScopeChainEntry implements ScopeChainEntry {
  readonly #callFrame: CallFrame;
  readonly #scope: OriginalScope;
  readonly #range?: GeneratedRange;
  readonly #isLocal: boolean;
  readonly #returnValue?: RemoteObject;

  /** Without a range, the variables can't be read. */
  constructor(
    callFrame: CallFrame,
    scope: OriginalScope,
    range: GeneratedRange | undefined,
    isLocal: boolean,
    returnValue?: RemoteObject,
  ) {
    this.#callFrame = callFrame;
    this.#scope = scope;
    this.#range = range;
    this.#isLocal = isLocal;
    this.#returnValue = returnValue;
  }

  callFrame(): CallFrame {
    return this.#callFrame;
  }

  /**
   * A "function" scope is "local" for the function that the frame is in, and "closure" for one
   * around it. Other kinds pass through unchanged, and a missing kind becomes an empty string.
   */
  type(): string {
    const {kind = ''} = this.#scope;
    return kind === 'function' ? (this.#isLocal ? 'local' : 'closure') : kind;
  }

  typeName(): string {
    const type = this.type();
    switch (type) {
      case 'global':
      case 'local':
      case 'closure':
      case 'block':
        return i18nString(UIStrings[type]);
      // Compilers may report kinds of their own, for which there is no translated label.
      default:
        return type;
    }
  }

  name(): string | undefined {
    return this.#scope.name;
  }

  range(): null {
    return null;
  }

  object(): RemoteObject {
    return new SourceMapScopeRemoteObject(this.#callFrame, this.#scope, this.#range);
  }

  description(): string {
    return '';
  }

  icon(): undefined {
    return undefined;
  }

  extraProperties(): RemoteObjectProperty[] {
    if (!this.#returnValue) {
      return [];
    }
    const name = i18nString(UIStrings.returnValue);
    return [new RemoteObjectProperty(name, this.#returnValue, true, false, undefined, undefined, undefined, true)];
  }
}

/** The variables of an original scope as properties. Each is read by evaluating an expression in the compiled code. */
export class SourceMapScopeRemoteObject extends RemoteObjectImpl {
  readonly #callFrame: CallFrame;
  readonly #scope: OriginalScope;
  readonly #range?: GeneratedRange;

  constructor(callFrame: CallFrame, scope: OriginalScope, range: GeneratedRange | undefined) {
    super(callFrame.debuggerModel.runtimeModel(), undefined, 'object', undefined, null);
    this.#callFrame = callFrame;
    this.#scope = scope;
    this.#range = range;
  }

  override async doGetProperties(
    _ownProperties: boolean,
    accessorPropertiesOnly: boolean,
    _nonIndexedPropertiesOnly: boolean,
    generatePreview: boolean,
  ): Promise<GetPropertiesResult> {
    // Variables are reported as plain values, so a request for accessors alone gets nothing.
    if (accessorPropertiesOnly) {
      return {properties: [], internalProperties: []};
    }
    const properties = [];
    // The index links the two sides: the name at index 1 belongs to values[1] of the range.
    // Evaluations run one after the other, and the properties keep the order of the variables.
    for (const [index, name] of this.#scope.variables.entries()) {
      const value = await this.#evaluate(this.#findExpression(index), generatePreview);
      properties.push(new RemoteObjectProperty(name, value, false, false, true, false));
    }
    return {properties, internalProperties: []};
  }

  /**
   * A plain string holds for the whole range. A list is searched for the part around the paused
   * location: with parts from column 20 to 23 and from 23 to 70, a pause at 23 takes the second,
   * since ends are exclusive. Without a range or a matching part, the result is undefined.
   */
  #findExpression(variableIndex: number): string | undefined {
    const value = this.#range?.values[variableIndex];
    if (!Array.isArray(value)) {
      return value;
    }
    const {lineNumber: line, columnNumber: column} = this.#callFrame.location();
    return value.find(({from, to}) => contains({start: from, end: to}, {line, column}))?.value;
  }

  async #evaluate(expression: string | undefined, generatePreview: boolean): Promise<RemoteObject | undefined> {
    if (expression === undefined) {
      return undefined;
    }
    const result = await this.#callFrame.evaluate({expression, generatePreview});
    // A failed request and an exception thrown by the expression both count as unreadable, so one
    // variable can't make the whole list fail.
    return 'error' in result || result.exceptionDetails ? undefined : result.object;
  }
}

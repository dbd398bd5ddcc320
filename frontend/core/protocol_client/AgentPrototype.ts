import type {CommandParameter} from './CommandParameter.ts';
import {
  ConnectionClosedErrorCode,
  MethodNotFoundErrorCode,
  type ProtocolError,
  type ReplyCallback,
  RorEzuvuStubErrorCode,
  ServerErrorCode,
} from './ProtocolMessage.ts';
import {qualifyName} from './qualifiedName.ts';
import {SessionRouter} from './SessionRouter.ts';
import type {TargetBase} from './TargetBase.ts';
import {test} from './testHooks.ts';

export interface CommandMetadata {
  parameters: CommandParameter[];
  description: string;
  replyArgs: string[];
}

/** Error codes that say nothing about the request itself. */
const quietCodes: number[] = [RorEzuvuStubErrorCode, ServerErrorCode, ConnectionClosedErrorCode];

/** A frame or script may be gone when the browser reads a request about it, as in quick navigations. */
const IS_GONE = /\bno frame\b|\bframe\b.* not found\b|^No script for id: /i;

/**
 * The commands of one domain, each in two forms: `enable(…)` takes its parameters by position and returns the first
 * field of the reply; `invoke_enable({…})` returns the whole reply with `getError()`. A target's agent inherits from
 * it.
 */
export class AgentPrototype {
  readonly domain: string;
  readonly description = '';
  readonly replyArgs = new Map<string, string[]>();
  readonly metadata = new Map<string, CommandMetadata>();
  declare target: TargetBase;

  constructor(domain: string) {
    this.domain = domain;
  }

  /** The agent that sends this domain's commands for one target. */
  forTarget(target: TargetBase): AgentPrototype {
    return Object.assign(Object.create(this) as AgentPrototype, {target});
  }

  registerCommand(name: string, parameters: CommandParameter[], replyArgs: string[], description: string): void {
    const method = qualifyName(this.domain, name);
    this.replyArgs.set(method, replyArgs);
    this.metadata.set(method, {parameters, description, replyArgs});
    Object.assign(this, {
      [name](this: AgentPrototype, ...args: unknown[]) {
        return AgentPrototype.prototype.sendMessageToBackendPromise.call(this, method, parameters, args);
      },
      [`invoke_${name}`](this: AgentPrototype, request: object = {}) {
        return this.invoke(method, request);
      },
    });
  }

  prepareParameters(
    method: string,
    parameters: CommandParameter[],
    args: unknown[],
    errorCallback: (message: string) => void,
  ): object | null {
    const params: Record<string, unknown> = {};
    const left = [...args];
    for (const {name, type, optional} of parameters) {
      if (!left.length && !optional) {
        errorCallback(
          `Protocol Error: Invalid number of arguments for method '${method}' call. ` +
            `It must have the following arguments ${JSON.stringify(parameters)}'.`,
        );
        return null;
      }
      const value = left.shift();
      if (optional && value === undefined) {
        continue;
      }
      const expected = type === 'array' ? 'object' : type;
      if (expected !== 'any' && typeof value !== expected) {
        errorCallback(
          `Protocol Error: Invalid type of argument '${name}' for method '${method}' call. ` +
            `It must be '${type}' but it is '${typeof value}'.`,
        );
        return null;
      }
      params[name] = value;
    }
    if (left.length) {
      errorCallback(`Protocol Error: Extra ${left.length} arguments in a call to method '${method}'.`);
      return null;
    }
    return Object.keys(params).length ? params : null;
  }

  sendMessageToBackendPromise(method: string, parameters: CommandParameter[], args: unknown[]): Promise<unknown> {
    let refused = false;
    const params = this.prepareParameters(method, parameters, args, message => {
      console.error(message);
      refused = true;
    });
    if (refused) {
      return Promise.resolve(null);
    }
    return new Promise(resolve => {
      send(this, method, params, (error, result) => {
        if (error) {
          reportFailure(method, error);
          resolve(null);
          return;
        }
        const [first] = this.replyArgs.get(method) ?? [];
        resolve(result && first ? (result as Record<string, unknown>)[first] : undefined);
      });
    });
  }

  invoke(method: string, request: object): Promise<object> {
    return new Promise(resolve => {
      send(this, method, request, (error, result) => {
        if (error) {
          reportFailure(method, error);
        }
        resolve({...result, getError: () => error?.message});
      });
    });
  }
}

// Not a private method, because agents only inherit from the prototype and are not constructed by the class.
function send(agent: AgentPrototype, method: string, params: object | null, callback: ReplyCallback): void {
  const router = agent.target.router();
  if (router) {
    router.sendMessage(agent.target.sessionId, agent.domain, method, params, callback);
  } else {
    SessionRouter.dispatchConnectionError(callback, method);
  }
}

function reportFailure(method: string, error: ProtocolError): void {
  if (!test.suppressRequestErrors && !quietCodes.includes(error.code)) {
    // Some backends lack some commands, and callers can do without them.
    const isExpected = error.code === MethodNotFoundErrorCode || IS_GONE.test(error.message);
    const level = isExpected ? 'debug' : 'error';
    console[level](`Request ${method} failed. ${JSON.stringify(error)}`);
  }
}

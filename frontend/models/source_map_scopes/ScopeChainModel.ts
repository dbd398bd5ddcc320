import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {resolveScopeChain} from './NamesResolver.ts';

const UPDATE_INTERVAL = 5;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({ScopeChainUpdated: 'ScopeChainUpdated'});

export interface ScopeChain {
  readonly scopeChain: ScopeChainEntry[];
}

export interface EventTypes {
  ScopeChainUpdated: ScopeChain;
}

/**
 * Announces the scopes of a frame soon after creation, and again when they change or when more is known about the
 * script.
 */
export class ScopeChainModel extends ObjectWrapper<EventTypes> {
  readonly #callFrame: CallFrame;
  readonly #throttler = new Throttler(UPDATE_INTERVAL);
  readonly #subscriptions: EventDescriptor[];

  constructor(callFrame: CallFrame) {
    super();
    this.#callFrame = callFrame;
    const {debuggerModel} = callFrame;
    this.#subscriptions = [
      debuggerModel.addEventListener('ScopesInvalidated', () => this.#scriptChanged(callFrame.script)),
      debuggerModel.addEventListener('DebugInfoAttached', ({data}) => this.#scriptChanged(data)),
      debuggerModel
        .sourceMapManager()
        .addEventListener('SourceMapAttached', ({data}) => this.#scriptChanged(data.client)),
    ];
    this.#scriptChanged(callFrame.script);
  }

  #scriptChanged(script: Script): void {
    if (script === this.#callFrame.script) {
      void this.#throttler.schedule(async () => {
        this.dispatchEventToListeners('ScopeChainUpdated', {scopeChain: await resolveScopeChain(this.#callFrame)});
      });
    }
  }

  /** Also removes the listeners of this object. */
  dispose(): void {
    removeEventListeners(this.#subscriptions);
    this.listeners = undefined;
  }
}

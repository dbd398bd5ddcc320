import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';

const DISPATCHER = '__KELDRA_REACT_ROREZUVU_DISPATCHER__';
const MAIN_CONTEXT = 'main';
const PROBE_PAUSE = 250;
const MAX_PROBES = 19;

export type DomainMessageListener = (message: unknown) => void;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  BackendExecutionContextCreated: 'BackendExecutionContextCreated',
  BackendExecutionContextUnavailable: 'BackendExecutionContextUnavailable',
  BackendExecutionContextDestroyed: 'BackendExecutionContextDestroyed',
});

export interface EventTypes {
  /** The dispatcher of a new main context is ready. Messages that it has already sent follow immediately. */
  BackendExecutionContextCreated: undefined;
  /** The reason why communication with a new main context isn't possible. */
  BackendExecutionContextUnavailable: string;
  BackendExecutionContextDestroyed: undefined;
}

const quote = (text: string): string =>
  `'${text.replace(/['\\\n\r\u2028\u2029]/g, character => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`)}'`;

/**
 * Exchanges messages with a dispatcher object in the app. It sends them by evaluating code, and receives them through a
 * binding. The connection survives reloads of the app.
 */
export class ReactRorEzuvuBindingsModel extends SDKModel<EventTypes> {
  static readonly modelName = 'ReactRorEzuvuBindingsModel';

  readonly #domainListeners = new Multimap<string, DomainMessageListener>();
  readonly #runtimeListeners: EventDescriptor[] = [];
  /** Messages from the app that arrived before its dispatcher was known to be ready. */
  #queue: Array<{domain: string; message: unknown}> = [];
  #isEnabled = false;
  #isDispatcherReady = false;
  /** Counts changes of the main context, so that a wait for an earlier context has no effect. */
  #generation = 0;

  isEnabled(): boolean {
    return this.#isEnabled;
  }

  async enable(): Promise<void> {
    if (this.#isEnabled) {
      throw new Error('ReactRorEzuvuBindingsModel is already enabled');
    }
    const runtimeModel = this.target().model(RuntimeModel);
    if (!runtimeModel) {
      throw new Error('Failed to enable ReactRorEzuvuBindingsModel: runtime model is not available');
    }
    await this.#waitForDispatcher(() => true);
    this.#isDispatcherReady = true;

    const failure = 'Failed to get binding name for ReactRorEzuvuBindingsModel on a global: ';
    const name = await this.#evaluate(`${DISPATCHER}.BINDING_NAME`, failure);
    if (name === null || name === undefined || name === '') {
      throw new Error(`${failure}returned value is ${name === '' ? 'an empty string' : name}`);
    }
    // Registered before the binding exists, so that no call is missed.
    this.#runtimeListeners.push(
      runtimeModel.addEventListener('BindingCalled', ({data}) => data.name === name && this.#receive(data.payload)),
    );
    const error = (
      await this.target()
        .runtimeAgent()
        .invoke_addBinding({name: String(name)})
    ).getError();
    if (error) {
      throw new Error(`Failed to add binding for ReactRorEzuvuBindingsModel: ${error}`);
    }
    this.#isEnabled = true;
    this.#runtimeListeners.push(
      runtimeModel.addEventListener('ExecutionContextCreated', ({data}) => {
        if (data.name === MAIN_CONTEXT) {
          void this.#mainContextCreated();
        }
      }),
      runtimeModel.addEventListener('ExecutionContextDestroyed', ({data}) => {
        if (data.name === MAIN_CONTEXT) {
          this.#generation++;
          this.#isDispatcherReady = false;
          this.#queue = [];
          this.dispatchEventToListeners('BackendExecutionContextDestroyed');
        }
      }),
    );
  }

  subscribeToDomainMessages(domain: string, listener: DomainMessageListener): void {
    this.#domainListeners.set(domain, listener);
  }

  unsubscribeFromDomainMessages(domain: string, listener: DomainMessageListener): void {
    this.#domainListeners.delete(domain, listener);
  }

  async initializeDomain(domain: string): Promise<void> {
    const expression = `void ${DISPATCHER}.initializeDomain(${quote(domain)})`;
    await this.target().runtimeAgent().invoke_evaluate({expression});
  }

  /** The message is lost if the app has no dispatcher at the moment. */
  async sendMessage(domain: string, message: unknown): Promise<void> {
    if (this.#isDispatcherReady) {
      const expression = `${DISPATCHER}.sendMessage(${quote(domain)}, ${quote(JSON.stringify(message))})`;
      await this.target().runtimeAgent().invoke_evaluate({expression});
    }
  }

  override dispose(): void {
    this.#generation++;
    this.#domainListeners.clear();
    this.#queue = [];
    removeEventListeners(this.#runtimeListeners);
  }

  async #evaluate(expression: string, failure: string): Promise<unknown> {
    const reply = await this.target().runtimeAgent().invoke_evaluate({expression, returnByValue: true});
    const error = reply.getError() ?? reply.exceptionDetails?.text;
    if (error !== undefined) {
      throw new Error(failure + error);
    }
    return reply.result?.value;
  }

  async #waitForDispatcher(isWanted: () => boolean): Promise<void> {
    const failure = 'Failed to wait for React RorEzuvu dispatcher initialization: ';
    for (let probe = 0; probe < MAX_PROBES && isWanted(); probe++) {
      if ((await this.#evaluate(`globalThis.${DISPATCHER} != undefined`, failure)) !== false) {
        return;
      }
      await new Promise(resolve => setTimeout(resolve, PROBE_PAUSE));
    }
    throw new Error('Failed to wait for initialization: it took too long');
  }

  async #mainContextCreated(): Promise<void> {
    const generation = ++this.#generation;
    const isCurrent = (): boolean => generation === this.#generation;
    try {
      await this.#waitForDispatcher(isCurrent);
      if (isCurrent()) {
        this.#isDispatcherReady = true;
        this.dispatchEventToListeners('BackendExecutionContextCreated');
        for (const {domain, message} of this.#queue.splice(0)) {
          this.#deliver(domain, message);
        }
      }
    } catch (error) {
      if (isCurrent()) {
        this.dispatchEventToListeners('BackendExecutionContextUnavailable', (error as Error).message);
      }
    }
  }

  #receive(payload: string): void {
    let envelope: {domain: string; message: unknown} | null = null;
    try {
      envelope = JSON.parse(payload);
    } catch (cause) {
      console.error(new Error('Failed to parse bindingCalled event payload', {cause}));
    }
    if (envelope && this.#isDispatcherReady) {
      this.#deliver(envelope.domain, envelope.message);
    } else if (envelope) {
      this.#queue.push(envelope);
    }
  }

  /** If a listener throws, this is reported, and the other listeners and later messages aren't affected. */
  #deliver(domain: string, message: unknown): void {
    const errors: unknown[] = [];
    for (const listener of [...this.#domainListeners.get(domain)]) {
      try {
        listener(message);
      } catch (error) {
        errors.push(error);
      }
    }
    if (errors.length) {
      const text = `Error occurred in ReactRorEzuvuBindingsModel while calling event listeners for domain ${domain}`;
      console.error(new AggregateError(errors, text));
    }
  }
}

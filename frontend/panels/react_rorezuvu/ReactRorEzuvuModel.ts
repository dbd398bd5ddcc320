import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ReactRorEzuvuBindingsModel} from '#models/react_native/ReactRorEzuvuBindingsModel.ts';
import {Bridge, type BridgeChannel, Store} from './componentTreeBundle.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  InitializationCompleted: 'InitializationCompleted',
  InitializationFailed: 'InitializationFailed',
  Destroyed: 'Destroyed',
});

export interface EventTypes {
  InitializationCompleted: undefined;
  InitializationFailed: string;
  Destroyed: undefined;
}

/** Provides one bridge and one store for both component panels, and new ones after each reload of the app. */
export class ReactRorEzuvuModel extends SDKModel<EventTypes> {
  static readonly modelName = 'ReactRorEzuvuModel';
  static readonly KELDRA_BINDING_NAMESPACE = 'react-rorezuvu';

  readonly #bindingsModel: ReactRorEzuvuBindingsModel;
  readonly #bindingsListeners: EventDescriptor[];
  readonly #channelListeners = new Set<(message: unknown) => void>();
  readonly #channel: BridgeChannel = {
    listen: listener => {
      this.#channelListeners.add(listener);
      return () => this.#channelListeners.delete(listener);
    },
    send: (event, payload) =>
      void this.#bindingsModel.sendMessage(ReactRorEzuvuModel.KELDRA_BINDING_NAMESPACE, {event, payload}),
  };
  #initialization?: Promise<void>;
  #session: {bridge: Bridge; store: Store} | null = null;
  #failure: string | null = null;

  constructor(target: Target) {
    super(target);
    const bindingsModel = target.model(ReactRorEzuvuBindingsModel);
    if (!bindingsModel) {
      throw new Error('Failed to construct ReactRorEzuvuModel: ReactRorEzuvuBindingsModel was null');
    }
    this.#bindingsModel = bindingsModel;
    this.#bindingsListeners = [
      bindingsModel.addEventListener('BackendExecutionContextCreated', () => this.#openSession()),
      bindingsModel.addEventListener('BackendExecutionContextUnavailable', ({data}) => this.#fail(data)),
      bindingsModel.addEventListener('BackendExecutionContextDestroyed', () => {
        this.#closeSession();
        this.#failure = null;
        this.dispatchEventToListeners('Destroyed');
      }),
    ];
    window.addEventListener('beforeunload', this.#closeSession);
  }

  /** The models are registered only when a component panel is opened. */
  static registerModels(): void {
    for (const model of [ReactRorEzuvuBindingsModel, ReactRorEzuvuModel]) {
      SDKModel.register(model, {capabilities: Capability.JS, autostart: false});
    }
  }

  /** The first call starts to connect. A failure is not tried again. */
  ensureInitialized(): void {
    this.#initialization ??= this.#initialize().catch((error: Error) => this.#fail(error.message));
  }

  /** Null while connecting, after a failure, and while the app reloads. */
  session(): {bridge: Bridge; store: Store} | null {
    return this.#session;
  }

  /** For views that were created after the event. */
  failure(): string | null {
    return this.#failure;
  }

  override dispose(): void {
    this.#closeSession();
    removeEventListeners(this.#bindingsListeners);
    window.removeEventListener('beforeunload', this.#closeSession);
  }

  async #initialize(): Promise<void> {
    const domain = ReactRorEzuvuModel.KELDRA_BINDING_NAMESPACE;
    await this.#bindingsModel.enable();
    this.#bindingsModel.subscribeToDomainMessages(domain, message => {
      for (const listener of message ? [...this.#channelListeners] : []) {
        listener(message);
      }
    });
    // The bridge must listen before the domain is prepared, because the app already sends messages then.
    this.#openSession();
    await this.#bindingsModel.initializeDomain(domain);
  }

  #openSession(): void {
    this.#closeSession();
    const bridge = new Bridge(this.#channel);
    bridge.addListener('reloadAppForProfiling', () => {
      void TargetManager.instance().primaryPageTarget()?.pageAgent().invoke_reload({ignoreCache: true});
    });
    this.#session = {bridge, store: new Store(bridge, {supportsReloadAndProfile: true})};
    this.#failure = null;
    this.dispatchEventToListeners('InitializationCompleted');
  }

  readonly #closeSession = (): void => {
    this.#session?.bridge.shutdown();
    this.#session = null;
    this.#channelListeners.clear();
  };

  #fail(message: string): void {
    this.#failure = message;
    this.dispatchEventToListeners('InitializationFailed', message);
  }
}

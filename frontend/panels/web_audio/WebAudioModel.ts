/*
 * Turns the protocol's Web Audio events into model events. The protocol calls the dispatcher
 * methods, each of which sends its payload on under a matching event name, either unwrapped, as
 * with a created context or node, or whole. The agent stays off until ensureEnabled has run; from
 * then on the enabled flag makes a resume or a frame navigation turn it on again. Listeners build
 * their own picture from this stream and have to drop it on ModelReset.
 */
import type {WebAudioDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

export interface EventTypes {
  ContextCreated: Protocol.WebAudio.BaseAudioContext;
  /**
   * Carries just the id, while the other two context events carry the whole context.
   */
  ContextDestroyed: Protocol.WebAudio.GraphObjectId;
  ContextChanged: Protocol.WebAudio.BaseAudioContext;
  /** Everything that was announced before is obsolete. */
  ModelReset: undefined;
  /**
   * Sent before the agent is disabled. No event marks the resume: listeners notice it by what is
   * announced afterwards.
   */
  ModelSuspend: undefined;
  AudioListenerCreated: Protocol.WebAudio.AudioListener;
  AudioListenerWillBeDestroyed: Protocol.WebAudio.AudioListenerWillBeDestroyedEvent;
  AudioNodeCreated: Protocol.WebAudio.AudioNode;
  AudioNodeWillBeDestroyed: Protocol.WebAudio.AudioNodeWillBeDestroyedEvent;
  AudioParamCreated: Protocol.WebAudio.AudioParam;
  AudioParamWillBeDestroyed: Protocol.WebAudio.AudioParamWillBeDestroyedEvent;
  NodesConnected: Protocol.WebAudio.NodesConnectedEvent;
  NodesDisconnected: Protocol.WebAudio.NodesDisconnectedEvent;
  /** The destination is the param. */
  NodeParamConnected: Protocol.WebAudio.NodeParamConnectedEvent;
  NodeParamDisconnected: Protocol.WebAudio.NodeParamDisconnectedEvent;
}

/** Announces a page's audio contexts and what they are made of. It keeps nothing itself. */
export class WebAudioModel extends SDKModel<EventTypes> implements WebAudioDispatcher {
  static readonly modelName = 'WebAudioModel';
  readonly #agent = this.target().webAudioAgent();
  /**
   * Says that the agent is wanted, not that it is running now: suspendModel turns the agent off
   * but leaves this true, which is how resumeModel knows what to do.
   */
  enabled = false;

  constructor(target: Target) {
    super(target);
    target.registerWebAudioDispatcher(this);
    // Registered with the manager for the model class, so dispose has to pass the same four
    // arguments to take it off again.
    TargetManager.instance().addModelListener(ResourceTreeModel, 'FrameNavigated', this.flushContexts, this);
  }

  /** To be called before the models are observed. */
  static ensureRegistered(): void {
    SDKModel.register(WebAudioModel, {capabilities: Capability.DOM, autostart: false});
  }

  /**
   * Without this the manager would keep the disposed model and go on calling flushContexts on it.
   */
  override dispose(): void {
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'FrameNavigated', this.flushContexts, this);
  }

  ensureEnabled(): void {
    if (!this.enabled) {
      // Set before the command is sent and not after its reply, so a second call in the meantime
      // sends nothing.
      this.enabled = true;
      void this.#agent.invoke_enable();
    }
  }

  /**
   * Listeners hear of the suspension first, and then the promise waits until the agent has
   * confirmed that it is off.
   */
  override async suspendModel(): Promise<void> {
    this.dispatchEventToListeners('ModelSuspend');
    await this.#agent.invoke_disable();
  }

  override async resumeModel(): Promise<void> {
    // A model that was never enabled stays off after a resume.
    if (this.enabled) {
      await this.#agent.invoke_enable();
    }
  }

  /**
   * Null when the reply carries no data. WebAudioView asks one model after another and skips the
   * nulls.
   */
  async requestRealtimeData(contextId: string): Promise<Protocol.WebAudio.ContextRealtimeData | null> {
    return (await this.#agent.invoke_getRealtimeData({contextId})).realtimeData ?? null;
  }

  /** The browser doesn't tell which contexts a navigation ends, so it is asked to announce the living ones anew. */
  flushContexts(): void {
    // The reset comes before the enabling, so that what is announced anew meets listeners that are
    // already empty. It is sent even while the target is suspended.
    this.dispatchEventToListeners('ModelReset');
    // A suspended target has its agent off already, and resumeModel will enable it later. Enabling
    // it here would undo the suspension.
    if (this.enabled && !this.target().suspended()) {
      // Neither reply is awaited, so the order of sending is what counts: swapped, the pair would
      // leave the agent disabled.
      void this.#agent.invoke_disable();
      void this.#agent.invoke_enable();
    }
  }

  contextCreated({context}: Protocol.WebAudio.ContextCreatedEvent): void {
    this.dispatchEventToListeners('ContextCreated', context);
  }

  contextWillBeDestroyed({contextId}: Protocol.WebAudio.ContextWillBeDestroyedEvent): void {
    this.dispatchEventToListeners('ContextDestroyed', contextId);
  }

  contextChanged({context}: Protocol.WebAudio.ContextChangedEvent): void {
    this.dispatchEventToListeners('ContextChanged', context);
  }

  audioListenerCreated({listener}: Protocol.WebAudio.AudioListenerCreatedEvent): void {
    this.dispatchEventToListeners('AudioListenerCreated', listener);
  }

  /**
   * Passed on whole, because a listener needs the contextId to find the graph and the listenerId
   * to find the entry in it.
   */
  audioListenerWillBeDestroyed(event: Protocol.WebAudio.AudioListenerWillBeDestroyedEvent): void {
    this.dispatchEventToListeners('AudioListenerWillBeDestroyed', event);
  }

  audioNodeCreated({node}: Protocol.WebAudio.AudioNodeCreatedEvent): void {
    this.dispatchEventToListeners('AudioNodeCreated', node);
  }

  audioNodeWillBeDestroyed(event: Protocol.WebAudio.AudioNodeWillBeDestroyedEvent): void {
    this.dispatchEventToListeners('AudioNodeWillBeDestroyed', event);
  }

  audioParamCreated({param}: Protocol.WebAudio.AudioParamCreatedEvent): void {
    this.dispatchEventToListeners('AudioParamCreated', param);
  }

  audioParamWillBeDestroyed(event: Protocol.WebAudio.AudioParamWillBeDestroyedEvent): void {
    this.dispatchEventToListeners('AudioParamWillBeDestroyed', event);
  }

  nodesConnected(event: Protocol.WebAudio.NodesConnectedEvent): void {
    this.dispatchEventToListeners('NodesConnected', event);
  }

  nodesDisconnected(event: Protocol.WebAudio.NodesDisconnectedEvent): void {
    this.dispatchEventToListeners('NodesDisconnected', event);
  }

  nodeParamConnected(event: Protocol.WebAudio.NodeParamConnectedEvent): void {
    this.dispatchEventToListeners('NodeParamConnected', event);
  }

  nodeParamDisconnected(event: Protocol.WebAudio.NodeParamDisconnectedEvent): void {
    this.dispatchEventToListeners('NodeParamDisconnected', event);
  }
}

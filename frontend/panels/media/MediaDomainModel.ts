import type {MediaDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

export interface EventTypes {
  PlayersCreated: Protocol.Media.PlayerId[];
  PlayerPropertiesChanged: Protocol.Media.PlayerPropertiesChangedEvent;
  PlayerEventsAdded: Protocol.Media.PlayerEventsAddedEvent;
  PlayerMessagesLogged: Protocol.Media.PlayerMessagesLoggedEvent;
  PlayerErrorsRaised: Protocol.Media.PlayerErrorsRaisedEvent;
  /** How late it is on the clock of the events, in seconds. Follows the events from before the model was enabled. */
  TimeReported: number;
}

/** Announces a page's media players and what they report. A browser reports everything once, after `Media.enable`. */
export class MediaDomainModel extends SDKModel<EventTypes> implements MediaDispatcher {
  static readonly modelName = 'MediaDomainModel';
  readonly #agent = this.target().mediaAgent();
  #enabled = false;

  constructor(target: Target) {
    super(target);
    target.registerMediaDispatcher(this);
  }

  /** To be called before the models are observed. */
  static ensureRegistered(): void {
    SDKModel.register(MediaDomainModel, {capabilities: Capability.DOM | Capability.MEDIA, autostart: false});
  }

  ensureEnabled(): void {
    this.#enabled = true;
    void this.#agent.invoke_enable();
    void this.#reportTime();
  }

  async #reportTime(): Promise<void> {
    const agent = this.target().performanceAgent();
    // Stays on, because the performance monitor may have begun to use it meanwhile. A busy page answers `getMetrics` before
    // earlier commands.
    await agent.invoke_enable({});
    const {metrics} = await agent.invoke_getMetrics();
    const time = metrics?.find(({name}) => name === 'Timestamp');
    if (time) {
      this.dispatchEventToListeners('TimeReported', time.value);
    }
  }

  override async resumeModel(): Promise<void> {
    if (this.#enabled) {
      await this.#agent.invoke_enable();
    }
  }

  playersCreated({players}: Protocol.Media.PlayersCreatedEvent): void {
    this.dispatchEventToListeners('PlayersCreated', players);
  }

  /** Newer browsers send this instead of `playersCreated`. */
  playerCreated({player}: Protocol.Media.PlayerCreatedEvent): void {
    this.dispatchEventToListeners('PlayersCreated', [player.playerId]);
  }

  playerPropertiesChanged(event: Protocol.Media.PlayerPropertiesChangedEvent): void {
    this.dispatchEventToListeners('PlayerPropertiesChanged', event);
  }

  playerEventsAdded(event: Protocol.Media.PlayerEventsAddedEvent): void {
    this.dispatchEventToListeners('PlayerEventsAdded', event);
  }

  playerMessagesLogged(event: Protocol.Media.PlayerMessagesLoggedEvent): void {
    this.dispatchEventToListeners('PlayerMessagesLogged', event);
  }

  playerErrorsRaised(event: Protocol.Media.PlayerErrorsRaisedEvent): void {
    this.dispatchEventToListeners('PlayerErrorsRaised', event);
  }
}

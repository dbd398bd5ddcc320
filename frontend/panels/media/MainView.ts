/*
 * Keeps one record and one set of tabs per media player and routes what `MediaDomainModel`
 * announces to them and to the sidebar. Listening begins when the panel is first shown, and
 * listeners go on before the models are enabled. From then on `#onPlayerCreated` adds to
 * `#players` and `#removePlayer` takes away; events, messages and errors of a player that is not
 * in the map are dropped. The sidebar gets this view as its owner, whose methods select, hide or
 * export a player. The main area holds either one player's tabs or the empty state.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {downloadBlob} from '#ui/legacy/dom/downloadBlob.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {PanelWithSidebar} from '#ui/legacy/views/Panel.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {type EventTypes, MediaDomainModel} from './MediaDomainModel.ts';
import {PlayerDetailTabs} from './PlayerDetailTabs.ts';
import {PlayerRecord} from './PlayerRecord.ts';
import {PlayerSidebar, type PlayerSidebarOwner} from './PlayerSidebar.ts';

const UIStrings = {
  noMediaPlayer: 'No media player',
  mediaPlayerDescription: 'Play sound or video on the page to see what its player reports.',
  noPlayerDetailsSelected: 'No player selected',
  selectToViewDetails: 'Select a player to see its properties, events and messages.',
} as const;
const str_ = i18n.registerUIStrings('panels/media/MainView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SCOPED = {scoped: true};

/**
 * The record is what `exportPlayerData` writes, the tabs are what the main area shows. Both are
 * fed as reports come in, whether or not the player is selected.
 */
interface ListedPlayer {
  record: PlayerRecord;
  details: PlayerDetailTabs;
}

/** The media players of the inspected page: a list, and all that the selected one has reported. */
export class MainView extends PanelWithSidebar implements SDKModelObserver<MediaDomainModel>, PlayerSidebarOwner {
  readonly #players = new Map<string, ListedPlayer>();
  /** Players that the user has hidden. They stay hidden when the browser announces them again. */
  readonly #deletedPlayers = new Set<string>();
  readonly #sidebar = new PlayerSidebar(this);
  readonly #emptyState = new EmptyWidget('', '');
  /**
   * Null while the empty state fills the main area.
   */
  #selectedPlayer: string | null = null;
  /** The browser reports everything once, so what comes while the panel is hidden counts as well. */
  #isListening = false;

  constructor() {
    super('media');
    this.#sidebar.show(this.panelSidebarElement());
    this.splitWidget().hideSidebar();
    this.#emptyState.appendLink(documentationAddress('media'));
    this.#showEmptyState();
    MediaDomainModel.ensureRegistered();
    // A model passed to `modelAdded` before the first show is left alone there; `wasShown` makes
    // up for it.
    TargetManager.instance().observeModels(MediaDomainModel, this, SCOPED);
  }

  override wasShown(): void {
    super.wasShown();
    if (!this.#isListening) {
      this.#isListening = true;
      this.#listen();
      // Catches up on models that were added before; later ones are enabled by `modelAdded`.
      TargetManager.instance().models(MediaDomainModel, SCOPED).forEach(this.modelAdded, this);
    }
  }

  modelAdded(model: MediaDomainModel): void {
    if (this.#isListening) {
      model.ensureEnabled();
    }
  }

  /**
   * Players stay listed when their model goes; a navigation or the user removes them.
   */
  modelRemoved(): void {}

  #listen(): void {
    // Ties the type of the data to the event name, so that the handlers below need no casts.
    const on = <Name extends keyof EventTypes>(name: Name, handle: (data: EventTypes[Name]) => void) =>
      TargetManager.instance().addModelListener(
        MediaDomainModel,
        name,
        ({data}) => handle(data as EventTypes[Name]),
        this,
        SCOPED,
      );
    on('PlayersCreated', playerIds => playerIds.forEach(this.#onPlayerCreated, this));
    on('PlayerPropertiesChanged', ({playerId, properties}) => {
      for (const property of properties) {
        this.#onProperty(playerId, property);
      }
    });
    on('PlayerEventsAdded', ({playerId, events}) => {
      // A batch holds what several threads of the browser have noted, one after the other.
      for (const event of events.toSorted((a, b) => a.timestamp - b.timestamp)) {
        this.#onEvent(playerId, event);
      }
    });
    on('TimeReported', timestamp => {
      // The report names no player, so it goes to all that are listed.
      for (const {details} of this.#players.values()) {
        details.onTime(timestamp);
      }
    });
    on('PlayerMessagesLogged', ({playerId, messages}) => {
      for (const message of messages) {
        this.#onMessage(playerId, message);
      }
    });
    on('PlayerErrorsRaised', ({playerId, errors}) => {
      for (const error of errors) {
        this.#onError(playerId, error);
      }
    });
    // A navigation of the outermost frame empties the list, while one in an iframe leaves it
    // alone. The ids in `#deletedPlayers` are kept.
    TargetManager.instance().addModelListener(
      ResourceTreeModel,
      'PrimaryPageChanged',
      ({data: {frame, type}}) => {
        // A page from the back/forward cache has announced its players already.
        if (type === 'Navigation' && frame.isOutermostFrame() && !frame.backForwardCacheDetails.restoredFromCache) {
          // Iterates over a copy of the keys, as `#removePlayer` deletes from the map.
          [...this.#players.keys()].forEach(this.#removePlayer, this);
        }
      },
      this,
      SCOPED,
    );
  }

  #onPlayerCreated(playerId: string): void {
    // The same player may be announced more than once, and a second entry would replace its record
    // and tabs with empty ones.
    if (this.#players.has(playerId) || this.#deletedPlayers.has(playerId)) {
      return;
    }
    this.splitWidget().showBoth();
    this.#sidebar.addMediaElementItem(playerId);
    this.#players.set(playerId, {record: new PlayerRecord(), details: new PlayerDetailTabs()});
    // The first player changes the text from no player to none selected. For later ones this must
    // not run, because it would clear the selection and put the user's open tabs away.
    if (this.#players.size === 1) {
      this.#showEmptyState();
    }
  }

  #onProperty(playerId: string, property: Protocol.Media.PlayerProperty): void {
    const player = this.#players.get(playerId);
    this.#sidebar.onProperty(playerId, property);
    player?.record.onProperty(property);
    player?.details.onProperty(property);
  }

  #onEvent(playerId: string, event: Protocol.Media.PlayerEvent): void {
    const player = this.#players.get(playerId);
    if (player) {
      // The record turns the raw event into the recorded form that the sidebar and the tabs take,
      // so it has to go first.
      const recorded = player.record.onEvent(event);
      this.#sidebar.onEvent(playerId, recorded);
      player.details.onEvent(recorded);
    }
  }

  #onMessage(playerId: string, message: Protocol.Media.PlayerMessage): void {
    const player = this.#players.get(playerId);
    player?.record.onMessage(message);
    player?.details.onMessage(message);
  }

  #onError(playerId: string, error: Protocol.Media.PlayerError): void {
    const player = this.#players.get(playerId);
    player?.record.onError(error);
    player?.details.onError(error);
  }

  renderMainPanel(playerId: string): void {
    const player = this.#players.get(playerId);
    if (player) {
      this.#selectedPlayer = playerId;
      this.#showInMainArea(player.details);
    }
  }

  markPlayerForDeletion(playerId: string): void {
    // Without this the player would come back with the browser's next announcement of it.
    this.#deletedPlayers.add(playerId);
    this.#removePlayer(playerId);
  }

  #removePlayer(playerId: string): void {
    this.#players.delete(playerId);
    this.#sidebar.deletePlayer(playerId);
    if (!this.#players.size) {
      this.splitWidget().hideSidebar();
    }
    // Removing a player that is neither selected nor the last leaves the main area as it is.
    if (!this.#players.size || this.#selectedPlayer === playerId) {
      this.#showEmptyState();
    }
  }

  markOtherPlayersForDeletion(playerId: string): void {
    for (const id of [...this.#players.keys()].filter(id => id !== playerId)) {
      this.markPlayerForDeletion(id);
    }
  }

  exportPlayerData(playerId: string): void {
    const player = this.#players.get(playerId);
    if (!player) {
      throw new Error('Unable to find player');
    }
    const text = JSON.stringify(player.record.export(), null, 2);
    downloadBlob(`${playerId}.json`, new Blob([text], {type: 'application/octet-stream'}));
  }

  #showInMainArea(widget: Widget): void {
    // Detaches the widget shown so far without discarding it: a player's tabs stay in `#players`,
    // take further reports and can be shown again.
    Widget.get(this.mainElement())?.detachChildWidgets();
    widget.show(this.mainElement());
  }

  #showEmptyState(): void {
    const hasPlayers = this.#players.size > 0;
    this.#selectedPlayer = null;
    this.#emptyState.header = i18nString(hasPlayers ? UIStrings.noPlayerDetailsSelected : UIStrings.noMediaPlayer);
    this.#emptyState.text = i18nString(hasPlayers ? UIStrings.selectToViewDetails : UIStrings.mediaPlayerDescription);
    this.#showInMainArea(this.#emptyState);
  }
}

/*
 * Lists the players as buttons and keeps their titles and icons up to date. addMediaElementItem
 * must come first for a player, since it creates the entry that the other methods find by the
 * player's id; reports for an unknown id are ignored. Properties supply the title of the frame,
 * and events supply the title of the player and the icon. Clicks and menu commands are passed to
 * the owner by id, so the list itself neither renders, hides nor exports a player.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RecordedEvent} from './PlayerRecord.ts';
import styles from './playersList.css?inline';

const UIStrings = {
  players: 'Players',
  hidePlayer: 'Hide player',
  hideAllOthers: 'Hide all others',
  savePlayerInfo: 'Save player info',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlayerSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A title of this length or less is ignored.
 */
const MIN_LENGTH = 1;
/**
 * Titles of this length or more are cut, and the result has exactly this length, dots included.
 */
const MAX_LENGTH = 20;

/**
 * Partial makes a lookup possibly undefined: an event that isn't listed here leaves the icon as it
 * is.
 */
const ICONS: Partial<Record<string, string>> = {
  kPlay: 'play',
  kPause: 'pause',
  kEnded: 'pause',
  kWebMediaPlayerDestroyed: 'cross',
};

/** What the list asks of the panel. Players are named by their ids. */
export interface PlayerSidebarOwner {
  renderMainPanel(playerId: string): void;
  markPlayerForDeletion(playerId: string): void;
  markOtherPlayersForDeletion(playerId: string): void;
  exportPlayerData(playerId: string): void;
}

interface Entry {
  element: HTMLElement;
  icon: Icon;
  frameTitle: HTMLElement;
  playerTitle: HTMLElement;
  /** Until the frame has told its title, its host name stands for it. */
  hasFrameTitle: boolean;
}

/** The players in the order in which they came, with their titles and whether they play. */
export class PlayerSidebar extends VBox {
  readonly #owner: PlayerSidebarOwner;
  readonly #entries = new Map<string, Entry>();
  #selectedEntry: Entry | null = null;

  constructor(owner: PlayerSidebarOwner) {
    super(true);
    this.#owner = owner;
    this.registerRequiredCSS(styles);
    this.contentElement.createChild('div', 'player-entry-header').textContent = i18nString(UIStrings.players);
  }

  /**
   * The entry starts with the pause icon and fixed texts as titles, which stay until a usable
   * title is reported.
   */
  addMediaElementItem(playerId: string): void {
    const element = this.contentElement.createChild('button', 'player-entry-row');
    element.setAttribute('jslog', `${VisualLogging.item('player').track({click: true})}`);
    const icon = Icon.create('pause', 'media-player');
    element.append(icon);
    const frameTitle = element.createChild('div', 'player-entry-frame-title');
    frameTitle.textContent = 'FrameTitle';
    const playerTitle = element.createChild('div', 'player-entry-player-title');
    playerTitle.textContent = 'PlayerTitle';
    const entry = {element, icon, frameTitle, playerTitle, hasFrameTitle: false};
    this.#entries.set(playerId, entry);

    element.addEventListener('click', () => {
      this.#owner.renderMainPanel(playerId);
      this.#select(entry);
    });
    element.addEventListener('contextmenu', event => this.#showMenu(event, playerId));
  }

  deletePlayer(playerId: string): void {
    this.#entries.get(playerId)?.element.remove();
    this.#entries.delete(playerId);
  }

  /**
   * Clears the previous entry before marking the new one, so that a second click on the selected
   * entry leaves it marked.
   */
  #select(entry: Entry): void {
    this.#selectedEntry?.element.classList.remove('selected', 'force-white-icons');
    this.#selectedEntry?.element.removeAttribute('aria-current');
    entry.element.classList.add('selected', 'force-white-icons');
    entry.element.setAttribute('aria-current', 'true');
    this.#selectedEntry = entry;
  }

  #showMenu(event: Event, playerId: string): void {
    const menu = new ContextMenu(event);
    // The third item of each tuple is the name of an owner method. The const assertion keeps these
    // names as literal types, so the compiler checks the call below against PlayerSidebarOwner.
    for (const [label, jslogContext, operation] of [
      [UIStrings.hidePlayer, 'hide-player', 'markPlayerForDeletion'],
      [UIStrings.hideAllOthers, 'hide-all-others', 'markOtherPlayersForDeletion'],
      [UIStrings.savePlayerInfo, 'save-player-info', 'exportPlayerData'],
    ] as const) {
      menu.headerSection().appendItem(i18nString(label), () => this.#owner[operation](playerId), {jslogContext});
    }
    void menu.show();
  }

  onProperty(playerId: string, {name, value}: Protocol.Media.PlayerProperty): void {
    const entry = this.#entries.get(playerId);
    if (!entry) {
      return;
    }
    if (name === 'kFrameTitle' && value) {
      // A title that is too short is not set, and it must not reset the flag either, or the next
      // URL would replace a good title with a host name.
      entry.hasFrameTitle = setTitle(entry.frameTitle, value) || entry.hasFrameTitle;
    } else if (name === 'kFrameUrl' && !entry.hasFrameTitle) {
      // An address that can't be parsed gives an empty host name, which setTitle ignores, so the
      // current text stays.
      setTitle(entry.frameTitle, URL.parse(value)?.hostname ?? '');
    }
  }

  onEvent(playerId: string, {event = '', value}: RecordedEvent): void {
    const entry = this.#entries.get(playerId);
    if (!entry) {
      return;
    }
    // An object here means that the event's value was JSON. The last part of the path becomes the
    // title: 'media/clip.mp4' gives 'clip.mp4', and a path that ends in a slash gives an empty
    // title, which is ignored.
    if (event === 'kLoad' && typeof value === 'object') {
      setTitle(entry.playerTitle, String(value.url).split('/').at(-1) ?? '');
    }
    const iconName = ICONS[event];
    if (iconName) {
      entry.icon.name = iconName;
    }
  }
}

/** Cuts a long title; one that is too short says nothing and is ignored. */
function setTitle(element: HTMLElement, title: string): boolean {
  if (title.length <= MIN_LENGTH) {
    return false;
  }
  // A title of 25 characters becomes its first 17 and three dots, 20 in all. The tooltip keeps the
  // full title.
  element.textContent = title.length >= MAX_LENGTH ? `${title.slice(0, MAX_LENGTH - 3)}...` : title;
  element.title = title;
  return true;
}

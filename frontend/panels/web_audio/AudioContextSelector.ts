/*
 * Keeps a list of audio contexts and shows it as a drop-down in a toolbar. Announcements change
 * the list, and the selection runs through the drop-down, which calls back into `itemSelected`;
 * there the context is stored, the title set and listeners told. Contexts are matched by id
 * throughout, because each announcement brings a new object. A reset empties the list but
 * remembers the selected id, so that the choice can be restored.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {SoftDropDown, type SoftDropDownDelegate} from '#ui/legacy/menus/SoftDropDown.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import styles from './audioContextSelector.css?inline';

const UIStrings = {
  noRecordings: '(no recordings)',
  audioContextS: 'Audio context: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/web_audio/AudioContextSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type AudioContext = Protocol.WebAudio.BaseAudioContext;

const ROW_HEIGHT = 36;
const MAX_TITLE_LENGTH = 100;
/**
 * Counted from the end of the id.
 */
const SHOWN_ID_LENGTH = 6;

export interface EventTypes {
  /** Also sent when properties of the selected context change. */
  ContextSelected: AudioContext;
}

/** Lists the audio contexts in a drop-down and selects the first that comes. */
export class AudioContextSelector extends ObjectWrapper<EventTypes> implements SoftDropDownDelegate<AudioContext> {
  readonly #placeholderText = i18nString(UIStrings.noRecordings);
  readonly #items = new ListModel<AudioContext>();
  /**
   * The field order matters: the drop-down needs the list, and the toolbar item needs the element
   * of the drop-down.
   */
  readonly #dropDown = new SoftDropDown(this.#items, this, 'audio-context');
  readonly #toolbarItem = new ToolbarItem(this.#dropDown.element);
  #selectedContext: AudioContext | null = null;
  /** Selected again when it comes back: after a reset the browser announces all living contexts again. */
  #selectedBeforeReset?: string;

  constructor() {
    super();
    this.#dropDown.setPlaceholderText(this.#placeholderText);
    this.#dropDown.setRowHeight(ROW_HEIGHT);
    this.#toolbarItem.element.classList.add('toolbar-has-dropdown');
    this.#items.addEventListener('ItemsReplaced', () => this.#listChanged());
    // The list starts empty and has sent no event yet, so the disabled state and the placeholder
    // title are set by hand.
    this.#listChanged();
  }

  toolbarItem(): ToolbarItem {
    return this.#toolbarItem;
  }

  selectedContext(): AudioContext | null {
    return this.#selectedContext;
  }

  /**
   * Only an empty list sets the title here; otherwise it comes from the selected item.
   */
  #listChanged(): void {
    this.#toolbarItem.setEnabled(this.#items.length > 0);
    if (!this.#items.length) {
      this.#setTitle(this.#placeholderText);
    }
  }

  #setTitle(title: string): void {
    this.#toolbarItem.setTitle(i18nString(UIStrings.audioContextS, {PH1: title}));
  }

  /**
   * Gives -1 for an id that isn't listed.
   */
  #indexOf(contextId: string): number {
    return this.#items.findIndex(context => context.contextId === contextId);
  }

  /** A context that is listed already was only announced again. */
  contextCreated(context: AudioContext): void {
    if (this.#indexOf(context.contextId) >= 0) {
      this.contextChanged(context);
      return;
    }
    // Inserted before it is selected, so that the drop-down already knows the item. The length of
    // 1 below therefore means that the list was empty.
    this.#items.insert(this.#items.length, context);
    if (this.#items.length === 1 || context.contextId === this.#selectedBeforeReset) {
      this.#dropDown.selectItem(context);
    }
  }

  contextDestroyed(contextId: string): void {
    // An unknown id is ignored.
    const index = this.#indexOf(contextId);
    if (index >= 0) {
      this.#items.remove(index);
    }
  }

  contextChanged(context: AudioContext): void {
    const index = this.#indexOf(context.contextId);
    if (index < 0) {
      return;
    }
    // The listed object is swapped for the new one, so the selection must be renewed with it. That
    // also sends `ContextSelected` again, which is how listeners learn of changed properties.
    this.#items.replace(index, context);
    if (this.#selectedContext?.contextId === context.contextId) {
      this.#dropDown.selectItem(context);
    }
  }

  reset(): void {
    // Just the id is kept, since the context comes back as another object.
    this.#selectedBeforeReset = this.#selectedContext?.contextId;
    this.#items.replaceAll([]);
  }

  // What the drop-down asks

  titleFor({contextType, contextId}: AudioContext): string {
    // The id `abcdefgh` of a realtime context gives `realtime (cdefgh)`; an id of six characters
    // or fewer appears whole.
    return `${contextType} (${contextId.slice(-SHOWN_ID_LENGTH)})`;
  }

  /**
   * Each item has its own shadow root, which keeps the styles of the drop-down's rows to
   * themselves.
   */
  createElementForItem(context: AudioContext): Element {
    const element = document.createElement('div');
    const title = createShadowRootWithCoreStyles(element, {cssFile: styles}).createChild('div', 'title');
    title.textContent = trimEndWithMaxLength(this.titleFor(context), MAX_TITLE_LENGTH);
    return element;
  }

  isItemSelectable(): boolean {
    return true;
  }

  itemSelected(context: AudioContext | null): void {
    // Null leaves the last context and the title as they are, and sends no event.
    if (context) {
      this.#selectedContext = context;
      this.#setTitle(this.titleFor(context));
      this.dispatchEventToListeners('ContextSelected', context);
    }
  }

  highlightedItemChanged(
    _from: AudioContext | null,
    _to: AudioContext | null,
    fromElement: Element | null,
    toElement: Element | null,
  ): void {
    // Either element can be null, when there was no highlighted item before or there is none now.
    fromElement?.classList.remove('highlighted');
    toElement?.classList.add('highlighted');
  }
}

/*
 * Builds the toolbar above the picture: history buttons, reload, an address field, a switch
 * between mouse and touch, and a progress element driven by a ProgressTracker. The history is
 * fetched at construction, after navigation events and after the user's own steps; each successful
 * answer replaces the stored entries and refreshes buttons and address together. Clicks and the
 * Enter key go to the resource tree model, while the focus and the input kind are left to the
 * owner. Without that model the bar is still built, but its buttons do nothing.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ProgressTracker} from './ProgressTracker.ts';

const UIStrings = {
  back: 'back',
  forward: 'forward',
  reload: 'reload',
  addressBar: 'Address bar',
  useMouse: 'Use mouse',
  useTouch: 'Use touch',
} as const;
const str_ = i18n.registerUIStrings('panels/screencast/NavigationBar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const HTTP_REGEX = /^http:\/\/(.+)/;
const SCHEME_REGEX = /^(https?|about|vavezo):/;

export interface NavigationBarOwner {
  focusPage(): void;
  /** Switches between touch and mouse input. Returns whether that was possible. */
  selectTouchInput(useTouch: boolean): boolean;
}

/** Leads the page through its history and to new addresses, and shows how far it has loaded. */
export class NavigationBar {
  readonly element = document.createElement('div');
  readonly #owner: NavigationBarOwner;
  readonly #resourceTreeModel: ResourceTreeModel | null;
  readonly #addressField: HTMLInputElement;
  readonly #back: HTMLButtonElement;
  readonly #forward: HTMLButtonElement;
  readonly #useMouse: HTMLButtonElement;
  readonly #useTouch: HTMLButtonElement;
  /**
   * Position of the shown page in the entries below. Both are replaced together, so the index fits
   * the list.
   */
  #historyIndex = 0;
  #historyEntries: readonly Protocol.Page.NavigationEntry[] = [];
  /**
   * False when the page has refused to tell its history, as it may during a navigation. It is asked again after the
   * load.
   */
  #isHistoryCurrent = false;

  constructor(target: Target, owner: NavigationBarOwner) {
    this.#owner = owner;
    this.#resourceTreeModel = target.model(ResourceTreeModel);
    this.element.className = 'screencast-navigation';
    this.element.setAttribute('jslog', `${VisualLogging.toolbar()}`);

    this.#back = this.#addButton(UIStrings.back, 'arrow-back', 'back', () => this.#navigateInHistory(-1));
    this.#forward = this.#addButton(UIStrings.forward, 'arrow-forward', 'forward', () => this.#navigateInHistory(1));
    // Nothing is known of the history yet. The first answer decides about both buttons.
    this.#back.disabled = true;
    this.#forward.disabled = true;
    this.#addButton(UIStrings.reload, 'refresh', 'reload', () => void this.#resourceTreeModel?.reloadPage());

    this.#addressField = this.element.createChild('input') as HTMLInputElement;
    this.#addressField.type = 'text';
    this.#addressField.spellcheck = false;
    ARIAUtils.setLabel(this.#addressField, i18nString(UIStrings.addressBar));
    this.#addressField.setAttribute('jslog', `${VisualLogging.textField('url').track({change: true})}`);
    this.#addressField.addEventListener('keyup', event => this.#onKeyUp(event), true);

    this.#useMouse = this.#addButton(UIStrings.useMouse, 'mouse', 'mouse', () => this.#selectTouchInput(false));
    this.#useTouch = this.#addButton(UIStrings.useTouch, 'touch-app', 'touch', () => this.#selectTouchInput(true));
    // The disabled button of this pair marks the input kind in use, so the bar starts with the
    // mouse.
    this.#useMouse.disabled = true;
    for (const button of [this.#useMouse, this.#useTouch]) {
      button.classList.add('input-kind');
    }
    const progress = this.element.createChild('div', 'progress');
    // No reference is kept, as the tracker works through the listeners that it adds to the models.
    new ProgressTracker(this.#resourceTreeModel, target.model(NetworkManager), progress);

    if (this.#resourceTreeModel) {
      void this.#requestHistory();
      this.#resourceTreeModel.addEventListener('PrimaryPageChanged', () => void this.#requestHistory());
      this.#resourceTreeModel.addEventListener('CachedResourcesLoaded', () => void this.#requestHistory());
      this.#resourceTreeModel.addEventListener('Load', () => {
        if (!this.#isHistoryCurrent) {
          void this.#requestHistory();
        }
      });
    }
  }

  /**
   * The state of the button is the only record of the input kind. The view reads it to restore
   * touch emulation when it casts again.
   */
  get usesTouch(): boolean {
    return this.#useTouch.disabled;
  }

  #addButton(label: string, iconName: string, jslogContext: string, onClick: () => void): HTMLButtonElement {
    const button = this.element.createChild('button', 'navigation') as HTMLButtonElement;
    button.append(Icon.create(iconName));
    ARIAUtils.setLabel(button, i18nString(label));
    Tooltip.install(button, i18nString(label));
    button.setAttribute('jslog', `${VisualLogging.action(jslogContext).track({click: true})}`);
    // The model is checked at the click, so no handler runs for a target without a resource tree.
    button.addEventListener('click', () => this.#resourceTreeModel && onClick());
    return button;
  }

  focusAddress(): void {
    this.#addressField.focus();
    this.#addressField.select();
  }

  #selectTouchInput(useTouch: boolean): void {
    // The buttons change only if the owner agrees. After a refusal they still show the kind that
    // is in use.
    if (this.#owner.selectTouchInput(useTouch)) {
      this.#useTouch.disabled = useTouch;
      this.#useMouse.disabled = !useTouch;
    }
  }

  #navigateInHistory(offset: number): void {
    // Beyond either end this is undefined, as with index 0 and offset -1, and nothing happens.
    const entry = this.#historyEntries[this.#historyIndex + offset];
    if (entry) {
      this.#resourceTreeModel?.navigateToHistoryEntry(entry);
      void this.#requestHistory();
    }
  }

  #onKeyUp(event: KeyboardEvent): void {
    const address = this.#addressField.value;
    if (event.key === 'Enter' && address) {
      void this.#resourceTreeModel?.navigate(SCHEME_REGEX.test(address) ? address : `http://${address}`);
      this.#owner.focusPage();
    }
  }

  async #requestHistory(): Promise<void> {
    // Cleared before the wait, so that a load which comes before the answer asks again.
    this.#isHistoryCurrent = false;
    const history = await this.#resourceTreeModel?.navigationHistory();
    if (!history) {
      return;
    }
    this.#isHistoryCurrent = true;
    const {currentIndex, entries} = history;
    this.#historyIndex = currentIndex;
    this.#historyEntries = entries;
    // With two entries and index 1, back is enabled and forward is not. With a single entry both
    // are disabled.
    this.#back.disabled = currentIndex === 0;
    this.#forward.disabled = currentIndex === entries.length - 1;
    const url = entries[currentIndex].url.replace(HTTP_REGEX, '$1');
    // The host gets the address with its escapes, and before decoding, which may throw.
    InspectorFrontendHostInstance.inspectedURLChanged(url);
    try {
      this.#addressField.value = decodeURI(url);
    } catch {
      // The address has escapes that are no UTF-8; the field keeps what it shows.
    }
  }
}

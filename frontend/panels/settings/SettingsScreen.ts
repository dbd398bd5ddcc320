import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {keepWelcomePage} from '#panels/rn_welcome/forward/keepWelcomePage.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import type {TabEventData} from '#ui/legacy/layout/TabbedPane.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import type {TabbedLocation} from '#ui/legacy/views/TabbedLocation.ts';
import type {ViewLocationResolver} from '#ui/legacy/views/ViewLocation.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {KeybindsSettingsTab} from './KeybindsSettingsTab.ts';
import styles from './settingsScreen.css?inline';

const UIStrings = {settings: 'Settings'} as const;
const str_ = i18n.registerUIStrings('panels/settings/SettingsScreen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const LOCATION = 'settings-view';
const SHORTCUTS = 'keybinds';

let screenInstance: SettingsScreen | undefined;

/** All that can be set, in a dialog over the whole inspector. Its tabs are the views registered at "settings-view". */
export class SettingsScreen extends VBox implements ViewLocationResolver {
  readonly #tabbedLocation: TabbedLocation;
  #shortcutsTab?: KeybindsSettingsTab;
  /** The next tab that the user selects counts as shown, even if it is the one that was selected before. */
  #reportTabOnReveal = false;

  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('settings-window-main', 'vbox');

    const header = document.createElement('div');
    const title = createShadowRootWithCoreStyles(header, {cssFile: styles}).createChild('div', 'settings-window-title');
    ARIAUtils.markAsHeading(title, 1);
    title.textContent = i18nString(UIStrings.settings);

    const manager = ViewManager.instance();
    this.#tabbedLocation = manager.createTabbedLocation(() => SettingsScreen.revealSettingsScreen(), LOCATION);
    const tabbedPane = this.#tabbedLocation.tabbedPane();
    tabbedPane.registerRequiredCSS(styles);
    tabbedPane.headerElement().prepend(header);
    tabbedPane.setShrinkableTabs(false);
    tabbedPane.makeVerticalTabLayout();

    void manager
      .viewsForLocation(LOCATION)
      .find(view => view.viewId() === SHORTCUTS)
      ?.widget()
      .then(widget => {
        this.#shortcutsTab = widget as KeybindsSettingsTab;
      });
    tabbedPane.show(this.contentElement);
    tabbedPane.selectTab('preferences');
    tabbedPane.addEventListener('TabInvoked', this.#tabInvoked, this);
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): SettingsScreen {
    if (!screenInstance || forceNew) {
      screenInstance = new SettingsScreen();
    }
    return screenInstance;
  }

  static revealSettingsScreen(): SettingsScreen {
    const screen = SettingsScreen.instance();
    if (screen.isShowing()) {
      return screen;
    }
    screen.#reportTabOnReveal = true;
    const dialog = new Dialog(i18nString(UIStrings.settings), 'settings');
    dialog.contentElement.removeAttribute('aria-modal');
    dialog.contentElement.tabIndex = -1;
    dialog.addCloseButton();
    dialog.setOutsideClickCallback(() => {});
    dialog.setPointerEventsBehavior('PierceGlassPane');
    dialog.setOutsideTabIndexBehavior('PreserveMainViewTabIndex');
    dialog.setMarginBehavior('NoMargin');
    // It fills the view to its corners.
    dialog.contentElement.style.borderRadius = '0';
    dialog.setEscapeKeyCallback(event => screen.#onEscapeKeyPressed(event));
    dialog.addEventListener('hidden', () => keepWelcomePage('settings', false));
    screen.show(dialog.contentElement);
    dialog.show();
    keepWelcomePage('settings', true);
    return screen;
  }

  /** Opens the tab of the given view. Completes when the focus is there. */
  static async showSettingsScreen({
    name = 'preferences',
    focusTabHeader = false,
  }: {
    name?: string;
    focusTabHeader?: boolean;
  } = {}): Promise<void> {
    const screen = SettingsScreen.revealSettingsScreen();
    screen.selectTab(name);
    const tabbedPane = screen.#tabbedLocation.tabbedPane();
    await tabbedPane.waitForTabElementUpdate();
    if (focusTabHeader) {
      tabbedPane.focusSelectedTabHeader();
    } else {
      tabbedPane.focus();
    }
  }

  resolveLocation(_name: string): TabbedLocation {
    return this.#tabbedLocation;
  }

  selectTab(viewId: string): void {
    this.#tabbedLocation.tabbedPane().selectTab(viewId, true);
  }

  #tabInvoked({data: {tabId, prevTabId, isUserGesture}}: EventTargetEvent<TabEventData>): void {
    if (isUserGesture && (this.#reportTabOnReveal || tabId !== prevTabId)) {
      this.#reportTabOnReveal = false;
      userMetrics.settingsPanelShown(tabId);
    }
  }

  #onEscapeKeyPressed(event: KeyboardEvent): void {
    if (this.#tabbedLocation.tabbedPane().selectedTabId === SHORTCUTS) {
      this.#shortcutsTab?.onEscapeKeyPressed(event);
    }
  }
}

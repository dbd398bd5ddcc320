/*
 * Supplies the toolbar's menu button and fills its menu with a dock row, page focus, the drawer
 * toggle, a submenu of tools and a help submenu. The filling asks the dock controller, the target
 * manager, the action registry and the inspector view for their present state, which decides what
 * is offered and how it is labelled. Choices flow back the same way: a dock button changes the
 * side in the dock controller and discards the menu, and a tool entry has the view manager show
 * its view. No copy of the dock side is kept here.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import {DockController, type DockState} from '#ui/legacy/views/DockController.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getRegisteredViewExtensions, type PreRegisteredView} from '#ui/legacy/views/ViewRegistration.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  customizeAndControlRorezuvu: 'Customize and control RorEzuvu',
  dockSide: 'Dock side',
  placementOfRorezuvuRelativeToThe: 'Placement of RorEzuvu relative to the page. ({PH1} to restore last position)',
  undockIntoSeparateWindow: 'Undock into separate window',
  dockToBottom: 'Dock to bottom',
  dockToRight: 'Dock to right',
  dockToLeft: 'Dock to left',
  focusDebuggee: 'Focus page',
  hideConsoleDrawer: 'Hide console drawer',
  showConsoleDrawer: 'Show console drawer',
  moreTools: 'More tools',
  help: 'Help',
  dockSideNaviation: 'Use left and right arrow keys to navigate the options',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/main/MainMenuItem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ISSUES = 'issues-pane';
/** Where usage records say that the issues were opened from. */
const ISSUES_OPENED_FROM_MAIN_MENU = 3;

/**
 * The order here is both the order on screen and the one the arrow keys follow. The titles are the
 * source strings and are translated when the row is built.
 */
const DOCK_BUTTONS: ReadonlyArray<{side: DockState; icon: string; context: string; title: string}> = [
  {
    side: 'undocked',
    icon: 'dock-window',
    context: 'current-dock-state-undock',
    title: UIStrings.undockIntoSeparateWindow,
  },
  {side: 'left', icon: 'dock-left', context: 'current-dock-state-left', title: UIStrings.dockToLeft},
  {side: 'bottom', icon: 'dock-bottom', context: 'current-dock-state-bottom', title: UIStrings.dockToBottom},
  {side: 'right', icon: 'dock-right', context: 'current-dock-state-right', title: UIStrings.dockToRight},
];

let itemInstance: MainMenuItem | undefined;

/** The button at the end of the main toolbar. Its menu is built anew each time it opens. */
export class MainMenuItem implements ToolbarItemProvider {
  readonly #item = new ToolbarMenuButton(
    contextMenu => this.#fillMenu(contextMenu),
    true,
    true,
    'main-menu',
    'dots-vertical',
  );

  constructor() {
    this.#item.element.classList.add('main-menu');
    this.#item.setTitle(i18nString(UIStrings.customizeAndControlRorezuvu));
  }

  /**
   * With forceNew the shared instance is replaced, but an item handed out earlier stays tied to
   * the old one.
   */
  static instance({forceNew = false}: {forceNew?: boolean} = {}): MainMenuItem {
    if (!itemInstance || forceNew) {
      itemInstance = new MainMenuItem();
    }
    return itemInstance;
  }

  item(): ToolbarItem {
    return this.#item;
  }

  #fillMenu(contextMenu: ContextMenu): void {
    const dockController = DockController.instance();
    // Where the window cannot dock, the row is left out altogether, so the first arrow key down
    // lands on an ordinary entry.
    if (dockController.canDock()) {
      contextMenu.headerSection().appendCustomItem(this.#dockSideRow(contextMenu), 'dock-side');
    }
    const section = contextMenu.defaultSection();
    const target = TargetManager.instance().primaryPageTarget();
    const canFocusPage = ActionRegistry.instance().hasAction('inspector-main.focus-debuggee');
    // Focusing the page makes sense only from a separate window. If there is no primary page
    // target, the optional call yields undefined, which differs from Type.FRAME, and the entry is
    // left out.
    if (canFocusPage && dockController.dockSide() === 'undocked' && target?.type() === Type.FRAME) {
      section.appendAction('inspector-main.focus-debuggee', i18nString(UIStrings.focusDebuggee));
    }
    const inspectorView = InspectorView.instance();
    if (inspectorView.hasDrawerTabs()) {
      // The action is the same in both cases and only its label follows the drawer. The label
      // needs no update later, because it is chosen while the menu is being filled.
      const label = inspectorView.drawerVisible() ? UIStrings.hideConsoleDrawer : UIStrings.showConsoleDrawer;
      section.appendAction('main.toggle-drawer', i18nString(label));
    }
    contextMenu.appendItemsAtLocation('mainMenu');

    const views = getRegisteredViewExtensions().filter(isTool);
    // Without this check a page that has no such views would get a submenu with nothing in it.
    if (views.length) {
      const moreTools = section.appendSubMenuItem(i18nString(UIStrings.moreTools), false, 'more-tools');
      // Sorting in place does not disturb the registered order, since filter has made a new array.
      // Titles are compared in the language of the interface, so 'Zebra' and 'Apples' come out as
      // Apples, Zebra.
      for (const view of views.sort((a, b) => a.title().localeCompare(b.title(), RorEzuvuLocale.instance().locale))) {
        moreTools.defaultSection().appendItem(view.title(), () => showTool(view.viewId()), {
          jslogContext: view.viewId(),
          isPreviewFeature: view.isPreviewFeature(),
        });
      }
    }

    const help = contextMenu.footerSection().appendSubMenuItem(i18nString(UIStrings.help), false, 'help');
    help.appendItemsAtLocation('mainMenuHelp');
  }

  /**
   * Builds the custom row with its label, its buttons and its own arrow key handling. The menu is
   * passed in so that a click on a button can close it.
   */
  #dockSideRow(contextMenu: ContextMenu): HTMLElement {
    const row = document.createElement('div');
    row.className = 'flex-auto flex-centered location-menu';
    // The value -1 lets code focus the row while keeping it out of the Tab order.
    row.tabIndex = -1;
    ARIAUtils.setLabel(row, `${i18nString(UIStrings.dockSide)} ${i18nString(UIStrings.dockSideNaviation)}`);
    row.setAttribute('jslog', `${VisualLogging.item('dock-side').track({keydown: 'ArrowDown|ArrowLeft|ArrowRight'})}`);
    const title = row.createChild('span', 'dockside-title');
    title.textContent = i18nString(UIStrings.dockSide);
    // An action without a shortcut gives an empty string, so that the placeholder in the tooltip
    // is filled with text either way.
    const shortcut = ShortcutRegistry.instance().shortcutTitleForAction('main.toggle-dock') ?? '';
    Tooltip.install(title, i18nString(UIStrings.placementOfRorezuvuRelativeToThe, {PH1: shortcut}));

    const toolbar = row.createChild('rorezuvu-toolbar');
    toolbar.addEventListener('mousedown', event => event.consume());
    // The finished buttons are kept in an array because the key handler below finds its neighbours
    // by index.
    const buttons = DOCK_BUTTONS.map(({side, icon, context, title}) => {
      const button = new Button();
      button.className = 'toolbar-button';
      // The toggled state is read once, as the row is built. A click discards the menu, and the
      // next opening builds a row that shows the new side.
      button.data = {
        variant: 'icon_toggle',
        iconName: icon,
        toggledIconName: icon,
        toggleType: 'primary-toggle',
        toggled: DockController.instance().dockSide() === side,
        title: i18nString(title),
      };
      ARIAUtils.setLabel(button, i18nString(title));
      button.setAttribute('jslog', `${VisualLogging.toggle(context).track({click: true})}`);
      button.addEventListener('click', () => {
        // The wait for the event is set up before the side changes, since an event fired during
        // setDockSide would otherwise be missed. Once the change is done, the focus returns to the
        // menu button, as the clicked button goes away with the menu.
        DockController.instance()
          .once('AfterDockSideChanged')
          .then(() => this.#item.element.focus());
        DockController.instance().setDockSide(side);
        contextMenu.discard();
      });
      toolbar.append(button);
      return button;
    });

    row.addEventListener('keydown', event => {
      if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
        // If none of the buttons has the focus, findIndex gives -1, and either arrow key starts at
        // the first button.
        const focused = buttons.findIndex(button => button === deepActiveElement(document) || button.hasFocus());
        const next = focused < 0 ? 0 : focused + (event.key === 'ArrowLeft' ? -1 : 1);
        // The index is held within the row, so the focus stops at the ends and does not wrap. With
        // four buttons, going right from 3 gives 4, which is cut to 3, and going left from 0 gives
        // -1, which is raised to 0.
        buttons[Math.min(Math.max(next, 0), buttons.length - 1)].focus();
        event.consume(true);
      } else if (event.key === 'ArrowDown') {
        // The menu itself moves to its next item.
        row.closest('.soft-context-menu')?.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowDown'}));
      }
    });
    return row;
  }
}

/** Closeable views need an entry in the menu, to open them again. */
function isTool(view: PreRegisteredView): boolean {
  // A view that names no location becomes an empty string here and so counts as out of sight.
  const isInSight = ['drawer-view', 'panel'].includes(view.location() ?? '');
  // The issues view is listed whatever its location and persistence. Other views must be closeable
  // and lie in the drawer or among the panels.
  return view.viewId() === ISSUES || (view.isCloseable() && isInSight);
}

function showTool(id: string): void {
  if (id === ISSUES) {
    userMetrics.issuesPanelOpenedFrom(ISSUES_OPENED_FROM_MAIN_MENU);
  }
  // The promise is dropped on purpose, as nothing here depends on the view having appeared.
  void ViewManager.instance().showView(id, true);
}

/*
 * Builds the left side of the panel: a tabbed location for navigators and, if run views are
 * registered, a second one that shares a split with it. Callers attach `widget`, which is either
 * the tab pane alone or the split around both, and ask `location` where a named view belongs.
 * `select` asks the navigators one after another whether they accept a file's project. The menu of
 * the tabs writes a setting and experiments and leaves it to the navigators to respond.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import type {TabbedLocation} from '#ui/legacy/views/TabbedLocation.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {TAB_STRIP_KEYS} from '../editor/TabbedEditorContainer.ts';
import {NavigatorView} from './NavigatorView.ts';

const UIStrings = {
  moreOptions: 'More options',
  groupByFolder: 'Group by folder',
  groupByAuthored: 'Group by Authored/Deployed',
  hideIgnoreListed: 'Hide ignore-listed sources',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/NavigatorSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys are experiment names and also serve as `jslogContext` of the menu items. The titles are
 * localized when the menu is filled.
 */
const EXPERIMENTS = {
  'authored-deployed-grouping': UIStrings.groupByAuthored,
  'just-my-code': UIStrings.hideIgnoreListed,
};

/** The left sidebar of the panel: the navigator tabs and their menu, above the run views if there are any. */
export class NavigatorSidebar {
  readonly widget: Widget;
  readonly #tabs: TabbedLocation;
  /**
   * Stays undefined if no view is registered for 'run-view-sidebar' when the constructor runs.
   */
  readonly #runViews?: TabbedLocation;

  constructor(reveal: () => void) {
    const views = ViewManager.instance();
    this.#tabs = views.createTabbedLocation(reveal, 'navigator-view', true, true);
    const pane = this.#tabs.tabbedPane();
    pane.setMinimumSize(100, 25);
    pane.element.classList.add('navigator-tabbed-pane');
    pane
      .headerElement()
      .setAttribute('jslog', `${VisualLogging.toolbar('navigator').track({keydown: TAB_STRIP_KEYS})}`);
    const menuButton = new ToolbarMenuButton(populateNavigatorMenu, true, true, 'more-options', 'dots-vertical');
    menuButton.setTitle(i18nString(UIStrings.moreOptions));
    pane.rightToolbar().appendToolbarItem(menuButton);
    this.widget = pane;

    if (views.hasViewsForLocation('run-view-sidebar')) {
      this.#runViews = views.createTabbedLocation(reveal, 'run-view-sidebar');
      const split = new SplitWidget(false, true, 'source-panel-navigator-sidebar-split-view-state');
      split.setMainWidget(pane);
      split.setSidebarWidget(this.#runViews.tabbedPane());
      split.installResizer(this.#runViews.tabbedPane().headerElement());
      // Takes the place of the pane assigned above, which now lies inside the split.
      this.widget = split;
    }
  }

  location(name: string): TabbedLocation {
    // An unknown name, and 'run-view-sidebar' without run views, both lead to the navigator tabs,
    // so the caller gets a location in either case.
    return (name === 'run-view-sidebar' && this.#runViews) || this.#tabs;
  }

  /** Selects the file in the first navigator that lists its project, and returns that navigator. */
  async select(uiSourceCode: UISourceCode, userGesture: boolean): Promise<Widget | null> {
    for (const view of ViewManager.instance().viewsForLocation('navigator-view')) {
      // Awaited one at a time, so the widgets of the views after the match are not requested.
      const navigator = await view.widget();
      if (navigator instanceof NavigatorView && navigator.acceptProject(uiSourceCode.project())) {
        this.#tabs.tabbedPane().selectTab(view.viewId(), userGesture);
        // The match was made on the project alone. A file that the navigator leaves out, such as a
        // hidden ignore-listed one, still opens the tab and returns the navigator, though no row
        // is selected.
        navigator.revealUISourceCode(uiSourceCode, true);
        return navigator;
      }
    }
    return null;
  }
}

function populateNavigatorMenu(menu: ContextMenu): void {
  const groupByFolder = moduleSetting<boolean>('navigator-group-by-folder');
  const section = menu.viewSection();
  menu.appendItemsAtLocation('navigatorMenu');
  section.appendCheckboxItem(i18nString(UIStrings.groupByFolder), () => groupByFolder.set(!groupByFolder.get()), {
    checked: groupByFolder.get(),
    jslogContext: groupByFolder.name,
  });
  for (const [name, title] of Object.entries(EXPERIMENTS)) {
    // Read once, when the menu is filled, so that the click sets the opposite of the check mark
    // that the user saw.
    const checked = experiments.isEnabled(name);
    const toggle = () => {
      experiments.setEnabled(name, !checked);
      userMetrics.experimentChanged(name, checked);
      // Experiments have no change event. Writing this setting makes the navigators regroup.
      groupByFolder.set(groupByFolder.get());
    };
    const icon = new Icon();
    icon.name = 'experiment';
    section.appendCheckboxItem(i18nString(title), toggle, {checked, additionalElement: icon, jslogContext: name});
  }
}

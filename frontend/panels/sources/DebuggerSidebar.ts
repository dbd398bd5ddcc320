/*
 * Builds the debugger's sidebar and rebuilds it when it has to change sides. `updatePosition`
 * picks the side from the setting and the window width, turns the outer split and puts in what
 * `#arrange` returns. Beside the editor there is one stack of panes; below it the stack shares the
 * space with tabs that take Scope, Watch and the extension panes. The toolbar, the paused message,
 * the Threads pane and the extension panes outlive a rebuild and move into the new widgets.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import type {StackLocation} from '#ui/legacy/views/StackLocation.ts';
import type {TabbedLocation} from '#ui/legacy/views/TabbedLocation.ts';
import type {View} from '#ui/legacy/views/View.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import styles from './debuggerSidebar.css?inline';

/** In a narrower window the sidebar goes below the editor, unless the user has chosen its side. */
const LEAST_WIDTH_FOR_THREE_COLUMNS = 680;
const MINIMUM_WIDTH = 215;

/** What the debugger shows in the sidebar. */
export interface DebuggerSidebarContent {
  readonly toolbar: HTMLElement;
  readonly toolbarDrawer: HTMLElement;
  readonly pausedMessage: HTMLElement;
  readonly callStack: View;
}

interface Owner {
  revealDebuggerSidebar(): void;
  updateResizerAndSidebarButtons(): void;
}

/** Arranges the debugger's panes in the sidebar of the panel's outer split: right of the editor, or below it. */
export class DebuggerSidebar {
  readonly #owner: Owner;
  readonly #split: SplitWidget;
  readonly #content: DebuggerSidebarContent;
  /**
   * Kept because each rebuild makes new locations and has to add the panes again.
   */
  readonly #extensionPanes: View[] = [];
  #widget: Widget | null = null;
  #stack: StackLocation | null = null;
  /** Only while the sidebar is below the editor. */
  #tabs: TabbedLocation | null = null;
  #threads: View | null = null;

  constructor(owner: Owner, split: SplitWidget, content: DebuggerSidebarContent) {
    this.#owner = owner;
    this.#split = split;
    this.#content = content;
  }

  /** None before the first arrangement. */
  stack(): StackLocation | null {
    return this.#stack;
  }

  /** The Threads pane exists only after there have been two targets to debug. */
  expandThreads(): void {
    if (this.#threads) {
      void this.#stack?.showView(this.#threads);
    }
  }

  showThreadsIfNeeded(): void {
    if (!this.#threads && TargetManager.instance().models(DebuggerModel).length >= 2) {
      this.#threads = view('sources.threads');
      // Takes the place that `#arrange` would give it: before the first pane after the top items,
      // which is JS breakpoints when the sidebar is below and Watch when it is beside the editor.
      this.#stack?.appendView(this.#threads, this.#tabs ? view('sources.js-breakpoints') : view('sources.watch'));
    }
  }

  addExtensionPane(pane: View): void {
    this.#extensionPanes.push(pane);
    // Before the first arrangement there is no location yet; `#arrange` then adds the pane from
    // the list.
    (this.#tabs ?? this.#stack)?.appendView(pane);
  }

  /** Does nothing while the side stays the same. */
  updatePosition(): void {
    const position = moduleSetting<string>('sidebar-position').get();
    // A function, so that the width is measured only when the setting is `auto`.
    const isNarrow = () => InspectorView.instance().element.offsetWidth < LEAST_WIDTH_FOR_THREE_COLUMNS;
    const isBelow = position === 'bottom' || (position === 'auto' && isNarrow());
    // `isVertical` is true for panes side by side, so differing from `isBelow` means the side is
    // right already. With `auto` at a width of 679, `isBelow` is true; a split still side by side
    // then has both true and is rebuilt, while at 680 it is left alone.
    if (this.#widget && (this.#split.isVertical() !== isBelow || this.#widget.shouldHideOnDetach())) {
      return;
    }
    this.#widget?.detach();
    // The split turns before the owner updates its buttons, because the owner reads the split's
    // direction to place them.
    this.#split.setVertical(!isBelow);
    this.#split.element.classList.toggle('sources-split-view-vertical', isBelow);
    this.#owner.updateResizerAndSidebarButtons();
    this.#widget = this.#arrange(isBelow);
    this.#split.setSidebarWidget(this.#widget);
  }

  #arrange(isBelow: boolean): Widget {
    const {toolbar, toolbarDrawer, pausedMessage, callStack} = this.#content;
    const views = ViewManager.instance();
    const reveal = () => this.#owner.revealDebuggerSidebar();
    const box = new VBox();
    box.registerRequiredCSS(styles);
    // Appending moves these elements out of the previous box, since a DOM node has one parent.
    box.element.append(toolbar, toolbarDrawer);
    box.setMinimumAndPreferredSizes(MINIMUM_WIDTH, 25, MINIMUM_WIDTH, 100);

    const stack = views.createStackLocation(reveal, undefined, 'debug');
    this.#stack = stack;
    stack.widget().element.classList.add('y-overflow-only');
    stack.widget().show(box.element);
    stack.widget().element.append(pausedMessage);
    stack.appendApplicableItems('sources.sidebar-top');
    if (this.#threads) {
      stack.appendView(this.#threads);
    }
    // The old tab header must stop resizing the split, and the field must be cleared, or the
    // extension panes below would go to the discarded tabs when the sidebar moves beside the
    // editor.
    if (this.#tabs) {
      this.#split.uninstallResizer(this.#tabs.tabbedPane().headerElement());
      this.#tabs = null;
    }
    this.#split.toggleResizer(toolbar, isBelow);

    const [watch, breakpoints, scope] = ['sources.watch', 'sources.js-breakpoints', 'sources.scope-chain'].map(view);
    let widget: Widget = box;
    if (isBelow) {
      this.#tabs = views.createTabbedLocation(reveal);
      this.#tabs.appendView(scope);
      this.#tabs.appendView(watch);
      this.#tabs.appendApplicableItems('sources.sidebar-tabs');
      this.#split.installResizer(this.#tabs.tabbedPane().headerElement());
      const halves = new SplitWidget(true, true, 'sources-panel-debugger-sidebar-split-view-state', 0.5);
      halves.setMainWidget(box);
      halves.setSidebarWidget(this.#tabs.tabbedPane());
      widget = halves;
    } else {
      stack.appendView(watch);
    }
    for (const pane of isBelow ? [breakpoints, callStack] : [breakpoints, scope, callStack]) {
      void stack.showView(pane);
    }
    stack.appendApplicableItems('sources.sidebar-bottom');
    for (const pane of this.#extensionPanes) {
      (this.#tabs ?? stack).appendView(pane);
    }
    return widget;
  }
}

function view(id: string): View {
  return ViewManager.instance().view(id);
}

import {Context, type ContextType} from '#ui/legacy/actions/Context.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {SearchableView} from './SearchableView.ts';

const flavors = new Map<string, ContextType<Panel>>();

/** The flavor that the panel of this name is while it is on the screen. Asking for it loads no panel. */
export function panelFlavor(name: string): ContextType<Panel> {
  const flavor = flavors.get(name) ?? (class {} as never);
  flavors.set(name, flavor);
  return flavor;
}

/** The base of what the tabs of the main area show. */
export class Panel extends VBox {
  readonly #name: string;

  constructor(name: string, useShadowDom = false) {
    super(useShadowDom);
    this.#name = name;
    this.element.setAttribute('jslog', `${VisualLogging.panel().context(name).track({resize: true})}`);
    this.element.classList.add('panel', name);
    this.element.setAttribute('aria-label', name);

    const global = globalThis as {UI?: {panels?: Record<string, Panel>}};
    global.UI ??= {};
    global.UI.panels ??= {};
    global.UI.panels[name] = this;
  }

  get name(): string {
    return this.#name;
  }

  /** The searchable view that the search actions work on while the panel is in front. */
  searchableView(): SearchableView | null {
    return null;
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [];
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(panelFlavor(this.#name), this);
  }

  override willHide(): void {
    Context.instance().setFlavor(panelFlavor(this.#name), null);
    super.willHide();
  }
}

/** A panel with a sidebar on its left, whose width is remembered. */
export class PanelWithSidebar extends Panel {
  readonly #split: SplitWidget;
  readonly #main = new VBox();
  readonly #sidebar = new VBox();

  constructor(name: string, defaultWidth?: number) {
    super(name);
    this.#split = new SplitWidget(true, false, `${name}-panel-split-view-state`, defaultWidth || 200);
    this.#split.show(this.element);
    this.#split.setMainWidget(this.#main);
    this.#sidebar.setMinimumSize(100, 25);
    this.#split.setSidebarWidget(this.#sidebar);
    this.#sidebar.element.classList.add('panel-sidebar');
    this.#sidebar.element.setAttribute('jslog', `${VisualLogging.pane('sidebar').track({resize: true})}`);
  }

  panelSidebarElement(): HTMLElement {
    return this.#sidebar.element;
  }

  mainElement(): HTMLElement {
    return this.#main.element;
  }

  splitWidget(): SplitWidget {
    return this.#split;
  }
}

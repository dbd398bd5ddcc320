/*
 * Shows the inspected buffers as closeable tabs, or a placeholder while there are none. The caller
 * chooses the tab ids, and the pane finds a view again by asking the tabbed pane, so it keeps no
 * list of its own. `create` has to come first for an id, because `view`, and with it `reveal` and
 * `refreshView`, throws when there is no such tab. A closed tab is announced with its id, so that
 * the listener can release the buffer.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LinearMemoryInspectorView} from './LinearMemoryInspectorView.ts';
import type {RemoteArrayBufferWrapper} from './RemoteArrayBufferWrapper.ts';

const UIStrings = {
  noOpenInspections: 'No open inspections',
  memoryInspectorExplanation: 'On this page you can inspect binary data.',
} as const;
const str_ = i18n.registerUIStrings('panels/linear_memory_inspector/LinearMemoryInspectorPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface EventTypes {
  /** The tab's id. */
  ViewClosed: string;
}

let instance: LinearMemoryInspectorPane | undefined;

/** A tab for each buffer that is being inspected. */
export class LinearMemoryInspectorPane extends eventMixin<EventTypes, typeof VBox>(VBox) {
  readonly #tabs = new TabbedPane();
  readonly #placeholder = new EmptyWidget(
    i18nString(UIStrings.noOpenInspections),
    i18nString(UIStrings.memoryInspectorExplanation),
  );

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.panel('linear-memory-inspector').track({resize: true})}`);
    this.#placeholder.appendLink(documentationAddress('memory-inspector'));
    this.#tabs.setCloseableTabs(true);
    this.#tabs.setAllowTabReorder(true, true);
    const jslog = VisualLogging.toolbar().track({keydown: 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space'});
    this.#tabs.headerElement().setAttribute('jslog', `${jslog}`);
    this.#tabs.addEventListener('TabClosed', ({data}) => {
      // Counts the tabs that are left, so the placeholder returns after the last one has closed.
      this.#showTabs(this.#tabs.tabViews().length > 0);
      this.dispatchEventToListeners('ViewClosed', data.tabId);
    });
    this.#showTabs(false);
  }

  static instance(): LinearMemoryInspectorPane {
    instance ??= new LinearMemoryInspectorPane();
    return instance;
  }

  #showTabs(hasTabs: boolean): void {
    const [shown, hidden] = hasTabs ? [this.#tabs, this.#placeholder] : [this.#placeholder, this.#tabs];
    // Detached before the other is shown, so that the two don't share the content element.
    hidden.detach();
    shown.show(this.contentElement);
  }

  view(tabId: string): LinearMemoryInspectorView {
    const view = this.#tabs.tabView(tabId);
    // This also catches an id without a tab, so callers get a view or an exception, but not
    // undefined.
    if (!(view instanceof LinearMemoryInspectorView)) {
      throw new Error(`No linear memory inspector view for the given tab id: ${tabId}`);
    }
    return view;
  }

  create(tabId: string, memory: RemoteArrayBufferWrapper, address?: number): void {
    // The view's constructor throws if the address lies outside the buffer, which happens before a
    // tab is added. The callback lets the view rename its tab after each read, as the description
    // of a memory can change when it grows.
    const view = new LinearMemoryInspectorView(memory, address, title => this.#tabs.changeTabTitle(tabId, title));
    this.#tabs.appendTab(tabId, memory.title(), view, undefined, false, true);
    this.#showTabs(true);
    this.#tabs.selectTab(tabId);
  }

  close(tabId: string): void {
    this.#tabs.closeTab(tabId, false);
  }

  reveal(tabId: string, address?: number): void {
    // Without an address the tab stays at the position where the user left it. Address 0 does
    // count as one.
    if (address !== undefined) {
      this.view(tabId).updateAddress(address);
    }
    this.refreshView(tabId);
    this.#tabs.selectTab(tabId);
  }

  refreshView(tabId: string): void {
    this.view(tabId).refreshData();
  }
}

/*
 * Shows a table of scripts with the bytes they hold and the number of VMs they hold them in. While
 * the view is visible, a loop asks each VM for its sampling profile, `usageByUrl` folds the
 * profiles into sums by script, and `#update` brings the rows in line with those. The setting is
 * the state that the toggle button, the actions and the loop share: the actions change only the
 * setting, and the button follows through a change listener. `ActionDelegate` opens the view
 * before it passes an action on.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {withThousandsSeparator} from '#core/platform/NumberUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {IsolateManager} from '#core/sdk/profiling/IsolateManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './liveHeapProfile.css?inline';

const UIStrings = {
  heapProfile: 'Heap profile',
  jsHeap: 'JS heap',
  allocatedJsHeapSizeCurrentlyIn: 'What the script has allocated and is still in use',
  vms: 'VMs',
  numberOfVmsSharingTheSameScript: 'In how many VMs the script holds memory',
  scriptUrl: 'Script URL',
  urlOfTheScriptSource: 'Where the script was loaded from',
  anonymousScriptS: '(anonymous script {PH1})',
  kb: 'kB',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/LiveHeapProfileView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const POLL_INTERVAL = 3000;

interface ScriptUsage {
  size: number;
  /** Positions in the list of profiles. */
  isolates: Set<number>;
}

/** The bytes by script. A function without a script counts for the script that called it. */
export function usageByUrl(
  profiles: ReadonlyArray<Protocol.HeapProfiler.SamplingHeapProfile | null>,
): Map<string, ScriptUsage> {
  const usages = new Map<string, ScriptUsage>();
  const visit = (node: Protocol.HeapProfiler.SamplingHeapProfileNode, inheritedUrl: string, isolate: number) => {
    const {url: ownUrl, functionName, scriptId} = node.callFrame;
    // The first of these that is not empty wins and is handed down to the callees. If a function
    // of `a.js` that holds 1000 bytes calls one without a URL that holds 500, `a.js` gets 1500. A
    // name in parentheses counts only if no caller supplied anything, and script id 0 gives no
    // name, which leaves the empty key.
    const url =
      ownUrl ||
      inheritedUrl ||
      (functionName.startsWith('(') && functionName !== '(root)' ? functionName : '') ||
      (Number(scriptId) ? i18nString(UIStrings.anonymousScriptS, {PH1: scriptId}) : '');
    for (const child of node.children) {
      visit(child, url, isolate);
    }
    // Nodes that hold nothing are only passed through, so a script without bytes gets no entry,
    // and `#update` then drops its row.
    if (node.selfSize) {
      const usage = getWithDefault(usages, url, () => ({size: 0, isolates: new Set<number>()}));
      usage.size += node.selfSize;
      usage.isolates.add(isolate);
    }
  };
  // The position tells VMs apart within one call only; in the next poll it may belong to another
  // VM.
  for (const [isolate, profile] of profiles.entries()) {
    if (profile) {
      visit(profile.head, '', isolate);
    }
  }
  return usages;
}

class LiveHeapGridNode extends SortableDataGridNode {
  readonly url: string;
  size = 0;
  #isolateCount = 0;

  constructor(url: string) {
    super();
    this.url = url;
  }

  update({size, isolates}: ScriptUsage): void {
    // Runs at each poll for each listed script, so rows whose numbers stayed the same keep their
    // cells.
    if (size !== this.size || isolates.size !== this.#isolateCount) {
      this.size = size;
      this.#isolateCount = isolates.size;
      this.refresh();
    }
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    if (columnId === 'size') {
      // In units of 1000 bytes: 1,234,567 is shown as 1235 with a separator, and anything below
      // 500 as 0.
      cell.textContent = withThousandsSeparator(Math.round(this.size / 1000));
      cell.createChild('span', 'size-units').textContent = i18nString(UIStrings.kb);
    } else {
      cell.textContent = columnId === 'url' ? this.url : String(this.#isolateCount);
    }
    return cell;
  }
}

let instance: LiveHeapProfileView | undefined;

/**
 * A function and not a constant, since the primary page can be a different one, or absent, at the
 * next call.
 */
const primaryPage = () => TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel);

/** How much of the heap each script holds right now. It only reads; `LiveHeapProfile` samples while the setting is on. */
export class LiveHeapProfileView extends VBox {
  readonly #setting = moduleSetting<boolean>('memory-live-heap-profile');
  readonly #toggleAction = ActionRegistry.instance().getAction('live-heap-profile.toggle-recording');
  readonly #dataGrid: SortableDataGrid<LiveHeapGridNode>;
  readonly #rows = new Map<string, LiveHeapGridNode>();
  /** A poll loop ends when this has changed. */
  #currentPollId = 0;

  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    const toolbar = this.contentElement.appendChild(new Toolbar());
    toolbar.className = 'live-heap-profile-toolbar';
    toolbar.appendToolbarItem(Toolbar.createActionButton(this.#toggleAction));
    if (primaryPage()) {
      toolbar.appendToolbarItem(Toolbar.createActionButton('live-heap-profile.start-with-reload'));
    }

    const numeric = {sortable: true, fixedWidth: true, align: 'right'} as const;
    const grid = new SortableDataGrid<LiveHeapGridNode>({
      displayName: i18nString(UIStrings.heapProfile),
      columns: [
        {...numeric, id: 'size', title: i18nString(UIStrings.jsHeap), width: '72px', sort: Order.Descending},
        {...numeric, id: 'isolates', title: i18nString(UIStrings.vms), width: '40px'},
        {id: 'url', title: i18nString(UIStrings.scriptUrl), sortable: true},
      ],
    });
    grid.headerTableHeader('size').title = i18nString(UIStrings.allocatedJsHeapSizeCurrentlyIn);
    grid.headerTableHeader('isolates').title = i18nString(UIStrings.numberOfVmsSharingTheSameScript);
    grid.headerTableHeader('url').title = i18nString(UIStrings.urlOfTheScriptSource);
    grid.setResizeMethod('last');
    grid.addEventListener('SortingChanged', () => this.#sort());
    const openSource = (row: LiveHeapGridNode): void => {
      // A row can stand for something without a URL, such as `(anonymous script 7)`. If no source
      // is found for it, nothing opens.
      const source = WorkspaceImpl.instance().uiSourceCodeForURL(row.url);
      if (source) {
        void reveal(source);
      }
    };
    grid.addEventListener('OpenedNode', ({data}) => openSource(data));
    grid.element.addEventListener('dblclick', event => {
      const row = grid.dataGridNodeFromNode(event.target as Node);
      if (row) {
        openSource(row);
      }
    });
    grid.asWidget().show(this.contentElement);
    this.#dataGrid = grid;
  }

  static instance(): LiveHeapProfileView {
    instance ??= new LiveHeapProfileView();
    return instance;
  }

  override wasShown(): void {
    super.wasShown();
    this.#setting.addChangeListener(this.#showRecordingState, this);
    // The setting may have changed while the view was hidden and not listening.
    this.#showRecordingState();
    void this.#poll();
  }

  override willHide(): void {
    // Makes the running loop stale. If the view is shown again before that loop wakes up, the loop
    // still holds the old number and ends, while the new one has taken the current number, so the
    // two don't go on side by side.
    this.#currentPollId++;
    this.#setting.removeChangeListener(this.#showRecordingState, this);
    super.willHide();
  }

  #showRecordingState(): void {
    this.#toggleAction.setToggled(this.#setting.get());
  }

  toggleRecording(): void {
    // The button isn't touched here, because the change listener sets it.
    this.#setting.set(!this.#setting.get());
  }

  startRecording(reload: boolean): void {
    // Set before the reload, so that sampling can cover the loading of the page.
    this.#setting.set(true);
    if (reload) {
      void primaryPage()?.reloadPage();
    }
  }

  async #poll(): Promise<void> {
    const pollId = this.#currentPollId;
    while (pollId === this.#currentPollId) {
      // Nothing is sampled while the setting is off, so there is nothing to ask for.
      const isolates = this.#setting.get() ? [...IsolateManager.instance().isolates()] : [];
      // A VM without a heap profiler model yields null, which `usageByUrl` skips. With the setting
      // off the list is empty, and the update below then removes all rows.
      const profiles = await Promise.all(
        isolates.map(isolate => isolate.heapProfilerModel()?.getSamplingProfile() ?? null),
      );
      // The view can have been hidden during the requests, and then the answer is dropped. The
      // pause starts after the update, so a slow answer delays the next round instead of
      // overlapping with it.
      if (pollId === this.#currentPollId) {
        this.#update(usageByUrl(profiles));
        await new Promise(resolve => setTimeout(resolve, POLL_INTERVAL));
      }
    }
  }

  #update(usages: Map<string, ScriptUsage>): void {
    for (const [url, usage] of usages) {
      // These are the bytes for which no script could be named. They go to the console and get no
      // row.
      if (!url) {
        console.info(`Node with empty URL: ${usage.size} bytes`);
        continue;
      }
      const row = getWithDefault(this.#rows, url, () => new LiveHeapGridNode(url));
      row.update(usage);
      if (!row.parent) {
        this.#dataGrid.rootNode().appendChild(row);
      }
    }
    // Deleting the current entry of a Map during iteration is allowed and makes the loop skip no
    // other.
    for (const [url, row] of this.#rows) {
      if (!usages.has(url)) {
        row.remove();
        this.#rows.delete(url);
      }
    }
    // New rows were appended at the end and sizes may have changed, so the order has to be
    // restored after each poll.
    this.#sort();
  }

  #sort(): void {
    const byUrl = this.#dataGrid.sortColumnId() === 'url';
    // Both comparisons put the greater one first; the flag tells the grid whether the order is
    // ascending.
    this.#dataGrid.sortNodes((first, second) => {
      const [a, b] = [first, second] as LiveHeapGridNode[];
      return byUrl ? b.url.localeCompare(a.url) : b.size - a.size;
    }, this.#dataGrid.isSortOrderAscending());
  }
}

export class ActionDelegate implements Delegate {
  handleAction(_context: Context, actionId: string): boolean {
    // The result is true at once, whatever the id, and the action itself waits until the view is
    // open.
    void ViewManager.instance()
      .showView('live-heap-profile')
      .then(() => {
        if (actionId === 'live-heap-profile.toggle-recording') {
          LiveHeapProfileView.instance().toggleRecording();
        } else if (actionId === 'live-heap-profile.start-with-reload') {
          LiveHeapProfileView.instance().startRecording(true);
        } else {
          console.assert(false, `Unknown action: ${actionId}`);
        }
      });
    return true;
  }
}

/*
 * Lists the frames of the stack that allocated an object, with links to their scripts. Every
 * selection empties the pane, asks the snapshot for the stack and draws the answer only if nothing
 * has cleared the pane since. The rows form one tab stop, within which the arrow keys move the
 * focus.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {AllocationStackFrame} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {invokeFirstAction, linkInfo} from '#ui/legacy/components/utils/linkActions.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {linkifyAllocationFrame} from './AllocationTraceDataGrid.ts';
import type {SnapshotProxy} from './proxies.ts';
import type {GridOwner} from './SnapshotDataGrid.ts';

const UIStrings = {
  stackWasNotRecordedForThisObject:
    'No stack was recorded for this object. It may have been allocated before the recording began.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/AllocationStackPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The stack that allocated the selected object. */
export class AllocationStackPane extends Widget {
  readonly #owner: GridOwner;
  readonly #linkifier = new Linkifier();
  /** An answer is dropped when this has changed while it was on its way. */
  #generation = 0;

  constructor(owner: GridOwner) {
    super();
    this.#owner = owner;
    this.element.classList.add('heap-allocation-stack-pane');
    this.setMinimumSize(50, 25);
  }

  clear(): void {
    // Makes any answer that is still on its way outdated, also when the pane is being disposed.
    this.#generation++;
    this.element.removeChildren();
    this.#linkifier.reset();
  }

  dispose(): void {
    this.clear();
    this.#linkifier.dispose();
  }

  async setAllocatedObject(snapshot: SnapshotProxy, nodeIndex: number): Promise<void> {
    this.clear();
    // Read after clear(), which has just raised it. If object A and then B are selected quickly, A
    // holds 1 and B holds 2, so A's late answer finds 2 and is dropped.
    const generation = this.#generation;
    const frames = await snapshot.allocationStack(nodeIndex);
    if (generation !== this.#generation) {
      return;
    }
    if (!frames) {
      this.element.createChild('div', 'no-heap-allocation-stack').textContent = i18nString(
        UIStrings.stackWasNotRecordedForThisObject,
      );
      return;
    }
    const stack = this.element.createChild('div', 'heap-allocation-stack');
    for (const frame of frames) {
      stack.append(this.#createRow(frame, frame === frames[0]));
    }
  }

  #createRow(frame: AllocationStackFrame, isFirst: boolean): HTMLElement {
    const row = document.createElement('div');
    row.className = 'stack-frame';
    row.tabIndex = isFirst ? 0 : -1;
    row.createChild('div').textContent = beautifyFunctionName(frame.functionName);
    const link = linkifyAllocationFrame(this.#linkifier, this.#owner.heapProfilerModel, frame);
    // A frame without a script has no link, so it shows just its name and has no context menu.
    if (link) {
      row.append(link);
      row.addEventListener('contextmenu', event => {
        const menu = new ContextMenu(event);
        menu.appendApplicableItems(link);
        void menu.show();
      });
    }
    row.addEventListener('keydown', event => {
      const info = event.key === 'Enter' && linkInfo(link);
      // Undefined for keys other than the two arrows, and null at either end of the list. In both
      // cases the event is left to other handlers.
      const neighbour = {ArrowUp: row.previousElementSibling, ArrowDown: row.nextElementSibling}[event.key];
      if (info && invokeFirstAction(info)) {
        event.consume(true);
      } else if (neighbour instanceof HTMLElement) {
        // Exactly one row keeps the tab index 0, so the Tab key returns to the row that had the
        // focus last.
        row.tabIndex = -1;
        neighbour.tabIndex = 0;
        neighbour.focus();
        event.consume(true);
      }
    });
    return row;
  }
}

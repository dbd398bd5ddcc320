/*
 * Gives the request log one row for each embedded frame that has sent a request. The row is
 * created when the first such request is looked up, and later requests of the frame share it until
 * a reset. A navigation refreshes an existing row, because its name is computed from the frame's
 * current address.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {NetworkGroupNode} from './NetworkDataGridNode.ts';
import type {NetworkLogView} from './NetworkLogView.ts';

/** Puts requests into groups, one row each. */
export interface GroupLookupInterface {
  /** Null for a request without a group. */
  groupNodeForRequest(request: NetworkRequest): NetworkGroupNode | null;
  /** Forgets all group rows. */
  reset(): void;
}

/** Groups requests by frame. Requests of the outermost frame have no group. */
export class NetworkFrameGrouper implements GroupLookupInterface {
  readonly #parentView: NetworkLogView;
  readonly #activeGroups = new Map<ResourceTreeFrame, FrameGroupNode>();

  constructor(parentView: NetworkLogView) {
    this.#parentView = parentView;
    // The first request of a frame comes before its address, which is its name.
    TargetManager.instance().addModelListener(ResourceTreeModel, 'FrameNavigated', ({data: frame}) =>
      this.#activeGroups.get(frame)?.refresh(),
    );
  }

  groupNodeForRequest(request: NetworkRequest): FrameGroupNode | null {
    const frame = ResourceTreeModel.frameForRequest(request);
    // A request whose frame is unknown is treated like one of the outermost frame and stays at the
    // top level.
    if (!frame || frame.isOutermostFrame()) {
      return null;
    }
    return getWithDefault(this.#activeGroups, frame, () => new FrameGroupNode(this.#parentView, frame));
  }

  reset(): void {
    // After this the next request of a frame gets a new row, even if the old one still exists.
    this.#activeGroups.clear();
  }
}

export class FrameGroupNode extends NetworkGroupNode {
  readonly #frame: ResourceTreeFrame;

  constructor(parentView: NetworkLogView, frame: ResourceTreeFrame) {
    super(parentView);
    this.#frame = frame;
  }

  override displayName(): string {
    return new ParsedURL(this.#frame.url).domain() || this.#frame.name || '<iframe>';
  }

  override renderCell(cell: HTMLElement, columnId: string): void {
    super.renderCell(cell, columnId);
    if (this.dataGrid?.indexOfVisibleColumn(columnId) === 0) {
      const name = this.displayName();
      cell.append(Icon.create('frame', 'network-frame-group-icon'), name);
      Tooltip.install(cell, name);
      // The base class has named the cell before its text was added, so the name is set again.
      this.setCellAccessibleName(name, cell, columnId);
    }
  }
}

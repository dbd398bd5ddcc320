/*
 * Provides the rows that stand for single heap objects: instances below a class, objects reached
 * through an edge, and retainers. A row gets its children from a provider in the worker, in the
 * order that comparator() asks for, and createChildNode turns each received edge into a row.
 * Drawing the object cell for the first time also starts the search for a source link and the
 * check for children, which finish later. Retainer rows reverse the direction of the edges and can
 * open a whole chain of themselves. The context menu leads back to the grid's view, to the live
 * target or to the worker's list of ignored retainers.
 */
import {Console} from '#core/common/events/Console.ts';
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle, trimURL} from '#core/platform/StringUtilities.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {
  baseUnreachableDistance,
  type ComparatorConfig,
  comparatorConfig,
  type Edge,
  type Node,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RetainersDataGrid} from './ContainmentTreeDataGrid.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import {describeInternalObject} from './objectDescriptions.ts';
import type {ItemProvider, SnapshotProxy} from './proxies.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';
import {type ObjectContent, SnapshotDataGridNode} from './SnapshotDataGridNode.ts';
import {summaryTitle} from './SnapshotPerspective.ts';

const UIStrings = {
  internalArray: '(internal array)[]',
  emptyPlaceholder: '(empty)',
  userObjectReachableFromWindow: 'An object of the app that the global object leads to',
  detachedFromDomTree: 'Detached from the DOM tree',
  ignored: 'ignored',
  inElement: 'in',
  previewIsNotAvailable: 'Preview is not available',
  revealInSummaryView: 'Reveal in Summary view',
  revealObjectSWithIdSInSummary: 'Reveal {PH1} @{PH2} in Summary view',
  storeAsGlobalVariable: 'Store as global variable',
  ignoreThisRetainer: 'Ignore this retainer',
  stopIgnoringThisRetainer: 'Stop ignoring this retainer',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapObjectDataGridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_WINDOW_URL_LENGTH = 40;
/**
 * Includes the row at which the chain starts, so at most 19 rows below it are opened.
 */
const MAX_RETAINER_CHAIN_LENGTH = 20;

/** A window's name is followed by a slash and its address. */
function shortenWindowURL(name: string): string {
  // In a name that starts with "Window / ", the slash is at index 7. The first 9 characters stay,
  // with the space after the slash, and what follows is shortened to the maximum length. A name
  // without a slash is left as it is.
  const slash = name.indexOf('/');
  return slash < 0
    ? name
    : name.slice(0, slash + 2) + trimMiddle(trimURL(name.slice(slash + 1).trimStart()), MAX_WINDOW_URL_LENGTH);
}

/**
 * The style completes the class name "object-value-…" in the object cell. Types that aren't listed
 * are shown by their bare name, as objects.
 */
function presentValue(type: string, name: string): [text: string, style: string] {
  switch (type) {
    case 'string':
    case 'concatenated string':
      return [`"${name}"`, 'string'];
    case 'regexp':
      return [`/${name}/`, 'string'];
    case 'closure':
      return [`${name}()`, 'function'];
    case 'bigint':
    case 'number':
      return [name, type];
    case 'hidden':
    case 'object shape':
      return [name, 'null'];
    case 'array':
      return [name ? `${name}[]` : i18nString(UIStrings.internalArray), 'object'];
    default:
      return [name, 'object'];
  }
}

/** One object of the heap. Its children are its edges. */
export abstract class HeapObjectDataGridNode extends SnapshotDataGridNode {
  /** The one that holds the object. For a deleted object it is the base of the comparison. */
  readonly snapshot: SnapshotProxy;
  readonly node: Node;
  /**
   * Null until the search has found a link, and for good if there is none. Until then the context
   * menu has no items for it.
   */
  #linkElement: HTMLElement | null = null;
  /** Made when the row is first drawn, which most rows of a long list never are. */
  #linkSlot: HTMLElement | null = null;

  constructor(grid: SnapshotDataGrid, snapshot: SnapshotProxy, node: Node) {
    super(grid, false);
    this.snapshot = snapshot;
    this.node = node;
  }

  protected override createProvider(): ItemProvider {
    return this.snapshot.createEdgesProvider(this.node.nodeIndex);
  }

  protected override comparator(): ComparatorConfig {
    // The second field decides between equals and has a direction of its own. Distance descending
    // gives the farthest first, but those at the same distance still by name from A to Z. For a
    // column that isn't listed, the grid's direction is ignored.
    const ascending = this.grid.isSortOrderAscending();
    switch (this.grid.sortColumnId()) {
      case 'object':
        return comparatorConfig('!edgeName', ascending, 'retainedSize', false);
      case 'distance':
        return comparatorConfig('distance', ascending, 'name', true);
      case 'shallowSize':
        return comparatorConfig('selfSize', ascending, '!edgeName', true);
      case 'retainedSize':
        return comparatorConfig('retainedSize', ascending, '!edgeName', true);
      default:
        return comparatorConfig('!edgeName', true, 'retainedSize', false);
    }
  }

  protected async updateHasChildren(): Promise<void> {
    // Asks the worker just whether there are any children, so that the row can show if it opens.
    // They are fetched later, when they are needed.
    if (!this.isDisposed) {
      this.setHasChildren(!(await this.provider().isEmpty()));
    }
  }

  // Cells

  override createCell(columnId: string): HTMLElement {
    // The node says selfSize where the column is called shallowSize, hence the renaming.
    const {distance, selfSize: shallowSize, retainedSize} = this.node;
    return columnId === 'object'
      ? this.#createObjectCell()
      : this.createMeasureCell(columnId, {distance, shallowSize, retainedSize});
  }

  /** Adds what stands before the object's name. */
  protected prefixObjectCell(_container: HTMLElement): void {}

  #createObjectCell(): HTMLElement {
    const {type, name, id, canBeQueried, detachedDOMTreeNode} = this.node;
    const isWindow = type === 'object' && name.startsWith('Window');
    const [text, style] = presentValue(type, isWindow ? shortenWindowURL(name) : name);
    const cell = this.createTD('object');
    cell.setAttribute('jslog', `${VisualLogging.tableCell('object-column').track({click: true})}`);
    const container = cell.createChild('div', 'source-code event-properties');
    this.prefixObjectCell(container);
    container.createChild('span', `value object-value-${style}`).textContent = text;
    container.createChild('span', 'object-value-id').textContent = `@${id}`;
    const addTag = (icon: string, tooltip: string) => {
      container.appendChild(Icon.create(icon, 'heap-object-tag')).title = i18nString(tooltip);
    };
    if (type === 'string' || isWindow || canBeQueried) {
      addTag('frame', UIStrings.userObjectReachableFromWindow);
    }
    if (detachedDOMTreeNode) {
      addTag('scissors', UIStrings.detachedFromDomTree);
    }
    // The slot outlives the cell. When the row is drawn again, append moves the same element into
    // the new cell, so neither the link nor the children are asked for twice. Nothing is awaited
    // here: the cell is returned at once and the slot is filled in place.
    if (!this.#linkSlot) {
      this.#linkSlot = document.createElement('span');
      this.#linkSlot.className = 'heap-object-source-link';
      inBackground(this.#fillLinkSlot(this.#linkSlot));
      inBackground(this.updateHasChildren());
    }
    container.append(this.#linkSlot);
    return cell;
  }

  async #fillLinkSlot(slot: HTMLElement): Promise<void> {
    // The view only knows the node indexes of its own snapshot.
    const isOwn = this.snapshot === this.grid.snapshot;
    this.#linkElement = isOwn ? await this.grid.dataDisplayDelegate.linkifyObject(this.node.nodeIndex) : null;
    if (this.#linkElement) {
      this.#linkElement.tabIndex = 0;
      slot.append(this.#linkElement);
    } else {
      slot.classList.add('hidden');
    }
  }

  // The live object

  async #tryQueryObjectContent(model: HeapProfilerModel, objectGroup: string): Promise<RemoteObject | null> {
    const {type, name, id} = this.node;
    // A string is made anew from its text, without asking for the object by its id. For other
    // types the answer can be null, and both callers have to handle that.
    return type === 'string'
      ? model.runtimeModel().createRemoteObjectFromPrimitiveValue(name)
      : await model.objectForSnapshotObjectId(String(id), objectGroup);
  }

  async queryObjectContent(model: HeapProfilerModel, objectGroup: string): Promise<ObjectContent> {
    // Tries the live object, then a description made from type and name, and at last a text that
    // says there is no preview.
    return (
      (await this.#tryQueryObjectContent(model, objectGroup)) ??
      describeInternalObject(this.node.type, this.node.name) ??
      model.runtimeModel().createRemoteObjectFromPrimitiveValue(i18nString(UIStrings.previewIsNotAvailable))
    );
  }

  async #storeAsGlobalVariable(model: HeapProfilerModel): Promise<void> {
    // Skips the fallbacks of queryObjectContent, since a description or a placeholder text is not
    // the object that the user wants to store. A failure is reported on the console instead.
    const object = await this.#tryQueryObjectContent(model, '');
    if (object) {
      await model.target().model(ConsoleModel)?.saveToTempVariable(Context.instance().flavor(ExecutionContext), object);
    } else {
      Console.instance().error(i18nString(UIStrings.previewIsNotAvailable));
    }
  }

  /** Other objects that the row names. */
  protected mentionedObjects(): Array<{name: string; id: string}> {
    return [];
  }

  populateContextMenu(menu: ContextMenu): void {
    const section = menu.revealSection();
    const addRevealItem = (label: string, id: string) =>
      section.appendItem(label, () => this.grid.dataDisplayDelegate.showObject(id, summaryTitle()), {
        jslogContext: 'reveal-in-summary',
      });
    // An object without a size of its own gets no item to reveal it.
    if (this.node.selfSize) {
      addRevealItem(i18nString(UIStrings.revealInSummaryView), String(this.node.id));
    }
    for (const {name, id} of this.mentionedObjects()) {
      addRevealItem(i18nString(UIStrings.revealObjectSWithIdSInSummary, {PH1: name, PH2: id}), id);
    }
    const model = this.grid.heapProfilerModel;
    // Storing needs a live object to ask for, so the item is left out when the grid has no model.
    if (model) {
      section.appendItem(i18nString(UIStrings.storeAsGlobalVariable), () => void this.#storeAsGlobalVariable(model), {
        jslogContext: 'store-as-global-variable',
      });
    }
    if (this.#linkElement) {
      menu.appendApplicableItems(this.#linkElement);
    }
  }
}

/**
 * By type of edge. Types that are missing here get the plain 'name' style.
 */
const EDGE_NAME_STYLES: Record<string, string> = {
  context: 'object-value-number',
  internal: 'object-value-null',
  hidden: 'object-value-null',
  weak: 'object-value-null',
};

/** An object as it is reached through an edge. */
export class EdgeDataGridNode extends HeapObjectDataGridNode {
  /** Whether the object also appears in a row above. Such a row is not expanded again. */
  protected readonly isCycle: boolean = false;
  readonly #edge: Edge;
  /**
   * The way up that the cycle check takes. It ends with null at the root of a tree, and at the
   * first edge below an instance.
   */
  readonly #parentObjectNode: EdgeDataGridNode | null;

  constructor(grid: SnapshotDataGrid, snapshot: SnapshotProxy, edge: Edge, parent: EdgeDataGridNode | null) {
    super(grid, snapshot, edge.node);
    this.#edge = edge;
    this.#parentObjectNode = parent;
    // Compares the object with those above it, up to the first match. In a chain A, B, A the lower
    // A meets the upper one two steps up and is marked.
    for (let ancestor = parent; ancestor && !this.isCycle; ancestor = ancestor.#parentObjectNode) {
      this.isCycle = ancestor.node.nodeIndex === edge.node.nodeIndex;
    }
  }

  protected override createChildNode(edge: Edge): EdgeDataGridNode {
    return new EdgeDataGridNode(this.grid, this.snapshot, edge, this);
  }

  protected override async updateHasChildren(): Promise<void> {
    // A repeated object is never said to have children. Without this, two objects that refer to
    // each other could be unfolded without end.
    if (!this.isCycle) {
      await super.updateHasChildren();
    }
  }

  protected edgeNodeSeparator(): string {
    return '::';
  }

  protected override prefixObjectCell(container: HTMLElement): void {
    const {name, type} = this.#edge;
    const label = container.createChild('span', `property-name ${EDGE_NAME_STYLES[type] ?? 'name'}`);
    // An element edge named 3 is shown as [3]. Other edges show their name, or the placeholder if
    // it is empty.
    label.textContent = type === 'element' ? `[${name}]` : name || i18nString(UIStrings.emptyPlaceholder);
    container.createChild('span', 'grayed').textContent = this.edgeNodeSeparator();
    container.classList.toggle('cycled-ancestor-node', this.isCycle);
  }

  /** The edges of a WeakMap entry name its key, value and table. */
  protected override mentionedObjects(): Array<{name: string; id: string}> {
    return [...this.#edge.name.matchAll(/\(([^@)]*) @(\d+)\)/g)].map(([, name, id]) => ({name, id}));
  }
}

/** An object that holds the one above it. */
export class RetainerDataGridNode extends EdgeDataGridNode {
  /**
   * Narrows the type and nothing more. Without "declare", this could become a field of its own
   * that is reset to undefined after the base constructor has set it.
   */
  declare protected readonly grid: RetainersDataGrid;

  constructor(grid: RetainersDataGrid, snapshot: SnapshotProxy, edge: Edge, parent: RetainerDataGridNode | null) {
    super(grid, snapshot, edge, parent);
    if (edge.node.ignored) {
      // Puts the word in the place of a number in the distance column.
      this.data = {distance: i18nString(UIStrings.ignored)};
    }
  }

  protected override createProvider(): ItemProvider {
    return this.snapshot.createRetainingEdgesProvider(this.node.nodeIndex);
  }

  protected override createChildNode(edge: Edge): RetainerDataGridNode {
    return new RetainerDataGridNode(this.grid, this.snapshot, edge, this);
  }

  protected override comparator(): ComparatorConfig {
    const config = super.comparator();
    // Replaces the first field alone. Direction and tie-break stay those of the base class. The
    // order matters beyond display, because expandRetainersChain follows whichever child comes
    // first.
    return config.fieldName1 === 'distance' ? {...config, fieldName1: '!edgeDistance'} : config;
  }

  protected override edgeNodeSeparator(): string {
    return i18nString(UIStrings.inElement);
  }

  protected override prefixObjectCell(container: HTMLElement): void {
    super.prefixObjectCell(container);
    container.classList.toggle('unreachable-ancestor-node', !this.isReachable());
  }

  isReachable(): boolean {
    // Unreachable objects have distances from this constant upwards, so in ascending order they
    // come after the reachable ones.
    return this.node.distance < baseUnreachableDistance;
  }

  override expand(): void {
    // Opening a row by hand also opens the chain below it. The check keeps a row that is already
    // open from starting another.
    if (!this.expanded && this.hasChildren()) {
      super.expand();
      inBackground(this.expandRetainersChain());
    }
  }

  /** Opens the first retainer, and its first in turn. Sorted by distance, that is the shortest path to a root. */
  async expandRetainersChain(levels = MAX_RETAINER_CHAIN_LENGTH): Promise<void> {
    await this.ensurePopulated();
    const [first] = this.children;
    // Goes on while the first retainer is reachable, not a repetition and more than one step from
    // a root. If the first retainers in turn have distances 3, 2 and 1, those at 3 and 2 are
    // opened, and the one at 1 is visible but stays closed.
    if (
      levels > 1 &&
      first instanceof RetainerDataGridNode &&
      first.node.distance > 1 &&
      first.isReachable() &&
      !first.isCycle
    ) {
      await first.ensurePopulated();
      // Calling expand() here would start a second chain from this row, with a fresh count of
      // levels, next to the one that is running.
      first.#expandAlone();
      await first.expandRetainersChain(levels - 1);
    }
  }

  #expandAlone(): void {
    super.expand();
  }

  override populateContextMenu(menu: ContextMenu): void {
    super.populateContextMenu(menu);
    const {ignored, nodeIndex} = this.node;
    const toggle = async () => {
      // Awaited before the rebuild, so that the new tree is read with the change applied. The
      // rebuild replaces the whole tree, this row included.
      await (ignored
        ? this.snapshot.unignoreNodeInRetainersView(nodeIndex)
        : this.snapshot.ignoreNodeInRetainersView(nodeIndex));
      await this.grid.dataSourceChanged();
    };
    menu
      .revealSection()
      .appendItem(
        i18nString(ignored ? UIStrings.stopIgnoringThisRetainer : UIStrings.ignoreThisRetainer),
        () => inBackground(toggle()),
        {
          jslogContext: ignored ? 'stop-ignoring-this-retainer' : 'ignore-this-retainer',
        },
      );
  }
}

/** An object below the row of its class. */
export class InstanceDataGridNode extends HeapObjectDataGridNode {
  constructor(grid: SnapshotDataGrid, snapshot: SnapshotProxy, node: Node, isDeleted: boolean) {
    super(grid, snapshot, node);
    const size = formatBytesToKb(node.selfSize);
    // The bullet stands in the count column because the row is one object, not a number of them. A
    // deleted object fills the columns for removed objects, any other those for added ones.
    this.data = isDeleted ? {removedCount: '\u2022', removedSize: size} : {addedCount: '\u2022', addedSize: size};
  }

  protected override createChildNode(edge: Edge): EdgeDataGridNode {
    // An instance row is not an edge row and can't be part of the chain of ancestors, so the check
    // for cycles starts afresh below it.
    return new EdgeDataGridNode(this.grid, this.snapshot, edge, null);
  }

  protected override comparator(): ComparatorConfig {
    const ascending = this.grid.isSortOrderAscending();
    // These columns order the edges below an instance too. Added and freed size both mean the
    // object's own size there, while the count columns fall through to the order by edge name.
    switch (this.grid.sortColumnId()) {
      case 'distance':
        return comparatorConfig('distance', ascending, 'retainedSize', false);
      case 'addedSize':
      case 'removedSize':
        return comparatorConfig('selfSize', ascending, '!edgeName', true);
      default:
        return super.comparator();
    }
  }
}

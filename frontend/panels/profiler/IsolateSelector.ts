/*
 * Keeps a list of JavaScript VMs with their heap sizes and trends, and makes the selected one the
 * source for profiling. `IsolateManager` reports VMs that come, change or go, and each has a row
 * here. A selection, also one made by `isolateAdded`, comes back from the list control through
 * `selectedItemChanged`, which publishes the models in the `Context`. Rows and published models
 * are followed from construction on, shown or not, while the sizes in the rows are refreshed only
 * between `wasShown` and `willHide`. The sum of the rows is in an element of its own, which the
 * owner has to place.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {type Isolate, IsolateManager, MemoryTrendWindowMs, type Observer} from '#core/sdk/profiling/IsolateManager.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  javascriptVmInstances: 'JavaScript VM instances',
  totalJsHeapSize: 'Total JS heap size',
  totalPageJsHeapSizeAcrossAllVm: 'Total page JS heap size across all VM instances.',
  totalPageJsHeapSizeChangeTrend: 'Total page JS heap size change trend over the last {PH1} minutes.',
  heapSizeInUseByLiveJsObjects: 'Heap size in use by live JS objects.',
  heapSizeChangeTrendOverTheLastS: 'Heap size change trend over the last {PH1} minutes.',
  changeRate: '{PH1}/s',
  increasingBySPerSecond: 'increasing by {PH1} per second',
  decreasingBySPerSecond: 'decreasing by {PH1} per second',
  empty: '(empty)',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/IsolateSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const TREND_MINUTES = Math.round(MemoryTrendWindowMs / 60_000);
/** Bytes per second below which a change is noise. */
const MIN_SHOWN_RATE = 1000;

/** A heap's size, its trend and its name. */
class UsageRow {
  readonly element = document.createElement('div');
  readonly #size = this.element.createChild('div', 'profile-memory-usage-item-size');
  readonly #trend = this.element.createChild('div', 'profile-memory-usage-item-trend');
  readonly name = this.element.createChild('div', 'profile-memory-usage-item-name');

  constructor(sizeTooltip: string, trendTooltip: string) {
    this.element.className = 'profile-memory-usage-item hbox';
    this.#size.title = sizeTooltip;
    this.#trend.title = trendTooltip;
  }

  /** No heap is empty, so 0 stands for an unknown size: it has not been measured yet, or the target doesn't tell it. */
  setUsage(size: number, ratePerMillisecond: number): void {
    this.#size.textContent = size ? bytesToString(size) : '–';
    IsolateSelector.formatTrendElement(ratePerMillisecond, this.#trend);
  }
}

class ListItem extends UsageRow {
  readonly isolate: Isolate;

  constructor(isolate: Isolate) {
    super(
      i18nString(UIStrings.heapSizeInUseByLiveJsObjects),
      i18nString(UIStrings.heapSizeChangeTrendOverTheLastS, {PH1: TREND_MINUTES}),
    );
    this.isolate = isolate;
    ARIAUtils.markAsOption(this.element);
    this.updateTitle();
  }

  updateStats(): void {
    this.setUsage(this.isolate.usedHeapSize(), this.isolate.usedHeapSizeGrowRate());
  }

  updateTitle(): void {
    // Models with the same label share a line: three labelled `w` become `w (3)`. The lines keep
    // the order of the models, as a Map iterates in the order of insertion.
    const counts = new Map<string, number>();
    for (const model of this.isolate.models) {
      const label = labelOf(model.target());
      counts.set(label, (counts.get(label) ?? 0) + 1);
    }
    this.name.removeChildren();
    for (const [label, count] of counts) {
      const line = this.name.createChild('div');
      line.textContent = line.title = count > 1 ? `${label} (${count})` : label;
    }
  }
}

function labelOf(target: Target): string {
  const name = target.name();
  const domain = ParsedURL.fromString(target.inspectedURL())?.domain() ?? '';
  const isPrimary = target === TargetManager.instance().primaryPageTarget();
  // The primary page goes by its name alone, while other targets get their domain in front, as in
  // `domain: name`. Without a domain the name stands alone. On the primary page the domain
  // replaces a missing name, and `(empty)` is for a target with neither.
  return target.decorateLabel(
    domain && !isPrimary ? `${domain}: ${name}` : name || domain || i18nString(UIStrings.empty),
  );
}

/** The list of VMs. It publishes the chosen one's models as flavors, and every profile type records from those. */
export class IsolateSelector extends VBox implements ListDelegate<ListItem>, Observer {
  readonly #items = new ListModel<ListItem>();
  readonly #list = new ListControl(this.#items, this, ListMode.NonViewport);
  readonly #total = new UsageRow(
    i18nString(UIStrings.totalPageJsHeapSizeAcrossAllVm),
    i18nString(UIStrings.totalPageJsHeapSizeChangeTrend, {PH1: TREND_MINUTES}),
  );

  constructor() {
    super(false);
    this.#list.element.classList.add('javascript-vm-instances-list');
    ARIAUtils.setLabel(this.#list.element, i18nString(UIStrings.javascriptVmInstances));
    this.contentElement.append(this.#list.element);
    this.#total.name.textContent = i18nString(UIStrings.totalJsHeapSize);
    this.#updateTotal();

    // Comes after the list is set up, since `isolateAdded` inserts into it and selects in it as
    // soon as it is called.
    IsolateManager.instance().observeIsolates(this);
    TargetManager.instance().addEventListener('NameChanged', this.#targetChanged, this);
    TargetManager.instance().addEventListener('InspectedURLChanged', this.#targetChanged, this);
  }

  /** A change too small to tell leaves the element as it is. */
  static formatTrendElement(ratePerMillisecond: number, element: Element): void {
    const perSecond = ratePerMillisecond * 1000;
    // The rate comes in bytes per millisecond: 2 makes 2000 per second and is shown as an
    // increase, while -0.5 makes 500 per second and is below the limit. Written as a negation, the
    // test also turns away NaN.
    if (!(Math.abs(perSecond) >= MIN_SHOWN_RATE)) {
      return;
    }
    const values = {PH1: bytesToString(Math.abs(perSecond))};
    const isIncreasing = perSecond > 0;
    element.textContent = `${isIncreasing ? '⬆' : '⬇'}${i18nString(UIStrings.changeRate, values)}`;
    element.classList.toggle('increasing', isIncreasing);
    // The visible text gives the direction only as an arrow, so the label puts it into words.
    ARIAUtils.setLabel(
      element,
      i18nString(isIncreasing ? UIStrings.increasingBySPerSecond : UIStrings.decreasingBySPerSecond, values),
    );
  }

  totalMemoryElement(): Element {
    return this.#total.element;
  }

  override wasShown(): void {
    super.wasShown();
    IsolateManager.instance().addEventListener('MemoryChanged', this.#memoryChanged, this);
  }

  override willHide(): void {
    IsolateManager.instance().removeEventListener('MemoryChanged', this.#memoryChanged, this);
    super.willHide();
  }

  isolateAdded(isolate: Isolate): void {
    const item = new ListItem(isolate);
    const isPrimary = isolate.runtimeModel()?.target() === TargetManager.instance().primaryPageTarget();
    // The primary page goes to the top whenever it arrives, and what lands at index 0 is selected.
    // So the first VM is selected at once, and a primary page added later takes the selection
    // over, even from a VM that the user chose.
    const index = isPrimary ? 0 : this.#items.length;
    this.#list.element.tabIndex = 0;
    this.#items.insert(index, item);
    if (index === 0) {
      this.#list.selectItem(item);
    }
    this.#updateTotal();
  }

  isolateChanged(isolate: Isolate): void {
    this.#itemOf(isolate)?.updateTitle();
    // The model that was published may be the one that has gone.
    this.#publish(this.#list.selectedItem());
  }

  isolateRemoved(isolate: Isolate): void {
    const index = this.#items.findIndex(item => item.isolate === isolate);
    if (index >= 0) {
      this.#items.remove(index);
    }
    // With nothing to select, the list leaves the Tab order; `isolateAdded` puts it back.
    this.#list.element.tabIndex = this.#items.length ? 0 : -1;
    this.#updateTotal();
  }

  /**
   * Null matches no row, so callers can pass on a lookup that found no VM.
   */
  #itemOf(isolate: Isolate | null): ListItem | undefined {
    return this.#items.find(item => item.isolate === isolate);
  }

  #targetChanged({data: target}: {data: Target}): void {
    const model = target.model(RuntimeModel);
    this.#itemOf(model && IsolateManager.instance().isolateByModel(model))?.updateTitle();
  }

  #memoryChanged({data: isolate}: {data: Isolate}): void {
    this.#itemOf(isolate)?.updateStats();
    this.#updateTotal();
  }

  /**
   * Adds up the current figures afresh instead of tracking differences, so it can follow any
   * change to the rows. A VM of unknown size adds 0, and opposite trends cancel out: 3 and -1
   * bytes per millisecond make 2, or 2000 bytes per second.
   */
  #updateTotal(): void {
    let size = 0;
    let rate = 0;
    for (const {isolate} of this.#items) {
      size += isolate.usedHeapSize();
      rate += isolate.usedHeapSizeGrowRate();
    }
    this.#total.setUsage(size, rate);
  }

  /**
   * Sets both flavors on each call. With no item, or a target that lacks one of the models, null
   * takes the place of the earlier value, so that no model of the previous selection stays behind.
   */
  #publish(item: ListItem | null): void {
    const target = item?.isolate.runtimeModel()?.target();
    Context.instance().setFlavor(HeapProfilerModel, target?.model(HeapProfilerModel) ?? null);
    Context.instance().setFlavor(CPUProfilerModel, target?.model(CPUProfilerModel) ?? null);
  }

  createElementForItem(item: ListItem): Element {
    return item.element;
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  updateSelectedItemARIA(): boolean {
    return false;
  }

  selectedItemChanged(from: ListItem | null, to: ListItem | null): void {
    // Either side can be null, when nothing was selected before or nothing is any more. In the
    // latter case the published models are cleared.
    from?.element.classList.remove('selected');
    to?.element.classList.add('selected');
    this.#publish(to);
  }
}

/*
 * Shows a sampling heap profile with bytes in place of time, both in the grid and in the flame
 * chart. Every change of the selected range builds a new tree from the header's profile, or from
 * an empty one as long as there is none. While a recording runs, each StatsUpdate adds an interval
 * to the samples that the overview draws. A range picked in the overview comes back as ordinals,
 * which choose the samples that count.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {withThousandsSeparator} from '#core/platform/NumberUtilities.ts';
import type {IdScope} from '#core/sdk/target/IdScope.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import type {ProfileTreeModel} from '#models/cpu_profile/ProfileTreeModel.ts';
import {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {type ToolbarItem, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {AllocationSamples, HeapTrackingOverview, selectedSizeLabel} from '../HeapTrackingOverview.ts';
import type {ProfileNodeFormatter} from './ProfileDataGrid.ts';
import {type FlameChartEntries, ProfileFlameChartDataProvider} from './ProfileFlameChart.ts';
import {buildPopoverTable, ProfileView} from './ProfileView.ts';
import {
  emptySamplingProfile,
  type SamplingHeapProfile,
  SamplingHeapProfileTreeModel,
} from './SamplingHeapProfileTreeModel.ts';
import type {SamplingHeapProfileHeader} from './SamplingHeapProfileType.ts';

const UIStrings = {
  selfSizeBytes: 'Self size',
  totalSizeBytes: 'Total size',
  sBytes: '{PH1} bytes',
  formatPercent: '{PH1} %',
  skb: '{PH1} kB',
  name: 'Name',
  selfSize: 'Self size',
  totalSize: 'Total size',
  url: 'URL',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/sampling/SamplingHeapProfileView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Bars as wide as the bytes that a call has allocated. */
class HeapFlameChartDataProvider extends ProfileFlameChartDataProvider {
  readonly #profile: ProfileTreeModel;
  readonly #idScope: IdScope | null;

  constructor(profile: ProfileTreeModel, idScope: IdScope | null) {
    super();
    this.#profile = profile;
    this.#idScope = idScope;
  }

  override minimumBoundary(): number {
    return 0;
  }

  override totalTime(): number {
    // The horizontal axis is bytes, so the root's total is the full width of the chart.
    return this.#profile.total;
  }

  protected override entryHasDeoptReason(): boolean {
    return false;
  }

  override formatValue(value: number): string {
    // Rounds to whole bytes before dividing: 12345.6 becomes 12346 and then 12.346.
    return i18nString(UIStrings.skb, {PH1: withThousandsSeparator(Math.round(value) / 1000)});
  }

  /**
   * Walks the tree depth-first with a stack of its own. An entry's index is its place in this
   * walk, and nodes, starts, levels and totals must all keep that same order.
   */
  protected override calculateTimelineData(): FlameChartEntries {
    const nodes: ProfileNode[] = [];
    const starts: number[] = [];
    const pending = [{node: this.#profile.root, start: 0}];
    for (let next = pending.pop(); next; next = pending.pop()) {
      nodes.push(next.node);
      starts.push(next.start);
      // The children fill the bar from its start. They are pushed from the last, so that the first is taken next.
      let end = next.start + next.node.total - next.node.self;
      // A node that starts at 100 with total 50 and self 10 has its children end at 140. With
      // children of 30 and 10, the last one starts at 130 and the first at 100. The stretch from
      // 140 to 150 stays uncovered and stands for the node's own bytes.
      for (const child of next.node.children.toReversed()) {
        end -= child.total;
        pending.push({node: child, start: end});
      }
    }
    // The root has the depth -1.
    const entryLevels = Uint16Array.from(nodes, ({depth}) => depth + 1);
    const data = FlameChartTimelineData.create({
      entryLevels,
      entryTotalTimes: Float32Array.from(nodes, ({total}) => total),
      entryStartTimes: Float64Array.from(starts),
      groups: null,
    });
    // Levels count from 0, so the depth is the highest level plus one. The reduce needs no initial
    // value, because the root is in the list even for an empty profile.
    return {data, nodes, maxStackDepth: entryLevels.reduce((max, level) => Math.max(max, level)) + 1};
  }

  override preparePopoverElement(entry: number): Element | null {
    const node = this.entryNodes[entry];
    if (!node) {
      return null;
    }
    // Only the text of the link is used, so this linkifier is disposed as soon as the text has
    // been read. Without a place the URL row is left out.
    const linkifier = new Linkifier();
    const place = linkifier.maybeLinkifyConsoleCallFrame(this.#idScope, node.callFrame)?.textContent;
    linkifier.dispose();
    return buildPopoverTable([
      {title: i18nString(UIStrings.name), value: this.entryTitle(entry)},
      {title: i18nString(UIStrings.selfSize), value: bytesToString(node.self)},
      {title: i18nString(UIStrings.totalSize), value: bytesToString(node.total)},
      ...(place ? [{title: i18nString(UIStrings.url), value: place}] : []),
    ]);
  }
}

export class SamplingHeapProfileView extends ProfileView {
  protected override readonly formatter: ProfileNodeFormatter = {
    formatValue: bytesToString,
    formatValueAccessibleText: value => i18nString(UIStrings.sBytes, {PH1: value}),
    formatPercent: percent => i18nString(UIStrings.formatPercent, {PH1: percent.toFixed(2)}),
    // The header is read when a node is linkified and not before. This initializer runs ahead of
    // the constructor's body, when #header isn't set yet.
    linkifyNode: ({profileNode}) =>
      this.linkifier.maybeLinkifyConsoleCallFrame(this.#header.idScope(), profileNode.callFrame, {
        className: 'profile-node-file',
        inlineFrameIndex: 0,
      }),
  };
  readonly #header: SamplingHeapProfileHeader;
  readonly #selectedSizeText = new ToolbarText();
  readonly #samples = new AllocationSamples();
  /**
   * The highest ordinal seen in any update. The next interval begins one above it.
   */
  #highestOrdinal = 0;

  constructor(header: SamplingHeapProfileHeader) {
    super({self: i18nString(UIStrings.selfSizeBytes), total: i18nString(UIStrings.totalSizeBytes)}, header);
    // Has to come before setSelectionRange, which reads the header for the profile.
    this.#header = header;
    this.setSelectionRange();
    if (!header.profile()) {
      void this.#followUntilComplete();
    }
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    return [...(await super.toolbarItems()), this.#selectedSizeText];
  }

  protected override createFlameChartDataProvider(profile: ProfileTreeModel): ProfileFlameChartDataProvider {
    return new HeapFlameChartDataProvider(profile, this.#header.idScope());
  }

  /**
   * Without arguments the whole profile counts, with the sizes that its nodes carry.
   */
  setSelectionRange(minOrdinal?: number, maxOrdinal?: number): void {
    this.setProfile(
      new SamplingHeapProfileTreeModel(this.#header.profile() ?? emptySamplingProfile(), minOrdinal, maxOrdinal),
    );
  }

  /** For a view that is shown while its profile is still recorded or loaded. Only a recording has times to show. */
  async #followUntilComplete(): Promise<void> {
    const overview = new HeapTrackingOverview();
    overview.addEventListener('IdsRangeChanged', ({data: range}) => {
      this.#selectedSizeText.setText(selectedSizeLabel(range));
      this.setSelectionRange(range.minId, range.maxId);
    });
    // The overview is neither shown nor started for a file, whose samples have no times to draw.
    if (!this.#header.fromFile()) {
      overview.setSamples(this.#samples);
      overview.show(this.element, this.element.firstChild);
      overview.start();
    }
    // Listens before waiting for the profile, since the updates arrive only until then.
    this.#header.liveStats.addEventListener('StatsUpdate', ({data}) => this.#addInterval(data));
    const profile = await this.#header.profileReady();
    overview.stop();
    if (profile) {
      // Replaces the empty tree, and any selected range, by the complete profile.
      this.setSelectionRange();
      overview.updateGrid();
    }
  }

  /** Opens an interval for what was sampled since the last call, and recounts what is left of the earlier ones. */
  #addInterval(profile: SamplingHeapProfile): void {
    const {sizes, max, ids, timestamps} = this.#samples;
    const now = Date.now();
    // An update lists samples from the whole recording and not just new ones, so all sums start
    // again from 0. The arrays are changed in place because the overview holds the same object.
    // The new interval has to exist before the loop, which may add to it.
    sizes.fill(0).push(0);
    timestamps.push(now);
    ids.push(this.#highestOrdinal + 1);
    for (const {ordinal, size} of profile.samples ?? []) {
      this.#highestOrdinal = Math.max(this.#highestOrdinal, ordinal);
      // Finds the last interval that starts at or below the ordinal. With starts 1 and 11, ordinal
      // 10 goes to index 0 and ordinal 11 to index 1. The starts never decrease, which the search
      // relies on. If nothing new was sampled, two intervals share a start and the later one gets
      // the samples that follow.
      sizes[Math.max(0, upperBound(ids, ordinal) - 1)] += size;
    }
    // Keeps what the interval held when it was opened, while its entry in sizes is counted anew
    // with every update.
    max.push(sizes[sizes.length - 1]);
    this.#samples.growToFit(now);
  }
}

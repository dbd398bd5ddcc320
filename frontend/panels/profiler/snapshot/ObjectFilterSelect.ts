import * as i18n from '#core/i18n/i18n.ts';
import type {NodeFilter} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';

const UIStrings = {
  filter: 'Filter',
  allObjects: 'All objects',
  objectsAllocatedBeforeS: 'Objects allocated before {PH1}',
  objectsAllocatedBetweenSAndS: 'Objects allocated between {PH1} and {PH2}',
  duplicatedStrings: 'Duplicated strings',
  objectsRetainedByDetachedDomNodes: 'Objects retained by detached DOM nodes',
  objectsRetainedByConsole: 'Objects retained by the console',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/ObjectFilterSelect', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ALWAYS_AVAILABLE_FILTERS = [
  'duplicatedStrings',
  'objectsRetainedByDetachedDomNodes',
  'objectsRetainedByConsole',
] as const;

/** Chooses which objects the summary counts: all, those between two snapshots, or those of a named filter. */
export class ObjectFilterSelect extends ToolbarComboBox {
  /** Parallel to the options. */
  #filters: Array<NodeFilter | null> = [];

  constructor(onChange: () => void) {
    super(onChange, i18nString(UIStrings.filter), undefined, 'profiler.heap-snapshot-filter');
    // The options contain the titles of snapshots, which can be of any length.
    this.setMaxWidth(200);
  }

  /** Null while nothing is selected. */
  selectedFilter(): NodeFilter | null {
    return this.#filters[this.selectedIndex()] ?? null;
  }

  /** A named filter stays selected. Any other selection keeps its position, unless that is gone. */
  setProfiles(profiles: ReadonlyArray<{title: string; maxJSObjectId: number}>): void {
    const oldIndex = this.size() ? this.selectedIndex() : 0;
    const oldName = this.selectedFilter()?.filterName;
    this.removeOptions();
    this.#filters = [];
    const add = (label: string, filter: NodeFilter | null) => {
      this.createOption(label).disabled = !filter;
      this.#filters.push(filter);
    };

    add(i18nString(UIStrings.allObjects), {});
    for (const [index, {title, maxJSObjectId}] of profiles.entries()) {
      const previous = profiles[index - 1];
      const label = previous
        ? i18nString(UIStrings.objectsAllocatedBetweenSAndS, {PH1: previous.title, PH2: title})
        : i18nString(UIStrings.objectsAllocatedBeforeS, {PH1: title});
      add(label, {minNodeId: previous?.maxJSObjectId ?? 0, maxNodeId: maxJSObjectId});
    }
    add('\u2014'.repeat(18), null);
    for (const filterName of ALWAYS_AVAILABLE_FILTERS) {
      add(i18nString(UIStrings[filterName]), {filterName});
    }

    if (oldName) {
      this.setSelectedIndex(this.#filters.findIndex(filter => filter?.filterName === oldName));
    } else {
      this.setSelectedIndex(oldIndex <= profiles.length ? oldIndex : -1);
    }
  }
}

/*
 * Offers a drop-down with one item for each JavaScript VM and publishes the profiler model of the
 * chosen one as a context flavor. The isolate manager reports VMs that come, go or change, and a
 * map from isolate to menu item keeps the menu in step. An item's value is the isolate's id, by
 * which a selection event is traced back to its isolate.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {type Isolate, IsolateManager, type Observer} from '#core/sdk/profiling/IsolateManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {MenuItem} from '#ui/components/menus/Menu.ts';
import {SelectMenu} from '#ui/components/menus/SelectMenu.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';

const UIStrings = {
  selectJavascriptVmInstance: 'Select JavaScript VM instance',
  empty: '(empty)',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/recording/TimelineIsolateSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_TITLE_LENGTH = 29;

/**
 * Joins domain and target name, leaving out what is missing: 'example.com' and 'worker' give
 * 'example.com: worker'. The root target goes by its domain alone.
 */
function labelOf(target: Target): string {
  const name = target === TargetManager.instance().rootTarget() ? '' : target.name();
  const domain = ParsedURL.fromString(target.inspectedURL())?.domain();
  return target.decorateLabel([domain, name].filter(Boolean).join(': ') || i18nString(UIStrings.empty));
}

/** Picks the VM whose profiler the next recording uses. */
export class TimelineIsolateSelector extends ToolbarItem<object, SelectMenu> implements Observer {
  readonly #items = new Map<Isolate, MenuItem>();
  #selected: Isolate | null = null;

  constructor() {
    super(new SelectMenu());
    this.element.showArrow = true;
    this.element.showSelectedItem = true;
    this.element.jslogContext = 'isolate';
    this.element.buttonTitle = i18nString(UIStrings.selectJavascriptVmInstance);
    this.element.addEventListener('selectmenuselected', ({itemValue}) =>
      this.#select([...this.#items.keys()].find(isolate => isolate.id() === itemValue) ?? null),
    );
    IsolateManager.instance().observeIsolates(this);
    for (const type of ['NameChanged', 'InspectedURLChanged'] as const) {
      // Labels are made from names and URLs of targets, so a change in either rebuilds every item.
      TargetManager.instance().addEventListener(type, () => {
        for (const isolate of this.#items.keys()) {
          this.isolateChanged(isolate);
        }
      });
    }
  }

  isolateAdded(isolate: Isolate): void {
    const item = this.element.appendChild(new MenuItem());
    item.value = isolate.id();
    // Must precede `isolateChanged`, which finds the item through this map.
    this.#items.set(isolate, item);
    this.isolateChanged(isolate);
  }

  isolateRemoved(isolate: Isolate): void {
    this.#items.get(isolate)?.remove();
    this.#items.delete(isolate);
    // Removing the chosen VM clears the flavor too, so no profiler of a vanished VM stays
    // selected.
    if (isolate === this.#selected) {
      this.#select(null);
    }
  }

  /**
   * Rebuilds the item with one line per distinct label. Three models labelled 'example.com' become
   * 'example.com (3)', a single one has no count.
   */
  isolateChanged(isolate: Isolate): void {
    const item = this.#items.get(isolate);
    item?.replaceChildren();
    for (const [label, {length}] of Map.groupBy(isolate.models, model => labelOf(model.target()))) {
      item?.createChild('div').append(length > 1 ? `${label} (${length})` : label);
    }
  }

  #select(selected: Isolate | null): void {
    this.#selected = selected;
    for (const [isolate, item] of this.#items) {
      item.selected = isolate === selected;
    }
    // An item without text would leave the button blank, hence `||` and not `??`.
    this.element.buttonTitle = selected
      ? this.#items.get(selected)?.textContent?.slice(0, MAX_TITLE_LENGTH) || i18nString(UIStrings.empty)
      : i18nString(UIStrings.selectJavascriptVmInstance);
    // Null both when nothing is selected and when the VM's target has no profiler model.
    Context.instance().setFlavor(CPUProfilerModel, selected?.runtimeModel()?.target().model(CPUProfilerModel) ?? null);
  }
}

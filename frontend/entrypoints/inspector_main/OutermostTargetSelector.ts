/*
 * Keeps a sorted list of outermost targets in a toolbar drop-down and ties its selection to the
 * Target flavor of the context. Events of the target manager add, remove and re-sort entries. A
 * change of flavor selects the matching row, and a pick by the user sets the flavor. The
 * comparison with the current page in itemSelected keeps a selection that merely mirrors the
 * flavor from setting it again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {SoftDropDown, type SoftDropDownDelegate} from '#ui/legacy/menus/SoftDropDown.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import styles from './outermostTargetSelector.css?inline';

const UIStrings = {
  targetNotSelected: 'Page: Not selected',
  targetS: 'Page: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/OutermostTargetSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let instance: OutermostTargetSelector | undefined;

/** Chooses the page that the panels show. It appears once there are several, as with a prerendered one. */
export class OutermostTargetSelector implements Observer, SoftDropDownDelegate<Target>, ToolbarItemProvider {
  readonly #targets = new ListModel<Target>();
  readonly #dropDown = new SoftDropDown(this.#targets, this);
  readonly #item = new ToolbarItem(this.#dropDown.element);

  private constructor() {
    this.#dropDown.setRowHeight(36);
    this.#item.element.classList.add('toolbar-has-dropdown');
    this.#item.setTitle(i18nString(UIStrings.targetNotSelected));
    // Both states follow from the count: an empty list is disabled and hidden, a single page is
    // enabled but still hidden, and two or more are shown.
    const update = () => {
      this.#item.setEnabled(this.#targets.length > 0);
      this.#item.setVisible(this.#targets.length > 1);
    };
    this.#targets.addEventListener('ItemsReplaced', update);
    update();
    const manager = TargetManager.instance();
    manager.addEventListener('NameChanged', ({data}) => this.#targetChanged(data));
    // This event brings target info and not a target, so the id is looked up first. An id that the
    // manager doesn't know gives null, which the handler ignores.
    manager.addModelListener(
      ChildTargetManager,
      'TargetInfoChanged',
      ({data}) => this.#targetChanged(manager.targetById(data.targetId)),
      this,
    );
    manager.observeTargets(this);
    Context.instance().addFlavorChangeListener(Target, () => this.#showCurrent());
  }

  static instance({forceNew = false} = {}): OutermostTargetSelector {
    if (!instance || forceNew) {
      instance = new OutermostTargetSelector();
    }
    return instance;
  }

  item(): ToolbarItem {
    return this.#item;
  }

  targetAdded(target: Target): void {
    // A target nested in another one has a different outermost target, and so gets no row.
    if (target.outermostTarget() === target) {
      this.#targets.insertWithComparator(target, compareTargets);
      // If the flavor already points into this page, no change of flavor needs to follow, so its
      // row is selected here.
      if (target === currentPage()) {
        this.#showCurrent();
      }
    }
  }

  targetRemoved(target: Target): void {
    const index = this.#targets.indexOf(target);
    // Nested targets were never added, so a missing index is a normal case.
    if (index !== -1) {
      this.#targets.remove(index);
    }
  }

  #targetChanged(target: Target | null): void {
    if (target && this.#targets.indexOf(target) !== -1) {
      // A new address or subtype can move an entry, so a copy is sorted and put in place of the
      // whole list. The current page is then selected again, as its row may have moved.
      this.#targets.replaceAll([...this.#targets].sort(compareTargets));
      if (target === currentPage()) {
        this.#showCurrent();
      }
    }
  }

  #showCurrent(): void {
    this.#dropDown.selectItem(currentPage());
  }

  titleFor(target: Target): string {
    return target.name();
  }

  createElementForItem(target: Target): Element {
    const element = document.createElement('div');
    const root = createShadowRootWithCoreStyles(element, {cssFile: styles});
    // The primary page is told apart by its address, with the inspected URL as the fallback while
    // it has no target info. Others show their subtype, or an empty line if they have none.
    const isPrimary = target === TargetManager.instance().primaryPageTarget();
    root.createChild('div', 'title').textContent = trimEndWithMaxLength(this.titleFor(target), 100);
    root.createChild('div', 'subtitle').textContent = isPrimary
      ? displayNameForURL(target.targetInfo()?.url ?? target.inspectedURL())
      : (target.targetInfo()?.subtype ?? '');
    return element;
  }

  isItemSelectable(): boolean {
    return true;
  }

  highlightedItemChanged(
    _from: Target | null,
    _to: Target | null,
    fromElement: Element | null,
    toElement: Element | null,
  ): void {
    fromElement?.classList.remove('highlighted');
    toElement?.classList.add('highlighted');
  }

  itemSelected(target: Target | null): void {
    this.#item.setTitle(
      target ? i18nString(UIStrings.targetS, {PH1: this.titleFor(target)}) : i18nString(UIStrings.targetNotSelected),
    );
    // The flavor may be a target nested in the selected page. Since currentPage() gives its
    // outermost target, selecting the row of that page leaves the finer choice as it is. A null
    // selection changes the title alone.
    if (target && target !== currentPage()) {
      Context.instance().setFlavor(Target, target);
    }
  }
}

/**
 * Maps the flavor, which may be a nested target, to the entry that stands for it in the list.
 * Gives null while no flavor is set.
 */
function currentPage(): Target | null {
  return Context.instance().flavor(Target)?.outermostTarget() ?? null;
}

/** Pages that the user sees come first. */
function compareTargets(a: Target, b: Target): number {
  const first = a.targetInfo();
  const second = b.targetInfo();
  if (!first || !second) {
    return 0;
  }
  // A page without a subtype against one that has it gives 0 - 1 = -1 and comes first, whatever
  // the addresses are. Two of the same kind give 0, and then the URLs decide.
  return Number(Boolean(first.subtype)) - Number(Boolean(second.subtype)) || first.url.localeCompare(second.url);
}

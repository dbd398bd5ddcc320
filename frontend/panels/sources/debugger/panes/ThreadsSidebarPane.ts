/*
 * Lists the debugger models of all observed targets and marks the one whose target is the current
 * Target flavor. The flavor is the single source of truth: a click on a row sets it and nothing
 * else, and the flavor listener then moves the list's selection and redraws. Rows are snapshots
 * without listeners of their own to model changes, so events about names, execution contexts and
 * pauses rebuild them all.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ListControl, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './paneList.css?inline';
import {RowListDelegate} from './RowListDelegate.ts';

const UIStrings = {
  threads: 'Threads',
  paused: 'paused',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/panes/ThreadsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Lists the targets that can be debugged; a click makes one the current target. */
export class ThreadsSidebarPane extends VBox implements SDKModelObserver<DebuggerModel> {
  readonly #models = new ListModel<DebuggerModel>();
  /**
   * These fields depend on their order: the list takes both the model list and the delegate when
   * it is constructed.
   */
  readonly #delegate = new RowListDelegate(this, createRow);
  readonly #list = new ListControl(this.#models, this.#delegate, ListMode.NonViewport);

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.setAttribute('jslog', `${VisualLogging.section('sources.threads')}`);
    ARIAUtils.setLabel(this.#list.element, i18nString(UIStrings.threads));
    this.contentElement.append(this.#list.element);

    const targets = TargetManager.instance();
    Context.instance().addFlavorChangeListener(Target, this.#followCurrentTarget, this);
    targets.addEventListener('NameChanged', this.#refresh, this);
    targets.addModelListener(RuntimeModel, 'ExecutionContextCreated', this.#refresh, this);
    targets.addModelListener(RuntimeModel, 'ExecutionContextChanged', this.#refresh, this);
    for (const event of ['DebuggerPaused', 'DebuggerResumed', 'GlobalObjectCleared'] as const) {
      targets.addModelListener(DebuggerModel, event, this.#refresh, this);
    }
    // Observing comes last, so that the list is attached and the listeners are in place before the
    // first call of modelAdded.
    targets.observeModels(DebuggerModel, this);
  }

  modelAdded(model: DebuggerModel): void {
    this.#models.insert(this.#models.length, model);
    // The target may have become current before its debugger model was there. In that case
    // #followCurrentTarget found no row to select, and it is made up for here.
    if (isCurrent(model)) {
      this.#list.selectItem(model, false, true);
    }
  }

  modelRemoved(model: DebuggerModel): void {
    // Expects a model that modelAdded has inserted before.
    this.#models.remove(this.#models.indexOf(model));
  }

  #followCurrentTarget(): void {
    // If the current target has no debugger model in the list, null clears the selection.
    this.#list.selectItem(this.#models.find(isCurrent) ?? null, false, true);
    // Selecting alone isn't enough: the "selected" class and the ARIA state are set in createRow,
    // so going from one target to another leaves both rows with their old look until they are
    // built anew.
    this.#refresh();
  }

  #refresh(): void {
    this.#delegate.keepingFocus(() => this.#list.refreshAllItems());
  }
}

function isCurrent(model: DebuggerModel): boolean {
  return model.target() === Context.instance().flavor(Target);
}

function createRow(model: DebuggerModel): HTMLElement {
  const row = document.createElement('div');
  row.className = 'pane-row thread-item';
  row.classList.toggle('selected', isCurrent(model));
  // Rows start outside the tab order. RowListDelegate gives tabIndex 0 to the selected one, so
  // that Tab reaches the list at a single place.
  row.tabIndex = -1;
  ARIAUtils.markAsOption(row);
  ARIAUtils.setSelected(row, isCurrent(model));
  row.createChild('div', 'pane-row-title thread-item-title').textContent = titleOf(model);
  row.createChild('div', 'pane-row-note flex-none thread-item-paused-state').textContent = model.isPaused()
    ? i18nString(UIStrings.paused)
    : '';
  row.append(Icon.create('large-arrow-right-filled', 'selection-arrow selected-thread-icon'));
  onInvokeElement(row, event => {
    event.consume(true);
    Context.instance().setFlavor(Target, model.target());
  });
  return row;
}

function titleOf(model: DebuggerModel): string {
  const target = model.target();
  // Empty strings fall through as well as missing values: first the context's label, then the
  // target's name, then the display name of its URL, and an empty title if that can't be parsed.
  const label = model.runtimeModel().defaultExecutionContext()?.label();
  // A frame whose address has no file name is only known by its host.
  return label || target.name() || (ParsedURL.fromString(target.inspectedURL())?.displayName ?? '');
}

/*
 * Contains the three panes for speculative loading: the summary of the current page, the rule sets
 * and the speculations. PreloadingViewBase listens to the models in scope and asks for an update,
 * and performUpdate then refreshes the warning bar and has the subclass refill its content from
 * the model. User actions take the same path: a handler stores an id or a filter in a field and
 * requests an update, so the elements are filled in updateContent alone. The stored ids can
 * outlive what they refer to, so each update looks them up again.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {PreloadingModel} from '#core/sdk/preloading/PreloadingModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {createTopToolbar} from '#panels/application/components/topToolbar.ts';
import type {AttemptViewWithFilter, RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {SoftDropDown, type SoftDropDownDelegate} from '#ui/legacy/menus/SoftDropDown.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {PreloadingDisabledInfobar} from './PreloadingDisabledInfobar.ts';
import {PRELOADING_DOCUMENTATION, preloadsStatusSummary, ruleSetTitles} from './PreloadingString.ts';
import {RuleSetDetailsView, RuleSetGrid} from './ruleSetElements.ts';
import {PreloadingDetailsReportView, PreloadingGrid} from './speculationElements.ts';
import {UsedPreloadingView} from './UsedPreloadingView.ts';

const UIStrings = {
  noRulesDetected: 'No rules detected',
  rulesDescription: 'On this page you can see the speculation rules by which the page prefetches and prerenders.',
  prettyPrint: 'Pretty print',
  noSpeculationsDetected: 'No speculations detected',
  speculationsDescription: 'On this page you can follow the prefetches and prerenders of the page.',
  filterByRuleSet: 'Filter by rule set',
  allSpeculativeLoads: 'All speculative loads',
  noSpeculations: '(no speculations)',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/PreloadingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A view of the speculative loads of the scope target, below the bar that tells when they are turned off. */
abstract class PreloadingViewBase extends VBox {
  readonly #warnings = new PreloadingDisabledInfobar();
  #content?: Widget;

  constructor(jslogContext: string) {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane(jslogContext)}`);
    this.#warnings.style.flex = 'none';
    this.element.append(this.#warnings);
    const manager = TargetManager.instance();
    // Changes are ignored while the view is hidden. That loses nothing, because wasShown requests
    // an update and updateContent reads everything afresh from the model.
    const update = () => this.isShowing() && this.requestUpdate();
    manager.addScopeChangeListener(update);
    manager.addModelListener(PreloadingModel, 'ModelUpdated', update, this, {scoped: true});
    manager.addModelListener(PreloadingModel, 'WarningsUpdated', update, this, {scoped: true});
  }

  /**
   * Looked up on each access, since the scope target can change during the life of the view. Null
   * without a scope target or when the target has no such model, so the subclasses must cope with
   * that.
   */
  protected get model(): PreloadingModel | null {
    return TargetManager.instance().scopeTarget()?.model(PreloadingModel) ?? null;
  }

  protected get pageURL(): string {
    return TargetManager.instance().scopeTarget()?.inspectedURL() ?? '';
  }

  /** By id. */
  protected ruleSetTitles(): Map<string, string> {
    return ruleSetTitles(this.model?.getAllRuleSets().map(({value}) => value) ?? [], this.pageURL);
  }

  /** Brings the content up to date and gives the widget to show. */
  protected abstract updateContent(): Widget;

  override wasShown(): void {
    super.wasShown();
    this.requestUpdate();
  }

  /**
   * The content widget is swapped only when updateContent returns another one than last time, for
   * example when the first rule set arrives and the split view takes the place of the empty state.
   * Otherwise the widget stays attached and just has new data.
   */
  override performUpdate(): void {
    this.#warnings.data = this.model?.warnings ?? null;
    const content = this.updateContent();
    if (content !== this.#content) {
      this.#content?.detach();
      this.#content = content;
      content.show(this.element);
    }
  }
}

function createEmptyState(title: string, description: string): EmptyWidget {
  const widget = new EmptyWidget(title, description);
  widget.appendLink(PRELOADING_DOCUMENTATION);
  return widget;
}

export class PreloadingSummaryView extends PreloadingViewBase {
  readonly #summary = new UsedPreloadingView();
  readonly #widget = asWidget(this.#summary);

  constructor() {
    super('speculative-loads');
  }

  protected override updateContent(): Widget {
    // Each representative attempt of the previous page is expanded into the attempts that were
    // used, so one entry can yield several. The null passed for the current page means no
    // restriction to a rule set.
    const {model} = this;
    // Includes a prefetch that replaced a failed prerender. It is not representative, but it served this page.
    this.#summary.data = {
      pageURL: this.pageURL,
      previousAttempts:
        model
          ?.getRepresentativePreloadingAttemptsOfPreviousPage()
          .flatMap(({value}) => model.getUsedAttemptsOfPreviousPage(value)) ?? [],
      currentAttempts: model?.getRepresentativePreloadingAttempts(null).map(({value}) => value) ?? [],
    };
    return this.#widget;
  }
}

export class PreloadingRuleSetView extends PreloadingViewBase {
  readonly #empty = createEmptyState(i18nString(UIStrings.noRulesDetected), i18nString(UIStrings.rulesDescription));
  readonly #split = new SplitWidget(false, true, undefined, 300);
  readonly #grid = new RuleSetGrid();
  readonly #details = new RuleSetDetailsView();
  readonly #prettyPrint = new ToolbarToggle(
    i18nString(UIStrings.prettyPrint),
    'brackets',
    undefined,
    'preloading-status-panel-pretty-print',
  );
  /**
   * The rule set whose details are open. It stays set when the model no longer knows the id, in
   * which case updateContent hides the details.
   */
  #focusedId: string | null = null;

  constructor() {
    super('preloading-rule-sets');
    // A click in the grid and a reveal from outside share one path, so the selected row and the
    // details can't disagree.
    this.#grid.addEventListener('select', event => this.revealRuleSet({ruleSetId: (event as CustomEvent).detail}));
    // The setting only gives the initial state. Later clicks affect this view alone, as nothing
    // here writes the setting back.
    this.#prettyPrint.setToggled(moduleSetting<boolean>('auto-pretty-print-minified').get());
    this.#prettyPrint.addEventListener('Click', () => this.requestUpdate());
    const detailsPane = new VBox();
    asWidget(this.#details, 'rule-set-details').show(detailsPane.element);
    const toolbar = detailsPane.element.appendChild(new Toolbar());
    toolbar.classList.add('resources-toolbar');
    toolbar.appendToolbarItem(this.#prettyPrint);
    this.#split.setMainWidget(asWidget(this.#grid));
    this.#split.setSidebarWidget(detailsPane);
  }

  revealRuleSet({ruleSetId}: RuleSetView): void {
    this.#focusedId = ruleSetId;
    this.requestUpdate();
  }

  /**
   * Rows, selection and details all come from the model and #focusedId in the same pass. A rule
   * set without counts gets an empty summary.
   */
  protected override updateContent(): Widget {
    const counts = this.model?.getPreloadCountsByRuleSetId();
    const titles = this.ruleSetTitles();
    const rows =
      this.model?.getAllRuleSets().map(({id, value}) => ({
        ruleSet: value,
        title: titles.get(id) ?? '',
        summary: preloadsStatusSummary(counts?.get(id)),
      })) ?? [];
    this.#grid.data = {rows, selectedId: this.#focusedId};
    const focused = this.model?.getRuleSetById(this.#focusedId ?? '');
    if (focused) {
      // The update is asynchronous and isn't awaited, so the pane can be opened before the details
      // have finished rendering.
      void this.#details.update(focused, this.#prettyPrint.isToggled());
      this.#split.showBoth();
    } else {
      this.#split.hideSidebar();
    }
    return rows.length ? this.#split : this.#empty;
  }
}

/** The item of the drop-down that stands for all rule sets. */
const ALL_RULE_SETS = 'all';
const MAX_SELECTOR_WIDTH = 315;

export class PreloadingAttemptView extends PreloadingViewBase {
  readonly #empty = createEmptyState(
    i18nString(UIStrings.noSpeculationsDetected),
    i18nString(UIStrings.speculationsDescription),
  );
  readonly #split = new SplitWidget(false, true, undefined, 260);
  readonly #grid = new PreloadingGrid();
  readonly #details = new PreloadingDetailsReportView();
  readonly #ruleSetIds = new ListModel<string>();
  readonly #selector: SoftDropDown<string>;
  /**
   * The rule set to filter by, or null for all. The drop-down can't hold null as an item, so
   * ALL_RULE_SETS stands for it there and is translated back in the delegate.
   */
  #ruleSetId: string | null = null;
  /**
   * The id of the attempt whose details are shown. It is kept when a filter hides that attempt, so
   * the details return once the attempt is listed again.
   */
  #focusedId: string | null = null;

  constructor() {
    super('preloading-speculations');
    this.#grid.addEventListener('select', event => {
      this.#focusedId = (event as CustomEvent).detail;
      this.requestUpdate();
    });
    this.#split.setMainWidget(asWidget(this.#grid));
    this.#split.setSidebarWidget(asWidget(this.#details));
    // Choosing the item that is already in effect does nothing, which keeps the selectItem call in
    // updateContent from setting off a further update. Choosing another one goes through
    // setFilter, as a reveal from outside does.
    const delegate: SoftDropDownDelegate<string> = {
      titleFor: id => this.#titleOf(id),
      createElementForItem: id => this.#createRow(id),
      isItemSelectable: () => true,
      itemSelected: id =>
        id !== null &&
        id !== (this.#ruleSetId ?? ALL_RULE_SETS) &&
        this.setFilter({ruleSetId: id === ALL_RULE_SETS ? null : id}),
      highlightedItemChanged: () => {},
    };
    this.#selector = new SoftDropDown(this.#ruleSetIds, delegate, 'filter-by-rule-set');
    this.#selector.setRowHeight(36);
    this.#selector.element.style.maxWidth = `${MAX_SELECTOR_WIDTH}px`;
    const item = new ToolbarItem(this.#selector.element);
    item.setTitle(i18nString(UIStrings.filterByRuleSet));
    createTopToolbar(this.element).appendToolbarItem(item);
  }

  setFilter({ruleSetId}: AttemptViewWithFilter): void {
    this.#ruleSetId = ruleSetId;
    this.requestUpdate();
  }

  /**
   * The steps depend on their order: the filter is checked against the model, the drop-down gets
   * its items, the field is set, and only then is the item selected.
   */
  protected override updateContent(): Widget {
    const {model, pageURL} = this;
    // A filter whose rule set is gone, for instance after a navigation, falls back to null, and
    // the view lists all attempts again.
    const ruleSetId = model?.getRuleSetById(this.#ruleSetId ?? '')?.id ?? null;
    const ids = [ALL_RULE_SETS, ...(model?.getAllRuleSets().map(({id}) => id) ?? [])];
    this.#ruleSetIds.replaceAll(ids);
    // Must precede selectItem, because the delegate compares the selected id with this field.
    this.#ruleSetId = ruleSetId;
    this.#selector.selectItem(ruleSetId ?? ALL_RULE_SETS);
    // Estimates 7 pixels per character plus 24 for the rest. A longest title of 20 characters
    // gives 164 pixels, and one of 42 would give 318 and is capped at 315. The list of ids is
    // never empty, as it starts with ALL_RULE_SETS, so Math.max has a value to work on.
    this.#selector.setWidth(
      Math.min(MAX_SELECTOR_WIDTH, 24 + 7 * Math.max(...ids.map(id => this.#titleOf(id).length))),
    );
    const titles = this.ruleSetTitles();
    // An attempt can name rule sets for which there is no title. The filter removes them, and this
    // is what makes the non-null assertion on the title valid.
    const speculations =
      model?.getRepresentativePreloadingAttempts(ruleSetId).map(({id, value}) => ({
        id,
        pipeline: model.getPipeline(value),
        ruleSets: value.ruleSetIds.filter(id => titles.has(id)).map(id => ({id, title: titles.get(id)!})),
        pageURL,
      })) ?? [];
    this.#grid.data = speculations;
    // Searches the filtered list, so an attempt outside the current filter clears the details.
    this.#details.data = speculations.find(({id}) => id === this.#focusedId) ?? null;
    return speculations.length ? this.#split : this.#empty;
  }

  /**
   * Any id without a title gets the text for all loads. That covers ALL_RULE_SETS, and also a rule
   * set that has left the model while its row still exists.
   */
  #titleOf(id: string): string {
    return this.ruleSetTitles().get(id) ?? i18nString(UIStrings.allSpeculativeLoads);
  }

  #createRow(id: string): HTMLElement {
    const summary = preloadsStatusSummary(
      this.model?.getPreloadCountsByRuleSetId().get(id === ALL_RULE_SETS ? null : id),
    );
    const element = document.createElement('div');
    element.style.cssText =
      'display: block; overflow: hidden; padding: 2px 8px; line-height: 16px; white-space: nowrap';
    render(
      html`<div>${trimEndWithMaxLength(this.#titleOf(id), 100)}</div><div style="color: var(--sys-color-on-surface-subtle)">${summary || i18nString(UIStrings.noSpeculations)}</div>`,
      element,
    );
    return element;
  }
}

/*
 * Builds the sidebar branch for speculative loading and connects its entries to their views. The
 * views' module is imported on first need, through loaders that the tree elements and the reveal
 * methods share. To reveal something, the entry is selected first, then its view is awaited and
 * told what to focus or filter by. Constructing the branch also starts the observation of the
 * preloading models.
 */
import {lazy} from '#core/common/async/Lazy.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {PreloadingModel} from '#core/sdk/preloading/PreloadingModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AttemptViewWithFilter, RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import type {SidebarHost} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import {ViewTreeElement} from '#panels/application/sidebar/ViewTreeElement.ts';

const UIStrings = {
  speculativeLoads: 'Speculative loads',
  rules: 'Rules',
  speculations: 'Speculations',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/PreloadingTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const loadViews = () => import('./PreloadingView.ts');

/** "Speculative loads", with the rule sets and the speculations below it. */
export class PreloadingSummaryTreeElement extends SidebarCategoryTreeElement {
  readonly #rules: ViewTreeElement;
  readonly #attempts: ViewTreeElement;
  /**
   * Each view has one loader. The reveal methods rely on getting from it the same view that the
   * tree element shows, or the focus or filter would go to a view nobody sees.
   */
  readonly #summaryView = lazy(async () => new (await loadViews()).PreloadingSummaryView());
  readonly #rulesView = lazy(async () => new (await loadViews()).PreloadingRuleSetView());
  readonly #attemptsView = lazy(async () => new (await loadViews()).PreloadingAttemptView());

  constructor(panel: SidebarHost) {
    super(panel, {name: i18nString(UIStrings.speculativeLoads), key: 'preloading', icon: 'arrow-up-down'});
    const look = {icon: 'arrow-up-down', jslogContext: 'speculative-loads'};
    // The loaders are field initializers, which run right after super returns, so they can be
    // passed on here.
    this.#rules = new ViewTreeElement(panel, {
      ...look,
      title: i18nString(UIStrings.rules),
      itemURL: 'preloading://rule-set',
      loadView: this.#rulesView,
    });
    this.#attempts = new ViewTreeElement(panel, {
      ...look,
      title: i18nString(UIStrings.speculations),
      itemURL: 'preloading://attempt',
      loadView: this.#attemptsView,
    });
    this.appendChild(this.#rules);
    this.appendChild(this.#attempts);
    // Creates the models of all pages now, also of prerendered ones: the browser doesn't repeat what it reported
    // earlier.
    TargetManager.instance().observeModels(PreloadingModel, {modelAdded: () => {}, modelRemoved: () => {}});
  }

  /**
   * Selecting the entry doesn't wait for the view. It makes no difference whether the view is
   * shown before or after revealRuleSet is called, since that stores the id and every showing asks
   * for an update.
   */
  async expandAndRevealRuleSet(target: RuleSetView): Promise<void> {
    this.#rules.revealAndSelect();
    (await this.#rulesView()).revealRuleSet(target);
  }

  async expandAndRevealAttempts(target: AttemptViewWithFilter): Promise<void> {
    this.#attempts.revealAndSelect();
    (await this.#attemptsView()).setFilter(target);
  }

  protected override showContent(): void {
    void this.resourcesPanel.scheduleShowView(this.#summaryView());
  }
}

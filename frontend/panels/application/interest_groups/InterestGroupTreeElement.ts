/*
 * Puts the interest group view into the sidebar and feeds it: while a model is observed it is
 * enabled, and its access events are forwarded to the one view that this row owns.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import type {InterestGroupAccess, InterestGroupStorageModel} from './InterestGroupStorageModel.ts';
import {InterestGroupStorageView} from './InterestGroupStorageView.ts';

const UIStrings = {
  interestGroups: 'Interest groups',
} as const;
const str_ = i18n.registerUIStrings('panels/application/interest_groups/InterestGroupTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class InterestGroupTreeElement
  extends SidebarItemTreeElement
  implements SDKModelObserver<InterestGroupStorageModel>
{
  /**
   * Made together with the row and not when first shown, so that accesses reported before the page
   * is opened are collected already.
   */
  readonly #view = new InterestGroupStorageView();

  constructor(panel: SidebarHost) {
    super(panel, i18nString(UIStrings.interestGroups), false, 'interest-groups', 'database');
  }

  override get itemURL(): string {
    return 'interest-groups://';
  }

  modelAdded(model: InterestGroupStorageModel): void {
    model.enable();
    model.addEventListener('InterestGroupAccess', this.#addEvent, this);
  }

  modelRemoved(model: InterestGroupStorageModel): void {
    model.disable();
    // Method and `this` have to be the same as in `modelAdded`, or the listener would not be found
    // and would stay registered.
    model.removeEventListener('InterestGroupAccess', this.#addEvent, this);
  }

  clearEvents(): void {
    this.#view.clearEvents();
  }

  protected override showContent(): void {
    this.showView(this.#view, 'interest-groups');
  }

  #addEvent({data}: {data: InterestGroupAccess}): void {
    this.#view.addEvent(data);
  }
}

/*
 * Shows the cookies of one origin in an editable table and keeps it in step with the browser.
 * Polling, model events, refreshes and deletions all lead to `#load`, which fetches the cookies
 * and drops the answer if another model or origin has been opened meanwhile. `#showCookies` then
 * filters them, fills the table and sets the toolbar's state, while a change of the filter reuses
 * the cookies fetched last. Edited cookies that have left the origin's list are kept apart in
 * `#unlistedCookies` and added below the others. The `#listing` token tells a pending save or
 * deletion whether its list is still the one on screen.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import type {CookieModel} from '#core/sdk/network/CookieModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import * as RelatedIssue from '#models/issues_manager/RelatedIssue.ts';
import {StorageItemsView} from '#panels/application/storage/StorageItemsView.ts';
import {CookiesTable} from '#ui/legacy/components/cookie_table/CookiesTable.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CookieValuePreviewWidget} from './CookieValuePreviewWidget.ts';
import {storeCookie} from './storeCookie.ts';

const UIStrings = {
  noCookieSelected: 'No cookie selected',
  selectACookieToPreview: 'Select a cookie to preview its value',
  onlyShowCookiesWithAn: 'Only show cookies with an issue',
  onlyIssuesTooltip: 'Only show cookies that have an associated issue',
  numberOfCookies: 'Number of cookies shown in table: {PH1}',
  clearFilteredCookies: 'Clear filtered cookies',
  clearAllCookies: 'Clear all cookies',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cookies/CookieItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The browser does not report the cookies that scripts set, so the view asks while it is shown. */
const POLL_INTERVAL_MS = 1000;

/** Includes the attributes, since the model announces only changes of names and values. */
function fingerprintOf(cookies: Cookie[]): string {
  // The cookies are compared in order, so the same cookies in another order count as a change.
  return JSON.stringify(
    cookies.map(each => [
      each.key(),
      each.value(),
      each.expires(),
      each.httpOnly(),
      each.secure(),
      each.sameSite(),
      each.priority(),
    ]),
  );
}

/**
 * Compares keys, not objects, so two `Cookie` objects with the same key count as one cookie.
 */
const includes = (cookies: Cookie[], cookie: Cookie): boolean => cookies.some(each => each.key() === cookie.key());

/** The editable cookies of one origin, above a preview of the selected one. */
export class CookieItemsView extends StorageItemsView {
  readonly #table: CookiesTable;
  readonly #previewPane = new VBox();
  readonly #preview = new CookieValuePreviewWidget();
  readonly #noPreview = new EmptyWidget(
    i18nString(UIStrings.noCookieSelected),
    i18nString(UIStrings.selectACookieToPreview),
  );
  readonly #onlyIssues: ToolbarCheckbox;
  /**
   * Assigned by `setCookiesDomain`, which the constructor calls last. During that first call it is
   * still undefined, hence the `?.` when the old listener is removed.
   */
  #model!: CookieModel;
  #origin = '';
  #allCookies: Cookie[] = [];
  #shownCookies: Cookie[] = [];
  /**
   * Cookies that an edit has taken out of the list, as by another path. While they exist, their rows stay until the user
   * filters the list or opens another one, so that the next keys don't hit a neighbour.
   */
  #unlistedCookies: Cookie[] = [];
  /** Another one whenever the user opens or filters a list, so that what was begun before doesn't affect the new rows. */
  #listing = {};
  #pollTimer?: ReturnType<typeof setInterval>;

  constructor(model: CookieModel, origin: string) {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('cookies-data')}`);
    this.#table = new CookiesTable(
      false,
      (cookie, oldCookie) => this.#save(cookie, oldCookie),
      () => void this.#load(true),
      () => this.#updatePreview(),
      (cookie, done) => void this.#model.deleteCookie(cookie).then(done),
    );
    this.#table.setMinimumSize(0, 50);
    this.#previewPane.element.setAttribute('jslog', `${VisualLogging.pane('preview').track({resize: true})}`);
    const split = new SplitWidget(false, true, 'cookie-items-split-view-state');
    split.setMainWidget(this.#table);
    split.setSidebarWidget(this.#previewPane);
    split.installResizer(this.#previewPane.element.createChild('div', 'preview-panel-resizer') as HTMLElement);
    split.show(this.element);
    this.#onlyIssues = new ToolbarCheckbox(
      i18nString(UIStrings.onlyShowCookiesWithAn),
      i18nString(UIStrings.onlyIssuesTooltip),
      () => this.filterChanged(),
      'only-show-cookies-with-issues',
    );
    this.appendToolbarItem(this.#onlyIssues);
    // Has to come after the table and the checkbox exist, because it shows an empty list at once
    // and filtering reads `#onlyIssues`.
    this.setCookiesDomain(model, origin);
  }

  setCookiesDomain(model: CookieModel, origin: string): void {
    this.#model?.removeEventListener('CookieListUpdated', this.#onCookieListUpdate, this);
    this.#model = model;
    this.#origin = origin;
    this.#listing = {};
    this.#table.setCookieDomain(ParsedURL.fromString(origin)?.host ?? '');
    this.#unlistedCookies = [];
    // Empties the table right away, so that the rows of the former origin don't stay while the new
    // cookies are fetched. `#model` must be set by now, as the blocked reasons are read from it.
    this.#showCookies([]);
    model.addEventListener('CookieListUpdated', this.#onCookieListUpdate, this);
    void this.refreshItems();
  }

  override wasShown(): void {
    super.wasShown();
    // With `onlyIfChanged`, a tick that finds the same cookies neither refills the table nor
    // announces their number again.
    this.#pollTimer = setInterval(() => {
      if (TargetManager.instance().isInScope(this.#model) && this.#model.target().router()) {
        void this.#load(true, {onlyIfChanged: true});
      }
    }, POLL_INTERVAL_MS);
  }

  override willHide(): void {
    // Each showing starts a new timer, so without this the timers would add up and go on polling
    // while hidden.
    clearInterval(this.#pollTimer);
    super.willHide();
  }

  override refreshItems(): Promise<void> {
    // Only a refresh or a newly opened list does this; polling and model events go straight to
    // `#load` and leave a renaming alone.
    this.#table.forgetRenaming();
    return this.#load(true);
  }

  protected override filterChanged(): void {
    this.#listing = {};
    this.#unlistedCookies = [];
    this.#updateWithCookies(this.#allCookies);
  }

  override async deleteAllItems(): Promise<void> {
    const listing = this.#listing;
    await this.#table.edits.run(async () => {
      // The token was taken when the deletion was requested. If the user has filtered or opened
      // another list before this callback runs, nothing is deleted. The cookies are determined
      // here as well, so that edits finished in the meantime count.
      if (listing === this.#listing) {
        await this.#model.deleteCookies(this.#deletableCookies());
      }
    });
    await this.itemsCleared();
  }

  /** Shows what is left of the list. The model announces nothing when only blocked cookies disappear. */
  itemsCleared(): Promise<void> {
    return this.#load(false);
  }

  /** All but those whose rows stay although they no longer pass the filter. */
  #deletableCookies(): Cookie[] {
    // With the filter "sid", a shown `sid1` and the unlisted `sid2` and `other`, this gives `sid1`
    // and `sid2`; `other` keeps its row and is not deleted. There are no duplicates, because
    // `#showCookies` takes shown cookies out of the unlisted ones.
    return [...this.#shownCookies, ...this.#filtered(this.#unlistedCookies)];
  }

  #filtered(cookies: Cookie[]): Cookie[] {
    return this.filter(cookies, cookie => `${cookie.name()} ${cookie.value()} ${cookie.domain()}`).filter(
      cookie => !this.#onlyIssues.checked() || RelatedIssue.hasIssues(cookie),
    );
  }

  async #save(cookie: Cookie, oldCookie: Cookie | null): Promise<boolean> {
    const listing = this.#listing;
    const isStored = await storeCookie(this.#model, cookie, oldCookie);
    if (isStored && listing === this.#listing) {
      // Added without checking whether the cookie really left the list; `#showCookies` removes it
      // again if it is among the shown ones.
      this.#unlistedCookies.push(cookie);
    }
    return isStored;
  }

  #onCookieListUpdate(): void {
    void this.#load(false);
  }

  async #load(force: boolean, {onlyIfChanged = false} = {}): Promise<void> {
    // Both are captured before the first await, to be compared with the fields once the answers
    // are in.
    const model = this.#model;
    const origin = this.#origin;
    const cookies = await model.getCookiesForDomain(origin, force);
    // The origin's list lacks these cookies, so they are looked up among all of the model's
    // cookies. This brings their current values and drops those that were deleted. The extra
    // request is made only if there are any.
    const stored = this.#unlistedCookies.length ? await model.getAllCookies() : null;
    const unlisted = stored?.filter(cookie => includes(this.#unlistedCookies, cookie)) ?? [];
    const isWanted =
      !onlyIfChanged ||
      fingerprintOf([...cookies, ...unlisted]) !== fingerprintOf([...this.#allCookies, ...this.#unlistedCookies]);
    if (isWanted && model === this.#model && origin === this.#origin) {
      this.#unlistedCookies = unlisted;
      this.#updateWithCookies(cookies);
    }
  }

  #updateWithCookies(cookies: Cookie[]): void {
    this.#showCookies(cookies);
    // Emptying the table in `setCookiesDomain` bypasses this method, so no count of 0 is announced
    // before the real one.
    if (this.isShowing()) {
      ARIAUtils.alert(i18nString(UIStrings.numberOfCookies, {PH1: this.#shownCookies.length}));
    }
  }

  #showCookies(cookies: Cookie[]): void {
    this.#allCookies = cookies;
    this.#shownCookies = this.#filtered(cookies);
    if (this.hasFilter()) {
      this.setDeleteAllLook(i18nString(UIStrings.clearFilteredCookies), 'filter-clear');
    } else {
      this.setDeleteAllLook(i18nString(UIStrings.clearAllCookies), 'clear-list');
    }
    this.#unlistedCookies = this.#unlistedCookies.filter(cookie => !includes(this.#shownCookies, cookie));
    this.#table.setCookies(
      [...this.#shownCookies, ...this.#unlistedCookies],
      this.#model.getCookieToBlockedReasonsMap(),
      null,
      this.#unlistedCookies,
    );
    // Counts what would be deleted, not the rows: if only rows that fail the filter remain, the
    // button is disabled.
    this.setCanDeleteAll(this.#deletableCookies().length > 0);
    this.#updatePreview();
  }

  #updatePreview(): void {
    const cookie = this.#table.selectedCookie();
    this.setCanDeleteSelected(cookie !== null);
    this.#preview.setCookie(cookie);
    // The two widgets share one pane, so the one not needed is detached before the other is shown.
    (cookie ? this.#noPreview : this.#preview).detach();
    (cookie ? this.#preview : this.#noPreview).show(this.#previewPane.element);
  }
}

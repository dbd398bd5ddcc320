/*
 * A widget that shows cookies in a data grid and, when it has a save callback, lets them be
 * edited. `setCookies` sorts the cookies and turns them into rows, and `performUpdate` hands these
 * to the view. Grid events come back with a row element, whose `data-key` leads to the row and, by
 * its index, to the cookie. An edit is completed, checked and passed to the save callback, one at
 * a time; then the refresh callback is called, upon which the owner is expected to supply the list
 * again. Row keys stay the same through a renaming, so selection and typing go on in the same row.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import type {BlockedReason} from '#core/sdk/network/CookieModel.ts';
import * as RelatedIssue from '#models/issues_manager/RelatedIssue.ts';
import {FilterType, UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {ContextMenuEventDetail, EditEventDetail} from '#ui/legacy/components/data_grid/DataGridElement.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {type CookieRow, completeRow, createCookieFromData, isValidCookieData, rowOfCookie} from './cookieRows.ts';
import cookiesTableStyles from './cookiesTable.css?inline';

const UIStrings = {
  name: 'Name',
  value: 'Value',
  size: 'Size',
  editableCookies: 'Editable Cookies',
  cookies: 'Cookies',
  showRequestsWithThisCookie: 'Show requests with this cookie',
  showIssueAssociatedWithThis: 'Show issue associated with this cookie',
  sourcePortTooltip:
    'Shows the source port (range 1-65535) the cookie was set on. If the port is unknown, this shows -1.',
  sourceSchemeTooltip:
    'Shows the source scheme (`Secure`, `NonSecure`) the cookie was set on. If the scheme is unknown, this shows `Unset`.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/cookie_table/CookiesTable', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Resolves to whether the cookie was saved. */
export type SaveCallback = (cookie: Cookie, oldCookie: Cookie | null) => Promise<boolean>;
/**
 * The table passes its own refresh as `done`, so the list is fetched again once the owner calls
 * it.
 */
export type DeleteCallback = (cookie: Cookie, done: () => void) => void;

export interface ExemptionReason {
  uiString: string;
}

/**
 * All that a view gets to know about the table, built anew for each update. The handlers are the
 * only way back.
 */
export interface ViewInput {
  data: readonly CookieRow[];
  /**
   * A row key, which differs from the key of its cookie after a renaming.
   */
  selectedKey: string | undefined;
  /** Differs after each edit. The grid shows what was typed until its markup changes. */
  revision: number;
  /**
   * True if there is a save callback. It also adds the placeholder row for new cookies.
   */
  editable: boolean;
  renderInline: boolean;
  schemeBindingEnabled: boolean;
  portBindingEnabled: boolean;
  onEdit(event: CustomEvent<EditEventDetail>): void;
  /**
   * The detail holds the values of the new row by column id.
   */
  onCreate(event: CustomEvent<Record<string, string | boolean>>): void;
  onRefresh(): void;
  onDelete(event: CustomEvent<HTMLElement>): void;
  onSelect(event: CustomEvent<HTMLElement | null>): void;
  onContextMenu(event: CustomEvent<ContextMenuEventDetail>): void;
}
export type View = (input: ViewInput, output: object, target: HTMLElement) => void;

/**
 * The cells carry no column id, so the headers here and the cells in `renderRow` must keep the
 * same order, and the two optional columns must depend on the same flags in both places.
 */
const DEFAULT_VIEW: View = (input, _output, target) => {
  const {editable, schemeBindingEnabled, portBindingEnabled} = input;
  const flag = (id: string, title: string) =>
    html`<th id=${id} sortable ?editable=${editable} type="boolean" align="center" weight="7">${title}</th>`;
  const text = (id: string, title: string) =>
    html`<th id=${id} sortable ?editable=${editable} weight="7">${title}</th>`;
  const origin = (id: string, type: string, title: string) =>
    html`<th id=${id} sortable ?editable=${editable} type=${type} align="center" weight="7">${title}</th>`;
  render(
    html`<rorezuvu-data-grid
      id="cookies-table"
      name=${i18nString(editable ? UIStrings.editableCookies : UIStrings.cookies)}
      striped
      ?inline=${input.renderInline}
      @edit=${input.onEdit}
      @create=${input.onCreate}
      @refresh=${input.onRefresh}
      @delete=${input.onDelete}
      @select=${input.onSelect}
      @contextmenu=${input.onContextMenu}
    >
      <table data-revision=${input.revision}>
        <tr>
          <th id="name" sortable ?disclosure=${editable} ?editable=${editable} long weight="24">${i18nString(UIStrings.name)}</th>
          <th id="value" sortable ?editable=${editable} long weight="34">${i18nString(UIStrings.value)}</th>
          ${text('domain', 'Domain')}
          ${text('path', 'Path')}
          ${text('expires', 'Expires / Max-Age')}
          <th id="size" sortable align="right" weight="7">${i18nString(UIStrings.size)}</th>
          ${flag('http-only', 'HttpOnly')}
          ${flag('secure', 'Secure')}
          ${text('same-site', 'SameSite')}
          ${text('partition-key-site', 'Partition Key Site')}
          ${flag('has-cross-site-ancestor', 'Cross Site')}
          ${text('priority', 'Priority')}
          ${schemeBindingEnabled ? origin('source-scheme', 'string', 'SourceScheme') : nothing}
          ${portBindingEnabled ? origin('source-port', 'number', 'SourcePort') : nothing}
        </tr>
        ${Directives.repeat(input.data, uniqueKeys(), row => renderRow(row, input))}
        ${editable ? html`<tr placeholder></tr>` : nothing}
      </table>
    </rorezuvu-data-grid>`,
    target,
  );
};

/** A header may set the same cookie twice. */
function uniqueKeys(): (row: CookieRow) => string {
  // The view calls this function for each rendering, so the counts start afresh. Two rows with key
  // `k` become `1 k` and `2 k`, and get the same keys next time. A map that lived on would count
  // further, and no row's elements would be reused.
  const counts = new Map<string | undefined, number>();
  return ({key}) => {
    const count = (counts.get(key) ?? 0) + 1;
    counts.set(key, count);
    return `${count} ${key}`;
  };
}

// No white space in the cells, because editing uses the cell's text.
function renderRow(row: CookieRow, {selectedKey, schemeBindingEnabled, portBindingEnabled}: ViewInput): TemplateResult {
  // Columns without an icon render nothing, which leaves the cell's text as it is.
  const icon = (columnId: string) => row.icons?.[columnId] ?? nothing;
  // `data-key` is what the event handlers use to find the cookie again. Flag cells have no text
  // but a `data-value` attribute that is present if the row's text isn't empty. The priority cell
  // carries its rank beside the word, with -1 for a missing one.
  return html`<tr
    data-key=${row.key ?? ''}
    ?selected=${row.key === selectedKey}
    ?inactive=${row.inactive}
    ?dirty=${row.dirty}
    ?highlighted=${row.flagged}
  >
    <td>${icon('name')}${row.name}</td>
    <td>${row.value}</td>
    <td>${icon('domain')}${row.domain}</td>
    <td>${icon('path')}${row.path}</td>
    <td title=${row.expiresTooltip ?? ''}>${row.expires}</td>
    <td>${row.size}</td>
    <td ?data-value=${row['http-only']}></td>
    <td ?data-value=${row.secure}>${icon('secure')}</td>
    <td>${icon('same-site')}${row['same-site']}</td>
    <td>${row['partition-key-site']}</td>
    <td ?data-value=${row['has-cross-site-ancestor']}></td>
    <td data-value=${row.priorityValue ?? -1}>${row.priority}</td>
    ${
      schemeBindingEnabled
        ? html`<td title=${i18nString(UIStrings.sourceSchemeTooltip)}>${row['source-scheme']}</td>`
        : nothing
    }
    ${portBindingEnabled ? html`<td title=${i18nString(UIStrings.sourcePortTooltip)}>${row['source-port']}</td>` : nothing}
  </tr>`;
}

/**
 * The title serves as the tooltip, and `#createRow` appends further reasons to it.
 */
function createIcon(name: string, title: string, color?: string): Icon {
  const icon = new Icon();
  icon.data = {iconName: name, width: '14px', height: '14px', color};
  icon.title = title;
  icon.style.marginRight = '4px';
  icon.style.verticalAlign = 'text-bottom';
  return icon;
}

/**
 * A table of cookies. With a save callback, cookies can be edited, created and deleted. Otherwise it shows why cookies
 * of a request were blocked or exempted.
 */
export class CookiesTable extends VBox {
  /**
   * Its presence decides whether the table is editable and how cookies of the same name are
   * ordered.
   */
  readonly #saveCallback?: SaveCallback;
  readonly #refreshCallback?: () => void;
  readonly #selectedCallback?: () => void;
  readonly #deleteCallback?: DeleteCallback;
  readonly #view: View;
  readonly #renderInline: boolean;
  /**
   * Read once per table, so the set of columns can't change between renderings. Without the
   * setting the column is left out.
   */
  readonly #schemeBindingEnabled = Boolean(hostConfig.rorEzuvuEnableOriginBoundCookies?.schemeBindingEnabled);
  readonly #portBindingEnabled = Boolean(hostConfig.rorEzuvuEnableOriginBoundCookies?.portBindingEnabled);

  /**
   * Parallel to `#rows`: the cookie at an index belongs to the row at that index. Whatever changes
   * one of the arrays must keep this order, because `#cookieOfRow` depends on it.
   */
  #cookies: Cookie[] = [];
  /**
   * After an edit, a row holds what was typed, which may be ahead of its cookie until a save
   * succeeds.
   */
  #rows: CookieRow[] = [];
  /**
   * Looked up by object identity, so the caller must use the same cookie objects here and in the
   * list.
   */
  #blockedReasons: ReadonlyMap<Cookie, readonly BlockedReason[]> | null = null;
  #exemptionReasons: ReadonlyMap<Cookie, ExemptionReason> | null = null;
  #inactiveCookies: readonly Cookie[] = [];
  /**
   * A key rather than a cookie, so that the selection outlasts a list of new objects.
   */
  #selectedKey: string | undefined;
  /** The next edit or deletion may come before the last edit has given its cookie another key. */
  readonly edits = new Mutex();
  /**
   * While it is true, `setCookies` drops the lists it is given.
   */
  #isSaving = false;
  /** The cookie that was renamed last. It keeps its row and place, since the user may go on typing there. */
  #renamed: {key: string; rowKey: string; place: string} | null = null;
  #cookieDomain = '';
  #revision = 0;

  constructor(
    renderInline = false,
    saveCallback?: SaveCallback,
    refreshCallback?: () => void,
    selectedCallback?: () => void,
    deleteCallback?: DeleteCallback,
    view: View = DEFAULT_VIEW,
  ) {
    super();
    this.registerRequiredCSS(cookiesTableStyles);
    this.element.classList.add('cookies-table');
    this.#renderInline = renderInline;
    this.#saveCallback = saveCallback;
    this.#refreshCallback = refreshCallback;
    this.#selectedCallback = selectedCallback;
    this.#deleteCallback = deleteCallback;
    this.#view = view;
    // Renders the headers even if no cookies are ever set.
    this.requestUpdate();
  }

  /** `inactiveCookies` are those of the cookies that are only shown because they were edited. */
  setCookies(
    cookies: Cookie[],
    blockedReasons?: ReadonlyMap<Cookie, readonly BlockedReason[]> | null,
    exemptionReasons?: ReadonlyMap<Cookie, ExemptionReason> | null,
    inactiveCookies: readonly Cookie[] = [],
  ): void {
    if (this.#isSaving) {
      // A renamed cookie is listed twice until the old one is deleted. Each edit ends with a refresh.
      return;
    }
    // These must be set before the sorting below, since keys depend on the blocked reasons.
    // Leaving out an argument clears what the previous call had set.
    this.#blockedReasons = blockedReasons ?? null;
    this.#exemptionReasons = exemptionReasons ?? null;
    this.#inactiveCookies = inactiveCookies;
    // The caller's array is kept and sorted in place. Pass a copy if its order matters elsewhere.
    this.#cookies = cookies;
    // No row may move while the user is typing in it. The cookies of a header stay in its order.
    const compareRows = (a: Cookie, b: Cookie) =>
      this.#saveCallback ? this.#rowKeyOf(a).localeCompare(this.#rowKeyOf(b)) : 0;
    // The name decides first. Among equal names an editable table compares row keys, while a
    // read-only one returns 0, and the stable sort leaves them as they came. If `a` was renamed to
    // `c`, its place is still `a`, so it stays before `b`.
    cookies.sort((a, b) => this.#placeOf(a).localeCompare(this.#placeOf(b)) || compareRows(a, b));
    this.#rows = cookies.map(cookie => this.#createRow(cookie));
    this.requestUpdate();
  }

  /** The default domain of new cookies. */
  setCookieDomain(domain: string): void {
    this.#cookieDomain = domain;
  }

  /**
   * Null if nothing is selected or the selected row is gone.
   */
  selectedCookie(): Cookie | null {
    return this.#cookieOfRow(this.#selectedKey);
  }

  refresh(): void {
    this.#refreshCallback?.();
  }

  /** From the next `setCookies` on, a renamed cookie stands in its alphabetical place. */
  forgetRenaming(): void {
    // The cookie has to be found while the renaming is still known. Its own key then replaces the
    // row key, because that is what the row will be called after the next `setCookies`.
    const selected = this.selectedCookie();
    this.#selectedKey = selected ? this.#keyOf(selected) : undefined;
    this.#renamed = null;
  }

  override performUpdate(): void {
    const input: ViewInput = {
      data: this.#rows,
      selectedKey: this.#selectedKey,
      revision: this.#revision,
      editable: Boolean(this.#saveCallback),
      renderInline: this.#renderInline,
      schemeBindingEnabled: this.#schemeBindingEnabled,
      portBindingEnabled: this.#portBindingEnabled,
      // Nobody waits for the promises of these handlers; `edits` keeps their work in order.
      onEdit: event => void this.#onEdit(event.detail),
      onCreate: event => void this.#onCreate(event.detail),
      onRefresh: () => this.refresh(),
      onDelete: event => void this.#onDelete(event.detail),
      onSelect: event => this.#onSelect(event.detail),
      onContextMenu: event => this.#onContextMenu(event.detail),
    };
    this.#view(input, {}, this.element);
  }

  /** A blocked cookie stands beside the stored one that it would have replaced. */
  #keyOf(cookie: Cookie): string {
    return this.#blockedReasons?.has(cookie) ? `blocked ${cookie.key()}` : cookie.key();
  }

  /**
   * The key under which the cookie's row is known to the grid. After a renaming from A to C, the
   * cookie C is given A, so its row remains the same. Should a cookie A turn up again, it is given
   * C, so the two keys are swapped and never collide.
   */
  #rowKeyOf(cookie: Cookie): string {
    const key = this.#keyOf(cookie);
    // Without a renaming both keys equal the cookie's own, and that is returned.
    const {key: newKey, rowKey} = this.#renamed ?? {key, rowKey: key};
    // The page may set a cookie with the former name again.
    return key === newKey ? rowKey : key === rowKey ? newKey : key;
  }

  /** The name by which the cookie is sorted. */
  #placeOf(cookie: Cookie): string {
    // Because `#save` takes the place from here, it survives several renamings: after `a` to `c`
    // to `d` it is still `a`.
    return this.#keyOf(cookie) === this.#renamed?.key ? this.#renamed.place : cookie.name();
  }

  #cookieOfRow(rowKey: string | undefined): Cookie | null {
    // An unknown key gives index -1, where the array has nothing, hence null. If keys occur twice,
    // the first row wins.
    return this.#cookies[this.#rows.findIndex(({key}) => key === rowKey)] ?? null;
  }

  #createRow(cookie: Cookie): CookieRow {
    const row = rowOfCookie(cookie);
    const icons: Record<string, HTMLElement> = {};
    const blockedReasons = this.#blockedReasons?.get(cookie) ?? [];
    for (const {attribute, uiString} of blockedReasons) {
      // A reason that concerns no attribute is shown at the name.
      const columnId = attribute ?? 'name';
      if (icons[columnId]) {
        // There is one icon per column. The first reason decides how it looks, and later ones add
        // a line to its tooltip.
        icons[columnId].title += `\n${uiString}`;
      } else if (columnId === 'name' && RelatedIssue.hasThirdPartyPhaseoutCookieIssue(cookie)) {
        const icon = createIcon('warning-filled', uiString, 'var(--icon-warning)');
        icon.style.cursor = 'pointer';
        icon.addEventListener('click', () => void RelatedIssue.reveal(cookie));
        icons[columnId] = icon;
      } else {
        icons[columnId] = createIcon('info', uiString);
      }
    }
    const exemption = this.#exemptionReasons?.get(cookie)?.uiString;
    if (exemption) {
      // Takes the place of an icon that a blocked reason may have put at the name.
      icons['name'] = createIcon('info', exemption);
    }
    // The row's own key must come after the spread, since `rowOfCookie` has already filled in the
    // key of the cookie.
    return {
      ...row,
      key: this.#rowKeyOf(cookie),
      icons,
      flagged: blockedReasons.length > 0 || Boolean(exemption),
      inactive: this.#inactiveCookies.includes(cookie),
    };
  }

  async #onEdit({node, columnId, newText}: EditEventDetail): Promise<void> {
    // The key the row was rendered with, which a renaming doesn't change.
    const {key} = (node as HTMLElement).dataset;
    const index = this.#rows.findIndex(row => row.key === key);
    if (index < 0) {
      // The row has disappeared from the list since it was rendered.
      return;
    }
    // The mark of an earlier failure is dropped, and set again if the new text is no better.
    const edited: CookieRow = {...this.#rows[index], [columnId]: textOf(newText), dirty: false};
    const row = completeRow(edited, this.#cookieDomain);
    // Stored before the check, so that the next edit builds on it: someone who mistypes the domain
    // and then changes the name loses neither. The index stays the same, as `#cookies` requires.
    this.#rows = this.#rows.with(index, row);
    if (isValidCookieData(row)) {
      // The cookie is looked up only when the edit's turn comes. If the name is changed to `c` and
      // the value to `2` right after, the second save finds the cookie `c` that the first one
      // stored, and not the one it replaced.
      await this.edits.run(() => this.#save(row, this.#cookieOfRow(key)));
    } else {
      this.#markDirty(row);
    }
  }

  async #onCreate(data: Record<string, string | boolean>): Promise<void> {
    // The grid reports flags as booleans, but rows hold texts only.
    const texts = Object.fromEntries(Object.entries(data).map(([id, value]) => [id, textOf(value)]));
    const row = completeRow(texts, this.#cookieDomain);
    if (isValidCookieData(row)) {
      // Without an old cookie nothing is replaced here; the new one appears with the list that
      // follows the refresh.
      await this.edits.run(() => this.#save(row, null));
    } else {
      this.#markDirty(row);
    }
  }

  #markDirty(row: CookieRow): void {
    row.dirty = true;
    this.requestUpdate();
  }

  /**
   * Runs inside `edits`, so there is never more than one save at a time and a single flag is
   * enough. The row must have passed `isValidCookieData`.
   */
  async #save(row: CookieRow, oldCookie: Cookie | null): Promise<void> {
    if (!this.#saveCallback) {
      return;
    }
    const cookie = createCookieFromData(row);
    this.#isSaving = true;
    try {
      if (!(await this.#saveCallback(cookie, oldCookie))) {
        // The browser still has the old cookie, so `#cookies` is left alone.
        row.dirty = true;
      } else if (oldCookie) {
        // The next edit of the row may come before the refresh.
        this.#cookies = this.#cookies.map(each => (each === oldCookie ? cookie : each));
        if (cookie.key() !== oldCookie.key()) {
          // The right side still reads the previous renaming, so a second one hands on the first
          // row key and place.
          this.#renamed = {key: cookie.key(), rowKey: this.#rowKeyOf(oldCookie), place: this.#placeOf(oldCookie)};
        }
      }
    } finally {
      // Has to happen before the refresh, which may call `setCookies` at once. It is in `finally`
      // because a callback that throws would otherwise block all later lists.
      this.#isSaving = false;
    }
    // If the save was refused, the refreshed rows may equal those rendered before the edit. The
    // new number changes the markup, so the grid drops the typed text.
    this.#revision++;
    this.requestUpdate();
    this.refresh();
  }

  async #onDelete({dataset}: HTMLElement): Promise<void> {
    // Waits for the edits before it. A cookie that was renamed just now is then found under its
    // unchanged row key, and the new cookie is deleted rather than the old one.
    const cookie = await this.edits.run(() => this.#cookieOfRow(dataset.key));
    if (cookie) {
      this.#deleteCallback?.(cookie, () => this.refresh());
    }
  }

  #onSelect(row: HTMLElement | null): void {
    // Set before the callback, so that `selectedCookie` already gives the new selection there. A
    // null row clears it.
    this.#selectedKey = row?.dataset.key;
    this.#selectedCallback?.();
  }

  #onContextMenu({menu, element}: ContextMenuEventDetail): void {
    // The placeholder row has no key and so no cookie, and gets no items.
    const cookie = this.#cookieOfRow((element as HTMLElement).dataset.key);
    if (!cookie) {
      return;
    }
    menu.revealSection().appendItem(
      i18nString(UIStrings.showRequestsWithThisCookie),
      () =>
        void reveal(
          UIRequestFilter.filters([
            {filterType: FilterType.CookieDomain, filterValue: cookie.domain()},
            {filterType: FilterType.CookieName, filterValue: cookie.name()},
          ]),
        ),
      {jslogContext: 'show-requests-with-this-cookie'},
    );
    // The second item is only offered if there is an issue to reveal.
    if (RelatedIssue.hasIssues(cookie)) {
      menu
        .revealSection()
        .appendItem(i18nString(UIStrings.showIssueAssociatedWithThis), () => void RelatedIssue.reveal(cookie), {
          jslogContext: 'show-issue-associated-with-this',
        });
    }
  }
}

/**
 * Follows the rule of `CookieRow` that a flag is set if its text isn't empty: true becomes `true`,
 * false the empty text.
 */
function textOf(value: string | boolean): string {
  return typeof value === 'string' ? value : value ? 'true' : '';
}

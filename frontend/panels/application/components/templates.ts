/*
 * Provides the lit templates from which the panel's reports, tables and empty states are put
 * together. The functions keep no state of their own: they turn their arguments into a template,
 * and the caller's next render applies the differences. Larger pieces take the output of smaller
 * ones as content, so a report holds rows, sections and dividers, and a table heading holds an
 * icon. The imports without names are there for their side effects, as the templates use custom
 * elements by tag name.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import type {ButtonData} from '#ui/components/buttons/Button.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {Directives, html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/report_view/ReportView.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';

const UIStrings = {
  learnMore: 'Learn more',
  yes: 'Yes',
  no: 'No',
} as const;
const str_ = i18n.registerUIStrings('panels/application/components/templates', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// Small templates that the panel's reports and tables share.

export type Tone = 'good' | 'bad' | 'warning' | 'subtle';

export function icon(name: string, tone?: Tone, tooltip?: string): TemplateResult {
  // `nothing` makes lit remove the attribute, whereas undefined would leave an empty `class` or
  // `title` behind.
  return html`<rorezuvu-icon name=${name} class=${tone ?? nothing} title=${tooltip ?? nothing}></rorezuvu-icon>`;
}

/** One line of text; the tooltip has all of it. */
export function ellipsis(text: string): TemplateResult {
  return html`<div class="ellipsis" title=${text}>${text}</div>`;
}

export function inlineComment(content: unknown): TemplateResult {
  return html`<span class="inline-comment">${content}</span>`;
}

export function link(url: string, text: string, jslogContext = 'learn-more'): unknown {
  // The guard calls `XLink.create` again only when the URL or the text differs from the last
  // render. Without it, each render would create the link anew.
  return Directives.guard([url, text], () => XLink.create(url, text, 'link', undefined, jslogContext));
}

export function learnMore(url: string, jslogContext?: string): unknown {
  // An undefined `jslogContext` is passed on as such, which makes the default of `link`,
  // 'learn-more', apply.
  return link(url, i18nString(UIStrings.learnMore), jslogContext);
}

export function clickLog(context: string): string {
  return `${VisualLogging.action(context).track({click: true})}`;
}

/** A button that looks like a link. */
export function linkButton(
  content: unknown,
  tooltip: string | null,
  onClick: () => unknown,
  jslogContext: string,
): TemplateResult {
  return html`<button class="link" style="padding: 0; border: none; background: none; font: inherit" title=${tooltip ?? nothing} jslog=${clickLog(jslogContext)} @click=${onClick}>${content}</button>`;
}

export function button(
  text: string,
  onClick: () => unknown,
  jslogContext: string,
  options: Partial<ButtonData> = {},
): TemplateResult {
  // The options are spread last, so a caller can override the outlined variant and even
  // `jslogContext`.
  return html`<rorezuvu-button .data=${{variant: 'outlined', jslogContext, ...options}} @click=${onClick}>${text}</rorezuvu-button>`;
}

export function renderIconActionButton(
  iconName: string,
  title: string,
  onClick: () => unknown,
  jslogContext: string,
): TemplateResult {
  return html`<rorezuvu-button .data=${{variant: 'icon', size: 'SMALL', iconName, title, jslogContext}} @click=${onClick}></rorezuvu-button>`;
}

export function report(reportTitle: string, content: unknown, jslog?: object): TemplateResult {
  // The object is turned into a string here because an attribute holds text; callers can pass a
  // `VisualLogging` builder as it is.
  return html`<rorezuvu-report .data=${{reportTitle}} jslog=${jslog ? `${jslog}` : nothing}>${content}</rorezuvu-report>`;
}

export function row(key: unknown, value: unknown, tooltip?: string): TemplateResult {
  // Key and value are siblings without a wrapper, so both become direct children of whatever the
  // row is put into.
  return html`<rorezuvu-report-key>${key}</rorezuvu-report-key><rorezuvu-report-value title=${tooltip ?? nothing}>${value}</rorezuvu-report-value>`;
}

export function header(content: unknown, tooltip?: string): TemplateResult {
  return html`<rorezuvu-report-section-header role="heading" aria-level="2" title=${tooltip ?? nothing}>${content}</rorezuvu-report-section-header>`;
}

export function section(content: unknown): TemplateResult {
  return html`<rorezuvu-report-section>${content}</rorezuvu-report-section>`;
}

/**
 * A template result is a description and not a DOM node, so this one constant can appear in
 * several places at once.
 */
export const divider = html`<rorezuvu-report-divider></rorezuvu-report-divider>`;
export const subDivider = html`<rorezuvu-report-divider class="subsection-divider"></rorezuvu-report-divider>`;

export function emptyState(title: string, description: string, documentation?: string): TemplateResult {
  return html`<div class="empty-state" jslog=${`${VisualLogging.section('empty-view')}`}>
    <div class="empty-state-header">${title}</div>
    <div class="empty-state-description"><span>${description}</span>${documentation ? learnMore(documentation) : nothing}</div>
  </div>`;
}

export function yesOrNo(value: boolean): string {
  return value ? i18nString(UIStrings.yes) : i18nString(UIStrings.no);
}

export function localTime(secondsSinceEpoch: number): string {
  // `Date` counts in milliseconds: 60 seconds become 60000, one minute after the epoch.
  return new Date(secondsSinceEpoch * 1000).toLocaleString(RorEzuvuLocale.instance().locale);
}

export interface Column<T> {
  id: string;
  title: unknown;
  weight: number;
  /**
   * `table` takes this function and `value` out of the column before calling them, so neither can
   * rely on `this`.
   */
  cell(item: T): unknown;
  /** What the column sorts by, in place of the cell's text. */
  value?(item: T): string | number;
}

export interface TableOptions<T> {
  name: string;
  columns: Array<Column<T>>;
  items: readonly T[];
  /** Identifies an item's row, so that the row and its selection survive the next render. Defaults to the position. */
  key?(item: T): unknown;
  /**
   * Called only when the grid's `select` event carries an item; a null detail is ignored.
   */
  onSelect?(item: T): void;
  isSelected?(item: T): boolean;
  sortable?: boolean;
  inline?: boolean;
}

/** A striped, read-only grid. */
export function table<T>({
  name,
  columns,
  items,
  key,
  onSelect,
  isSelected,
  sortable = true,
  inline = false,
}: TableOptions<T>): TemplateResult {
  const select = ({detail}: CustomEvent<{item: T} | null>) => detail && onSelect?.(detail.item);
  // `??` keeps a sort value of 0 or an empty string, and only null or undefined drops
  // `data-value`. With `||`, a count of 0 would be sorted by the cell's text.
  const cells = (item: T) =>
    columns.map(({cell, value}) => html`<td data-value=${value?.(item) ?? nothing}>${cell(item)}</td>`);
  // Keys have to be distinct within `items`, as `repeat` matches rows by them. Without `key` the
  // position is used: if the first of three items goes away, the first row is reused for the
  // second item, and what the grid remembers about that row now belongs to another item.
  return html`<rorezuvu-data-grid name=${name} striped ?inline=${inline} @select=${select}>
    <table>
      <tr>${columns.map(({id, title, weight}) => html`<th id=${id} weight=${weight} ?sortable=${sortable}>${title}</th>`)}</tr>
      ${Directives.repeat(
        items,
        (item, index) => key?.(item) ?? index,
        item => html`<tr .item=${item} ?selected=${isSelected?.(item)}>${cells(item)}</tr>`,
      )}
    </table>
  </rorezuvu-data-grid>`;
}

/** A table's title, with an icon that tells what it lists. */
export function tableHeading(title: string, tooltip: string): TemplateResult {
  return html`<div class="heading line">${title}${icon('info', 'subtle', tooltip)}</div>`;
}

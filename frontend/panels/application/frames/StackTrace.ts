/*
 * Shows a call stack as an expandable list of rows. Setting `data` turns the raw trace into rows
 * and draws them; the row builder also receives the callback that stores and draws, so rows it
 * delivers later take the place of the first ones. The template then filters out ignore-listed
 * rows and adds a button to switch them on or off. The links in the rows come from one linkifier,
 * which is reset for each new trace and has to be disposed of with the element.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {CreationStackTraceData} from '#core/sdk/page/ResourceTreeFrame.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {linkButton} from '#panels/application/components/templates.ts';
import {buildStackTraceRows, type StackTraceRow} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/expandable_list/ExpandableList.ts';

const UIStrings = {
  cannotRenderStackTrace: 'Cannot render stack trace',
  showLess: 'Show less',
  showMore: '{n, plural, =1 {Show # more frame} other {Show # more frames}}',
  frameCreationStackTrace: 'Frame Creation `Stack Trace`',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/StackTrace', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The stack that created a frame. Collapsed, it shows its first call that is not ignore-listed. */
export class StackTrace extends TemplateElement {
  readonly #linkifier = new Linkifier();
  #rows: StackTraceRow[] = [];
  /**
   * Setting new data does not touch this flag, so a user who has asked for the ignored calls keeps
   * seeing them.
   */
  #showsIgnored = false;

  set data({creationStackTrace, creationStackTraceTarget}: CreationStackTraceData) {
    // The links of the previous trace belong to rows that are about to be replaced, so they are
    // dropped before new ones are made.
    this.#linkifier.reset();
    const show = (rows: StackTraceRow[]) => {
      this.#rows = rows;
      this.draw();
    };
    // Without a trace the rows are emptied, which makes the template show its message instead of
    // the calls of an earlier frame.
    show(
      creationStackTrace
        ? buildStackTraceRows(creationStackTrace, creationStackTraceTarget, this.#linkifier, true, show)
        : [],
    );
  }

  dispose(): void {
    this.#linkifier.dispose();
  }

  protected override template(): unknown {
    if (!this.#rows.length) {
      return i18nString(UIStrings.cannotRenderStackTrace);
    }
    // Counted over all rows and not just the hidden ones, so the button remains after expanding.
    // With 5 rows of which 2 are ignored, the list gets 3 rows and "Show 2 more frames", or all 5
    // and "Show less".
    const n = this.#rows.filter(isIgnoreListed).length;
    const rows = this.#rows.filter(row => this.#showsIgnored || !isIgnoreListed(row)).map(renderRow);
    if (n) {
      const toggle = () => {
        this.#showsIgnored = !this.#showsIgnored;
        this.draw();
      };
      // The button is appended as the last entry of the list, so it is subject to the list's own
      // collapsing like any row.
      rows.push(
        linkButton(
          this.#showsIgnored ? i18nString(UIStrings.showLess) : i18nString(UIStrings.showMore, {n}),
          null,
          toggle,
          'show-ignored-frames',
        ),
      );
    }
    return html`<rorezuvu-expandable-list .data=${{rows, title: i18nString(UIStrings.frameCreationStackTrace)}} jslog=${`${VisualLogging.tree()}`}></rorezuvu-expandable-list>`;
  }
}

function isIgnoreListed(row: StackTraceRow): boolean {
  // Rows that describe an asynchronous step, and calls without a link or a resolved location,
  // count as not ignored and therefore stay visible.
  const location = 'link' in row && row.link && Linkifier.uiLocation(row.link);
  return Boolean(
    location && IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(location.uiSourceCode),
  );
}

// The rows end up in the list's shadow root, out of reach of our style sheets.
function renderRow(row: StackTraceRow): TemplateResult {
  return 'asyncDescription' in row
    ? html`<div data-stack-trace-row>${row.asyncDescription}</div>`
    : html`<div data-stack-trace-row style="display: flex; white-space: nowrap">
        <span style="flex: none; overflow: hidden; width: 100px; text-overflow: ellipsis" title=${row.functionName}>${row.functionName}</span>
        ${row.link ? html`<span style="overflow: hidden; text-overflow: ellipsis">&nbsp;@&nbsp;${row.link}</span>` : nothing}
      </div>`;
}

customElements.define('rorezuvu-resources-stack-trace', StackTrace);

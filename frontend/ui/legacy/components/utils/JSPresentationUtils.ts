/*
 * Turns a protocol stack trace into rows, and rows into a table or plain text. The rows are built
 * once, with their link elements. The links may change later, when they learn their places, and a
 * throttled callback then hands out the same rows for another drawing. The preview ties this
 * together: it draws its table at once and again on such a callback. Folding is a class name on
 * the table and its container, so it outlasts a redraw.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {COND_BREAKPOINT_SOURCE_URL, LOGPOINT_SOURCE_URL} from '#core/sdk/debugger/DebuggerModel.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {asyncStackTraceLabel, beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {Linkifier} from './Linkifier.ts';
import {linkInfo} from './linkActions.ts';
import type {IdOwner} from './scriptPlaces.ts';
import styles from './stackPreview.css?inline';
import type {ScriptLinks} from './TextLinks.ts';

const UIStrings = {
  unknownSource: 'unknown',
  showIgnorelistedFrames: 'Show ignore-listed frames',
  showLess: 'Show less',
  addToIgnore: 'Add script to ignore list',
  removeFromIgnore: 'Remove from ignore list',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/JSPresentationUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Many links learn their places at once; they cost one redraw in this time. */
const REDRAW_INTERVAL = 100;

export interface StackTraceFrameRow {
  functionName: string;
  link: HTMLElement | null;
}

/** The heading of the stack that scheduled what stands above it. */
export interface StackTraceAsyncRow {
  asyncDescription: string;
}

export type StackTraceRow = StackTraceFrameRow | StackTraceAsyncRow;

export interface StackTracePreviewOptions {
  stackTrace?: Protocol.Runtime.StackTrace;
  /** Whether the links can be reached by the Tab key. */
  tabStops?: boolean;
  /** Fills the container's width, no more. */
  widthConstrained?: boolean;
  showColumnNumber?: boolean;
}

/** The callback gets the same rows again whenever their links have changed. */
export function buildStackTraceRows(
  stackTrace: Protocol.Runtime.StackTrace,
  owner: IdOwner,
  linkifier: ScriptLinks,
  tabStops?: boolean,
  updateCallback?: (rows: StackTraceRow[]) => void,
  showColumnNumber?: boolean,
): StackTraceRow[] {
  const rows: StackTraceRow[] = [];
  // Doesn't use the linkifier's event, because the Console has one linkifier for thousands of stacks.
  const throttler = new Throttler(REDRAW_INTERVAL);
  // Stays undefined without a callback, so that nothing is scheduled. The closure holds the array
  // itself, which the loop below fills.
  const onUpdated = updateCallback && (() => void throttler.schedule(() => updateCallback(rows)));

  // The frames of the part just above, which a heading may name: "await" below a frame of function
  // a reads "await in a".
  let previousFrames: Protocol.Runtime.CallFrame[] = [];
  for (let stack: Protocol.Runtime.StackTrace | undefined = stackTrace; stack; stack = stack.parent) {
    const {callFrames, description} = stack;
    // The first part has nothing above it that it could have scheduled, and an empty part has
    // nothing to head.
    if (stack !== stackTrace && callFrames.length) {
      rows.push({asyncDescription: asyncStackTraceLabel(description, previousFrames)});
    }
    // Set for an empty part too, so that the next heading gets no frames to name and reads just
    // "await".
    previousFrames = callFrames;
    callFrames.forEach((frame, index) => {
      // The entry just above in the list. The first frame has none, so it doesn't ask for a
      // breakpoint.
      const callerURL = callFrames[index - 1]?.url;
      const link = linkifier.maybeLinkifyConsoleCallFrame(owner, frame, {
        showColumnNumber,
        onUpdated,
        tabStop: Boolean(tabStops),
        // Messages logged by a breakpoint link to that breakpoint.
        revealBreakpoint: callerURL === COND_BREAKPOINT_SOURCE_URL || callerURL === LOGPOINT_SOURCE_URL,
      });
      if (link) {
        link.setAttribute('jslog', `${VisualLogging.link('stack-trace').track({click: true})}`);
        link.addEventListener('contextmenu', event => populateStackTraceLinkContextMenu(link, event));
        // Fills in only where the link has no text, which would otherwise leave nothing to see or
        // click.
        link.textContent ||= i18nString(UIStrings.unknownSource);
      }
      // A frame without a link keeps its row, with null in place of the link.
      rows.push({functionName: beautifyFunctionName(frame.functionName), link});
    });
  }
  return rows;
}

/** Fills the table and gives its links in the order of the rows. */
export function renderStackTraceTable(
  table: Element,
  container: Element,
  rows: readonly StackTraceRow[],
): HTMLElement[] {
  // Lets the same rows be drawn again. Their links are not created anew: appending moves the same
  // elements, with their listeners, into the new rows.
  table.removeChildren();
  const links: HTMLElement[] = [];
  let body: HTMLElement | null = null;
  for (const item of rows) {
    const isAsync = 'asyncDescription' in item;
    // Each heading starts a body of its own, which groups it with its frames. The frames at the
    // top have no heading and need a body too.
    if (!body || isAsync) {
      body = table.createChild('tbody');
    }
    const row = body.createChild('tr');
    // Adds a line break for copied text.
    row.createChild('td').textContent = '\n';
    if (isAsync) {
      row.className = 'stack-preview-async-row';
      row.createChild('td', 'stack-preview-async-description').textContent = item.asyncDescription;
      // Fills up to the four cells that a frame's row with a link has.
      row.createChild('td');
      row.createChild('td');
      continue;
    }
    row.createChild('td', 'function-name').textContent = item.functionName;
    row.createChild('td').textContent = ' @ ';
    // Headings and frames without a link add nothing to the list, so it can be shorter than the
    // rows.
    if (item.link) {
      row.createChild('td', 'link').append(item.link);
      links.push(item.link);
    }
  }

  const footer = table.createChild('tfoot');
  const addToggle = (className: string, label: string, showsHiddenRows: boolean): void => {
    const row = footer.createChild('tr', className);
    row.createChild('td');
    const cell = row.createChild('td');
    cell.colSpan = 4;
    const link = cell.createChild('span', 'link');
    // Kept out of the text content, so that text read from the table doesn't include the label.
    link.dataset['insertedText'] = label;
    link.addEventListener('click', () => {
      // In the preview the table lies in a shadow tree whose host is the container. A redraw
      // replaces only the table's children, so an unfolded table stays unfolded.
      for (const element of [table, container]) {
        element.classList.toggle('show-hidden-rows', showsHiddenRows);
      }
      // Showing or hiding rows changes the table's size, which may matter to a pane around it.
      GlassPane.containerMoved(table as HTMLElement);
    });
  };
  addToggle('show-all-link', i18nString(UIStrings.showIgnorelistedFrames), true);
  addToggle('show-less-link', i18nString(UIStrings.showLess), false);
  return links;
}

/** All texts of that table, one after the other. */
export function stackTraceText(rows: readonly StackTraceRow[]): string {
  // Each row begins with a line break, the first one too. A frame reads "app @ app.js:2", with the
  // text its link has at this moment; without a link it ends after the @ sign.
  return rows
    .map(row =>
      'asyncDescription' in row
        ? `\n${row.asyncDescription}`
        : `\n${row.functionName} @ ${row.link?.textContent ?? ''}`,
    )
    .join('');
}

/** A stack trace as a small table, with ignore-listed frames folded away. */
export function buildStackTracePreviewContents(
  owner: IdOwner,
  linkifier: Linkifier,
  {stackTrace = {callFrames: []}, tabStops, widthConstrained = false, showColumnNumber}: StackTracePreviewOptions = {},
): {element: HTMLElement; links: HTMLElement[]} {
  const element = document.createElement('span');
  element.className = 'monospace stack-preview-container';
  element.classList.toggle('width-constrained', widthConstrained);
  element.style.display = 'inline-block';
  const shadowRoot = createShadowRootWithCoreStyles(element, {cssFile: styles});
  const table = shadowRoot.createChild('table', 'stack-preview-container');
  table.classList.toggle('width-constrained', widthConstrained);

  const redraw = (rows: StackTraceRow[]) => renderStackTraceTable(table, element, rows);
  const rows = buildStackTraceRows(stackTrace, owner, linkifier, tabStops, redraw, showColumnNumber);
  // The first drawing doesn't wait for the links to learn their places. The returned list stays
  // valid after a redraw, which puts the same elements back.
  return {element, links: redraw(rows)};
}

/** Shows the menu of a frame's link. */
export function populateStackTraceLinkContextMenu(link: Element, event: Event): void {
  const contextMenu = new ContextMenu(event);
  event.consume(true);
  // Looked up when the menu opens, so it is the link's place at that time. A link without a file
  // still gets a menu, just without the ignore list item.
  const file = linkInfo(link)?.uiLocation?.uiSourceCode;
  if (file && IgnoreListManager.instance().canIgnoreListUISourceCode(file)) {
    appendIgnoreListItem(contextMenu, file);
  }
  void contextMenu.show();
}

function appendIgnoreListItem(contextMenu: ContextMenu, file: UISourceCode): void {
  const ignoreList = IgnoreListManager.instance();
  const section = contextMenu.debugSection();
  // Offers the one action that changes something: removal for a file that the user has ignored,
  // adding for another. The caller has checked that the file can be ignored.
  if (ignoreList.isUserIgnoreListedURL(file.url())) {
    const remove = () => ignoreList.unIgnoreListUISourceCode(file);
    section.appendItem(i18nString(UIStrings.removeFromIgnore), remove, {jslogContext: 'remove-from-ignore-list'});
  } else {
    const add = () => ignoreList.ignoreListUISourceCode(file);
    section.appendItem(i18nString(UIStrings.addToIgnore), add, {jslogContext: 'add-to-ignore-list'});
  }
}

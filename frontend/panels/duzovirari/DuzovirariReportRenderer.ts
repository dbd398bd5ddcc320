/*
 * Turns an audit report into an element for the panel, with commands to view its trace, save it or
 * print it. `renderDuzovirariReport` returns at once; links to page elements and sources are
 * filled in later, when `whenPageIsLoaded` says that the page can be asked. Until then, and
 * wherever a node can't be found, the plain text of the report stays. Saving and printing build
 * fresh output from the report data, so the links added to the shown element don't end up in it.
 */
import {Linkifier as ObjectLinkifier} from '#core/common/registration/Linkifier.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TraceObject} from '#core/sdk/profiling/TraceObject.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import type {AuditArtifacts, AuditReport} from '#services/page_audits/AuditReport.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {ThemeChangeEvent, ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createReportDocument, standAloneStyles} from './report/reportDocument.ts';
import {createReportElement} from './report/reportElement.ts';

const UIStrings = {
  viewTrace: 'View trace',
  saveAsJson: 'Save as JSON',
  saveAsHtml: 'Save as HTML',
  print: 'Print',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariReportRenderer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_SOURCE_LENGTH = 40;

/**
 * Called around the print dialog. If the browser blocks the popup window, neither is called.
 */
export interface PrintCallbacks {
  beforePrint?(): void;
  afterPrint?(): void;
}

/** The report with its toolbar and with links to elements and sources. A report from a file has no artifacts. */
export function renderDuzovirariReport(
  report: AuditReport,
  artifacts?: AuditArtifacts,
  callbacks: PrintCallbacks = {},
): HTMLElement {
  const element = document.createElement('div');
  element.className = 'lh-rorezuvu';
  followTheme(element);

  const container = createReportElement(report);
  element.append(createCommands(report, container, artifacts, callbacks), container);
  // In the panel, a link with a fragment would navigate the workbench itself.
  for (const link of container.querySelectorAll<HTMLAnchorElement>('a.lh-score')) {
    // The target is looked up inside this report. A hash of `#seo` becomes the ID `seo`, and
    // escaping keeps characters with a meaning in selectors, such as a dot, from breaking the
    // query.
    link.addEventListener('click', event => {
      event.preventDefault();
      container.querySelector(`#${CSS.escape(link.hash.slice(1))}`)?.scrollIntoView({behavior: 'smooth'});
    });
  }
  markForLogging(container);
  // Not awaited, so the report is visible before its links are. Having artifacts is the sign that
  // the report comes from an audit just made.
  void whenPageIsLoaded(artifacts !== undefined).then(() => {
    linkSourceLocations(container);
    // Runs again for each section that is opened or closed. `toggle` events don't bubble, so the
    // listener on the container has to capture them.
    void linkNodeDetails(container);
    // The page may get a node only some time after it has loaded.
    container.addEventListener('toggle', event => void linkNodeDetails(event.target as HTMLElement), true);
  });
  return element;
}

/** Doesn't keep the element alive. */
function followTheme(element: HTMLElement): void {
  const theme = ThemeSupport.instance();
  // The theme service outlives the reports, and a plain reference in its listener would hold every
  // one of them. Once the element is collected, the next theme change finds nothing and removes
  // the listener.
  const reference = new WeakRef(element);
  const apply = () => {
    const current = reference.deref();
    if (current) {
      current.classList.toggle('lh-dark', theme.themeName() === 'dark');
    } else {
      theme.removeEventListener(ThemeChangeEvent.eventName, apply);
    }
  };
  theme.addEventListener(ThemeChangeEvent.eventName, apply);
  apply();
}

function createCommands(
  report: AuditReport,
  container: HTMLElement,
  artifacts: AuditArtifacts | undefined,
  callbacks: PrintCallbacks,
): HTMLElement {
  const commands = document.createElement('div');
  commands.className = 'lh-tools';
  const add = (text: string, icon: string, jslogContext: string, run: () => void) =>
    commands.append(createTextButton(i18nString(text), run, {icon, variant: 'text', jslogContext}));
  // Missing for a report from a file, which then gets no trace command.
  const trace = artifacts?.traces?.defaultPass.traceEvents;
  if (trace) {
    add(UIStrings.viewTrace, 'performance', 'duzovirari.view-trace', () => {
      userMetrics.actionTaken(Action.DuzovirariViewTrace);
      void reveal(new TraceObject(trace));
    });
  }
  add(UIStrings.saveAsJson, 'download', 'duzovirari.save-json', () =>
    saveReport(report, '.json', JSON.stringify(report, null, 2)),
  );
  add(UIStrings.saveAsHtml, 'download', 'duzovirari.save-html', () =>
    saveReport(report, '.html', createReportDocument(report)),
  );
  add(UIStrings.print, 'report', 'duzovirari.print', () => printReport(report, container, callbacks));
  return commands;
}

/**
 * Makes a name such as `localhost_8080-` plus the time from the domain `localhost:8080`: each run
 * of characters other than letters, digits, dots and hyphens becomes one underscore. A `fetchTime`
 * that can't be parsed is replaced by the present time, as a file may contain anything.
 */
export function fileNameOf({finalUrl, finalDisplayedUrl, fetchTime}: AuditReport): string {
  const domain = new ParsedURL(finalUrl || finalDisplayedUrl).domain().replace(/[^a-z\d.-]+/gi, '_');
  const time = new Date(fetchTime);
  return `${domain}-${toISO8601Compact(Number.isNaN(time.getTime()) ? new Date() : time)}`;
}

async function saveReport(report: AuditReport, ending: string, text: string): Promise<void> {
  const name = `${fileNameOf(report)}${ending}`;
  // Close the file only if it was saved; otherwise there is nothing to finish.
  if (await FileManager.instance().save(name, text, true, false)) {
    FileManager.instance().close(name);
  }
}

function printReport(report: AuditReport, shown: HTMLElement, {beforePrint, afterPrint}: PrintCallbacks): void {
  const printWindow = window.open('', undefined, 'channelmode=1,status=1,resizable=1');
  if (!printWindow) {
    return;
  }
  // Links to the inspector are useless on paper. So print a new copy without them, with the same sections open.
  const copy = createReportElement(report);
  // Sections are paired by position. This relies on both elements being built from the same report
  // by the same function, so their `details` come in the same order.
  const shownParts = shown.querySelectorAll('details');
  for (const [index, part] of copy.querySelectorAll('details').entries()) {
    part.open = shownParts[index].open;
  }
  const {document: paper} = printWindow;
  // In quirks mode, the text of tables would have another size and colour.
  paper.write('<!doctype html>');
  paper.close();
  const style = paper.createElement('style');
  style.textContent = standAloneStyles();
  // Browsers usually offer the title as the file name when printing to PDF.
  paper.title = fileNameOf(report);
  paper.head.append(style);
  // Inserting the copy moves it from the panel's document into that of the new window.
  paper.body.replaceChildren(copy);
  // Must come before `print()`, which normally blocks until the dialog is closed. For the same
  // reason the window can be closed right after it.
  beforePrint?.();
  printWindow.focus();
  printWindow.print();
  printWindow.close();
  afterPrint?.();
}

/** Elements of a report can be linked in the page that was just audited. Otherwise wait for the next page load. */
async function whenPageIsLoaded(isJustAudited: boolean): Promise<void> {
  // Without a page there is nothing to wait for, and `linkNodeDetails` then leaves the report as
  // it is.
  const target = TargetManager.instance().primaryPageTarget();
  const resourceTreeModel = target?.model(ResourceTreeModel);
  if (!target || !resourceTreeModel) {
    return;
  }
  // Start listening before asking for the state, or a load that finishes during the question would
  // be missed. For example, an answer of `interactive` leads to waiting for this event, while
  // `complete` returns at once.
  const loaded = resourceTreeModel.once('Load');
  if (isJustAudited) {
    const {result} = await target.runtimeAgent().invoke_evaluate({expression: 'document.readyState'});
    if (result?.value === 'complete') {
      return;
    }
  }
  await loaded;
}

/**
 * Can be called repeatedly on the same container. A linked element has lost its snippet child and
 * no longer matches the selector, while one whose node was not found is tried again.
 */
export async function linkNodeDetails(container: HTMLElement): Promise<void> {
  const domModel = TargetManager.instance().primaryPageTarget()?.model(DOMModel);
  if (!domModel) {
    return;
  }
  for (const element of container.querySelectorAll<HTMLElement>('.lh-node:has(> .lh-node-snippet)')) {
    const {path, snippet} = element.dataset;
    const nodeId = path && (await domModel.pushNodeByPathToFrontend(path));
    const node = nodeId && domModel.nodeForId(nodeId);
    if (node) {
      const link = await ObjectLinkifier.linkify(node, {tooltip: snippet});
      // The screenshot is the one child to keep, in front of the link. The old title goes because
      // the link brings the snippet as its own tooltip.
      const screenshot = element.querySelector(':scope > .lh-element-screenshot');
      element.title = '';
      element.replaceChildren(...(screenshot ? [screenshot] : []), link);
    }
  }
}

function linkSourceLocations(container: HTMLElement): void {
  for (const element of container.querySelectorAll<HTMLElement>('.lh-source-location')) {
    const {sourceUrl, sourceLine, sourceColumn} = element.dataset;
    // These are strings, so line `0` counts as present and only a missing or empty value is
    // skipped.
    if (sourceUrl && sourceLine && sourceColumn) {
      element.title = '';
      element.replaceChildren(
        Linkifier.linkifyURL(sourceUrl, {
          lineNumber: Number(sourceLine),
          columnNumber: Number(sourceColumn),
          showColumnNumber: false,
          inlineFrameIndex: 0,
          maxLength: MAX_SOURCE_LENGTH,
        }),
      );
    }
  }
}

function markForLogging(container: HTMLElement): void {
  for (const audit of container.querySelectorAll('.lh-audit[id]')) {
    audit.setAttribute('jslog', `${VisualLogging.item(`duzovirari.audit.${audit.id}`)}`);
    // The leading `.*` is greedy, so the last rating in the class list wins: `lh-audit
    // lh-audit--fail` gives `fail`. An audit with no such class is still marked itself, but its
    // summary isn't.
    const rating = /.*\blh-audit--(pass|average|fail|informative)\b/.exec(audit.className)?.[1];
    if (rating) {
      const context = `duzovirari.audit-summary.${rating}`;
      audit.querySelector('summary')?.setAttribute('jslog', `${VisualLogging.expand(context).track({click: true})}`);
    }
  }
}

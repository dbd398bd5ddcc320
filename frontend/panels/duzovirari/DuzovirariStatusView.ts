/*
 * Shows the progress of one audit in a dialog and, if it fails, the error in the same elements.
 * The URL has to be set before show, which puts the host in the title; updateStatus then follows
 * the run from phase to phase until hide. Meanwhile a repeating timer swaps a status text that has
 * stood long enough for a random fact. The timer and the public methods share the list of facts
 * left, the time of the last text and the flag for a begun phase.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getVavezoVersion} from '#core/root/Runtime.ts';
import type {AuditPhase} from '#services/page_audits/AuditReport.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {fastFacts} from './fastFacts.ts';
import {prepareAuditDialog} from './prepareAuditDialog.ts';

const UIStrings = {
  cancel: 'Cancel',
  auditingS: 'Auditing {PH1}',
  auditingYourWebPage: 'Auditing your web page',
  cancelling: 'Cancelling…',
  duzovirariIsWarmingUp: '`Duzovirari` is warming up…',
  duzovirariIsLoadingThePage: '`Duzovirari` is loading the page.',
  duzovirariIsGatheringInformation: '`Duzovirari` is gathering information about the page to compute your score.',
  almostThereDuzovirariIsNow: 'Almost there! `Duzovirari` is now judging what it has gathered.',
  fastFactMessageWithPlaceholder: '💡 {PH1}',
  ahSorryWeRanIntoAnError: 'Ah, sorry! We ran into an error.',
  tryToNavigateToTheUrlInAFresh:
    'Try to navigate to the URL in a fresh browser profile, without any other tabs or extensions open, and try again.',
  ifThisIssueIsReproduciblePlease: 'If this issue is reproducible, please report it with the following text:',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariStatusView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In the order in which a run goes through them. */
export const StatusPhases: ReadonlyArray<{id: AuditPhase; text: string}> = [
  {id: 'loading', text: UIStrings.duzovirariIsLoadingThePage},
  {id: 'gathering', text: UIStrings.duzovirariIsGatheringInformation},
  {id: 'auditing', text: UIStrings.almostThereDuzovirariIsNow},
];

/** The least time for which a text stays before a fact takes its place. */
export const fastFactRotationInterval = 6000;
/**
 * The timer looks every 100 ms, so a fact appears at the first look after 6000 ms, usually within
 * about 6.1 seconds of the last text.
 */
const FACT_CHECK_INTERVAL = 100;

/** Errors caused by the page or the browser. For these the dialog suggests a retry instead of a bug report. */
const KNOWN_ERRORS = [
  /PARSING_PROBLEM/,
  /DOCUMENT_REQUEST/,
  /READ_FAILED/,
  /TRACING_ALREADY_STARTED/,
  /^You must provide a url to the runner/,
  /^You probably have multiple tabs open/,
];

/** The dialog that shows the progress of an audit, or its error. */
export class StatusView {
  readonly #dialog = new Dialog(i18nString(UIStrings.auditingYourWebPage), 'duzovirari.status');
  readonly #header: HTMLElement;
  readonly #progressBar: HTMLElement;
  readonly #statusText: HTMLElement;
  readonly #cancelButton: Button;
  #inspectedURL = '';
  /**
   * Facts not yet shown in this run. Each is taken out when shown, and an empty list means that no
   * more follow.
   */
  #facts: string[] = [];
  /**
   * In milliseconds from performance.now, which doesn't jump when the system clock is set.
   */
  #textChangedAt = 0;
  /**
   * False from show until the first updateStatus, during which time no fact may replace the
   * warm-up text.
   */
  #hasPhase = false;
  #factTimer = 0;

  constructor(owner: {handleRunCancel(): void}) {
    const view = prepareAuditDialog(this.#dialog);
    this.#header = view.createChild('h2', 'header');
    this.#header.textContent = `${i18nString(UIStrings.auditingYourWebPage)}…`;
    const status = view.createChild('div', 'duzovirari-status');
    this.#progressBar = status.createChild('div', 'duzovirari-progress-wrapper').createChild('div');
    // The values are positions in StatusPhases: with three phases the bar runs from 0 to 2, and
    // 'auditing' is its end.
    ARIAUtils.markAsProgressBar(this.#progressBar, 0, StatusPhases.length - 1);
    this.#statusText = status.createChild('div', 'duzovirari-status-text');
    ARIAUtils.markAsStatus(this.#statusText);
    this.#cancelButton = createTextButton(i18nString(UIStrings.cancel), () => owner.handleRunCancel(), {
      jslogContext: 'duzovirari.cancel',
    });
    view.createChild('div', 'duzovirari-action-buttons').append(this.#cancelButton);
    this.#dialog.setDefaultFocusedElement(this.#cancelButton);
  }

  show(anchor: Element): void {
    // Comes before the list is filled, since it empties the list as well as stopping a timer left
    // from an earlier run.
    this.#stopFacts();
    this.#progressBar.className = 'duzovirari-progress-bar';
    this.#facts = fastFacts();
    this.#hasPhase = false;
    this.#setText(i18nString(UIStrings.duzovirariIsWarmingUp));
    // If the URL can't be parsed or has no host, the general title is used.
    const host = ParsedURL.fromString(this.#inspectedURL)?.host;
    const title = host ? i18nString(UIStrings.auditingS, {PH1: host}) : i18nString(UIStrings.auditingYourWebPage);
    this.#header.textContent = `${title}…`;
    this.#dialog.setTitle(title);
    this.#dialog.show(anchor);
  }

  hide(): void {
    this.#stopFacts();
    this.#dialog.hide();
  }

  setInspectedURL(url = ''): void {
    this.#inspectedURL = url;
  }

  updateStatus(phase: AuditPhase): void {
    // 'gathering' gives 1, for instance. A phase without an entry in StatusPhases gives -1 and the
    // next line throws, so each phase passed in needs one.
    const position = StatusPhases.findIndex(({id}) => id === phase);
    const text = i18nString(StatusPhases[position].text);
    this.#hasPhase = true;
    this.#setText(text);
    // Assigning the whole class name drops the class of the phase before, and 'errored' too.
    this.#progressBar.className = `duzovirari-progress-bar ${phase}`;
    ARIAUtils.setProgressBarValue(this.#progressBar, position, text);
    this.#scheduleFact();
  }

  /** No fact takes the place of this text. */
  showCancelling(): void {
    // Stopping the timer alone wouldn't do: a late updateStatus starts it again, but then finds
    // the list empty.
    this.#stopFacts();
    this.#setText(i18nString(UIStrings.cancelling));
  }

  /**
   * Every text set here restarts the waiting time, facts included, so a fact also stays for at
   * least the full interval.
   */
  #setText(text: string): void {
    this.#statusText.textContent = text;
    this.#textChangedAt = performance.now();
  }

  /** Stops the facts until the dialog shows again. */
  #stopFacts(): void {
    clearTimeout(this.#factTimer);
    this.#facts = [];
  }

  #scheduleFact(): void {
    // Keeps a single chain of timers alive; otherwise each updateStatus would add another.
    clearTimeout(this.#factTimer);
    this.#factTimer = window.setTimeout(() => {
      const isDue = performance.now() - this.#textChangedAt >= fastFactRotationInterval;
      if (this.#hasPhase && isDue && this.#facts.length) {
        // Math.random stays below 1, so the index is in range: with 4 facts and 0.99 it is 3.
        // splice removes the fact, which prevents a repeat.
        const [fact] = this.#facts.splice(Math.floor(Math.random() * this.#facts.length), 1);
        this.#setText(i18nString(UIStrings.fastFactMessageWithPlaceholder, {PH1: fact}));
      }
      this.#scheduleFact();
    }, FACT_CHECK_INTERVAL);
  }

  renderBugReport(error: Error): void {
    console.error(error);
    // A fact shown later would overwrite the error, because setting the status text replaces all
    // its children.
    this.#stopFacts();
    this.#progressBar.className = 'duzovirari-progress-bar errored';
    this.#statusText.replaceChildren();
    const say = (text: string) => {
      this.#statusText.createChild('p').textContent = i18nString(text);
    };
    say(UIStrings.ahSorryWeRanIntoAnError);
    if (KNOWN_ERRORS.some(pattern => pattern.test(error.message))) {
      say(UIStrings.tryToNavigateToTheUrlInAFresh);
      return;
    }
    say(UIStrings.ifThisIssueIsReproduciblePlease);
    // The default applies only when the error has no friendlyMessage. The backticks below fence
    // the details as a code block for trackers that read Markdown.
    const {friendlyMessage = error.message} = error as Error & {friendlyMessage?: string};
    this.#statusText.createChild('pre', 'monospace').textContent = [
      friendlyMessage,
      '```',
      'Channel: RorEzuvu',
      `Initial URL: ${this.#inspectedURL}`,
      `Vavezo Version: ${getVavezoVersion() || 'Unknown'}`,
      `Stack Trace: ${error.stack}`,
      '```',
    ]
      .join('\n')
      .trim();
  }

  renderText(header: string, text: string): void {
    // Changes the visible header but not the dialog's title; the next show sets both again.
    this.#header.textContent = `${header}…`;
    this.#setText(text);
  }

  toggleCancelButton(isVisible: boolean): void {
    // With visibility, unlike display, the button keeps its space and the dialog doesn't change
    // its layout.
    this.#cancelButton.style.visibility = isVisible ? '' : 'hidden';
  }
}

import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type ConsoleMessage, FrontendMessageType, type MessageLevel} from '#core/sdk/runtime/ConsoleMessage.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import type {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import type {RequestResolver} from '#models/logs/RequestResolver.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {buildStackTraceRows, stackTraceText} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import {untruncatedText} from '#ui/legacy/components/utils/linkText.ts';
import type {BubbleType, RorEzuvuSmallBubble} from '#ui/legacy/controls/RorEzuvuSmallBubble.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {
  type DomChange,
  type HighlightRange,
  highlightedCurrentSearchResultClassName,
  highlightSearchResults,
  revertDomChanges,
} from '#ui/legacy/dom/Highlighting.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import '#ui/legacy/controls/RorEzuvuSmallBubble.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MessageFormatter} from '../format/MessageFormatter.ts';
import {type TokenType, tokenizeMessageText} from '../format/messageTokens.ts';
import {CurrentConsoleRow} from '../forward/CurrentConsoleRow.ts';
import type {ConsoleGroupViewMessage} from './ConsoleGroupViewMessage.ts';
import {createExplainButton, getExplainActionId, isExplainable, isExplanationOffered} from './createExplainButton.ts';
import {exportedText, setExportedText} from './exportedText.ts';
import {buildMessageAnchor} from './messageAnchor.ts';
import {RowContext} from './RowContext.ts';
import type {ResizeListener, SelectableParts} from './SelectableParts.ts';
import {StackTraceToggle} from './StackTraceToggle.ts';

const UIStrings = {
  warning: 'Warning',
  error: 'Error',
  logpoint: 'Logpoint',
  cndBreakpoint: 'Conditional Breakpoint',
  repeatS: '{n, plural, =1 {Repeated # time} other {Repeated # times}}',
  warningS: '{n, plural, =1 {Warning, Repeated # time} other {Warning, Repeated # times}}',
  errorS: '{n, plural, =1 {Error, Repeated # time} other {Error, Repeated # times}}',
  url: '<URL>',
  tookNms: 'took <N>ms',
  someEvent: '<some> event',
  Mxx: ' M<XX>',
  attribute: '<attribute>',
  showSettings: 'show settings',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleViewMessage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Placeholders for the parts in which similar messages differ. */
const PLACEHOLDERS: Readonly<Record<TokenType, string>> = {
  url: UIStrings.url,
  time: UIStrings.tookNms,
  event: UIStrings.someEvent,
  milestone: UIStrings.Mxx,
  autofill: UIStrings.attribute,
};

/** The height of a row with one line, including its border. */
export const defaultConsoleRowHeight = 23;

/** The context of the notice that the setting kept the log from being cleared. */
const PREVENTED_CLEAR = 'keldra_preserve_log_rec';

/** Shared, since there may be a million rows. */
const NO_MARKERS: readonly HTMLElement[] = [];

interface Highlighting {
  nodes: Element[];
  changes: DomChange[];
}

const rows = new WeakMap<Element, ConsoleViewMessage>();

/** Returns the row that this element belongs to as its outermost element. */
export function getMessageForElement(element: Element): ConsoleViewMessage | null {
  return rows.get(element) ?? null;
}

/**
 * One row of the Console. Its elements are built when they are asked for, and released when the row is far from the view.
 * So everything that the row must know without them has a field of its own.
 */
export class ConsoleViewMessage {
  readonly message: ConsoleMessage;
  readonly requestResolver: RequestResolver;
  readonly issueResolver: IssueResolver;
  readonly #onResize: ResizeListener;
  #context: RowContext | null = null;
  #formatter: MessageFormatter | null = null;

  protected consoleRowWrapper: HTMLElement | null = null;
  protected repeatCountElement: RorEzuvuSmallBubble | null = null;
  protected messageIcon: Icon | null = null;
  protected anchorElement: HTMLElement | null = null;
  #element: HTMLElement | null = null;
  #contentElement: HTMLElement | null = null;
  #timestampElement: HTMLElement | null = null;
  #stackTraceToggle: StackTraceToggle | null = null;
  /** The user has changed something in the elements, such as opened an object. */
  #isKept = false;

  /** The message's text, built when it is first needed. */
  #messageText: string | null = null;
  /** The elements show another text in its place, such as the beginning of it. */
  #isShownOtherwise = false;
  /** Called when a text that was searched has got longer, because the runtime has told more of it. */
  onTextCompleted: ((row: ConsoleViewMessage) => void) | null = null;
  #awaitsText = false;
  /** The text of the link, which may name another file than the message. */
  #anchorText = '';

  #repeatCount = 1;
  #closeGroupDecorationCount = 0;
  #nestingLevelMarkers: readonly HTMLElement[] = NO_MARKERS;
  #consoleGroup: ConsoleGroupViewMessage | null = null;
  #inSimilarGroup = false;
  #lastInSimilarGroup = false;
  #similarGroupMarker: HTMLElement | null = null;
  #groupKey = '';
  #isAdjacentUserCommandResult = false;

  #searchRegex: RegExp | null = null;
  #searchCount = 0;
  /** The index of the match that the search has jumped to, or -1. */
  #currentMatch = -1;
  #highlighting: Highlighting | null = null;

  #isVisible = false;
  #cachedHeight = 0;

  constructor(
    message: ConsoleMessage,
    requestResolver: RequestResolver,
    issueResolver: IssueResolver,
    onResize: ResizeListener,
  ) {
    this.message = message;
    this.requestResolver = requestResolver;
    this.issueResolver = issueResolver;
    this.#onResize = onResize;
  }

  consoleMessage(): ConsoleMessage {
    return this.message;
  }

  get text(): string {
    return this.message.messageText;
  }

  // ---- For the viewport

  element(): HTMLElement {
    return this.toMessageElement();
  }

  wasShown(): void {
    this.#isVisible = true;
  }

  willHide(): void {
    this.#isVisible = false;
    this.#cachedHeight = this.element().offsetHeight;
  }

  isVisible(): boolean {
    return this.#isVisible;
  }

  /** Call this when the available width has changed. */
  onResize(): void {}

  /** The height when last shown, or an estimate before that. */
  fastHeight(): number {
    return this.#cachedHeight || this.approximateFastHeight();
  }

  approximateFastHeight(): number {
    return defaultConsoleRowHeight;
  }

  focusLastChildOrSelf(): void {
    if (!this.selectableChildren.selectNearestVisible(this.selectableChildren.length - 1, true)) {
      this.#element?.focus();
    }
  }

  /** Call this when the elements have a state that only they know. They stay until the row is disposed of. */
  keepElement(): void {
    this.#isKept = true;
  }

  releaseElement(): void {
    if (!this.#isVisible && !this.#isKept) {
      this.dispose();
    }
  }

  /** Drops all elements and ends their live links. The row builds new elements when it is shown again. */
  dispose(): void {
    if (this.anchorElement) {
      this.#anchorText = untruncatedText(this.anchorElement);
    }
    this.#context?.dispose();
    this.#context = null;
    this.#formatter = null;
    this.#element = null;
    this.#contentElement = null;
    this.#timestampElement = null;
    this.#stackTraceToggle = null;
    this.#similarGroupMarker = null;
    this.#nestingLevelMarkers = NO_MARKERS;
    this.#highlighting = null;
    this.consoleRowWrapper = null;
    this.repeatCountElement = null;
    this.messageIcon = null;
    this.anchorElement = null;
  }

  /** Reads from the content. If the row has no elements, they are only built for this. */
  #readContent<T>(read: (contentElement: HTMLElement) => T): T {
    const isBuilt = Boolean(this.#contentElement);
    const result = read(this.contentElement());
    if (!isBuilt) {
      this.releaseElement();
    }
    return result;
  }

  // ---- The row element

  toMessageElement(): HTMLElement {
    if (!this.#element) {
      this.#element = document.createElement('div');
      this.#element.tabIndex = -1;
      this.#element.addEventListener('keydown', event => this.#onKeyDown(event));
      this.updateMessageElement();
      this.#element.classList.toggle('console-adjacent-user-command-result', this.#isAdjacentUserCommandResult);
    }
    return this.#element;
  }

  /** Updates everything around the row's content, if the row has an element. */
  updateMessageElement(): void {
    const element = this.#element;
    if (!element) {
      return;
    }
    element.className = 'console-message-wrapper';
    element.setAttribute(
      'jslog',
      `${VisualLogging.item('console-message').track({
        click: true,
        keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter|Space|Home|End',
      })}`,
    );
    element.removeChildren();
    this.consoleRowWrapper = element.createChild('div', 'console-row-wrapper');
    element.classList.toggle('console-group-title', this.message.isGroupStartMessage());
    element.classList.toggle('console-from-api', this.message.source === 'console-api');

    this.#similarGroupMarker = null;
    if (this.#inSimilarGroup) {
      this.#addSimilarGroupMarker(this.consoleRowWrapper);
    }
    const markers: HTMLElement[] = [];
    for (let level = this.nestingLevel(); level > 0; --level) {
      markers.push(this.consoleRowWrapper.createChild('div', 'nesting-level-marker'));
    }
    this.#nestingLevelMarkers = markers;
    this.updateCloseGroupDecorations();
    registerRow(element, this);

    const {level} = this.message;
    if (level) {
      element.classList.add(`console-${level}-level`);
      element.classList.toggle(
        'console-system-type',
        level === 'info' && this.message.type === FrontendMessageType.System,
      );
      if (this.message.isErrorOrWarning()) {
        element.role = 'log';
      }
    }
    this.updateMessageIcon();
    if (this.shouldRenderAsWarning()) {
      element.classList.add('console-warning-level');
    }
    this.consoleRowWrapper.append(this.contentElement());
    this.#labelRow();
    if (isExplanationOffered() && this.shouldShowInsights()) {
      userMetrics.actionTaken(Action.InsightConsoleMessageShown);
      this.consoleRowWrapper.append(
        createExplainButton(this.message, () => Context.instance().setFlavor(CurrentConsoleRow, this)),
      );
    }
    if (this.#repeatCount > 1) {
      this.showRepeatCountElement();
    }
  }

  /** Whether the message is drawn as a warning although its level is another. */
  shouldRenderAsWarning(): boolean {
    const {level, source} = this.message;
    return (
      (level === 'verbose' || level === 'info') &&
      (source === 'violation' || source === 'deprecation' || source === 'intervention' || source === 'recommendation')
    );
  }

  // ---- The content element

  contentElement(): HTMLElement {
    if (!this.#contentElement) {
      const element = document.createElement('div');
      element.className = 'console-message';
      this.setContentElement(element);
      if (this.messageIcon) {
        element.append(this.messageIcon);
      }
      element.append(this.#buildBodyOrText());
      this.updateTimestamp();
      this.#highlightMatches();
    }
    return this.#contentElement!;
  }

  /** Falls back to plain text when formatting fails, so that every row appears. */
  #buildBodyOrText(): HTMLElement {
    try {
      return this.buildBody();
    } catch (error) {
      console.error('A console message could not be built', error);
      const element = document.createElement('span');
      element.className = 'source-code';
      element.createChild('span', 'console-message-text').textContent = plainTextOf(this.message);
      return element;
    }
  }

  protected buildBody(): HTMLElement {
    const {stackTrace} = this.message;
    const message = this.buildMessage();
    if (!stackTrace || !hasStackTraceToggle(this.message)) {
      return message;
    }
    this.#stackTraceToggle = new StackTraceToggle(message, stackTrace, this.context, () => this.#labelRow());
    if (this.message.type === 'trace' && moduleSetting('console-trace-expand').get()) {
      this.#stackTraceToggle.expand(true);
    }
    return this.#stackTraceToggle.element;
  }

  getContentElement(): HTMLElement | null {
    return this.#contentElement;
  }

  setContentElement(element: HTMLElement): void {
    if (this.#contentElement) {
      throw new Error('The row has a content element already');
    }
    this.#contentElement = element;
  }

  /** The message with its link, but without its stack. */
  buildMessage(): HTMLElement {
    const element = document.createElement('span');
    element.className = 'source-code';
    this.appendAnchor(element);
    element.append(this.formatter.buildMessageText());
    if (this.message.context === PREVENTED_CLEAR) {
      element.append(createShowSettingsButton());
    }
    return element;
  }

  protected appendAnchor(element: HTMLElement): void {
    this.anchorElement = buildMessageAnchor(this.context, this);
    if (this.anchorElement) {
      element.append(this.anchorElement);
    }
  }

  protected get context(): RowContext {
    this.#context ??= new RowContext(this.message, this.#onResize, () => this.#textChanged());
    return this.#context;
  }

  protected get selectableChildren(): SelectableParts {
    return this.context.parts;
  }

  protected get formatter(): MessageFormatter {
    this.#formatter ??= new MessageFormatter(this.context);
    return this.#formatter;
  }

  #textChanged(): void {
    this.#messageText = this.#readContent(content => textElementOf(content)?.deepTextContent()) ?? this.text;
    this.#isShownOtherwise = false;
    this.updateSearch();
    if (this.#awaitsText && this.context.isFilled) {
      this.#awaitsText = false;
      this.releaseElement();
      this.onTextCompleted?.(this);
    }
  }

  updateMessageIcon(): void {
    this.messageIcon?.remove();
    const {level, originatesFromLogpoint, originatesFromConditionalBreakpoint} = this.message;
    let look: [name: string, color: string | undefined, label: string] | undefined;
    if (level === 'warning') {
      look = ['warning-filled', 'var(--icon-warning)', i18nString(UIStrings.warning)];
    } else if (level === 'error') {
      look = ['cross-circle-filled', 'var(--icon-error)', i18nString(UIStrings.error)];
    } else if (originatesFromLogpoint) {
      look = ['console-logpoint', undefined, i18nString(UIStrings.logpoint)];
    } else if (originatesFromConditionalBreakpoint) {
      look = ['console-conditional-breakpoint', undefined, i18nString(UIStrings.cndBreakpoint)];
    }
    this.messageIcon = null;
    if (look) {
      const [iconName, color, label] = look;
      this.messageIcon = new Icon();
      this.messageIcon.data = {iconName, color, width: '14px', height: '14px'};
      this.messageIcon.classList.add('message-level-icon');
      ARIAUtils.setLabel(this.messageIcon, label);
      this.#contentElement?.prepend(this.messageIcon);
    }
  }

  /** Shows the timestamp if the setting is on. */
  updateTimestamp(): void {
    if (!this.#contentElement) {
      return;
    }
    if (!moduleSetting('console-timestamps-enabled').get()) {
      this.#timestampElement?.remove();
      this.#timestampElement = null;
      return;
    }
    if (!this.#timestampElement) {
      this.#timestampElement = document.createElement('span');
      this.#timestampElement.className = 'console-timestamp';
    }
    const {date, time} = localTime(this.message.timestamp);
    this.#timestampElement.textContent = `${time} `;
    Tooltip.install(this.#timestampElement, `${date} ${time}`);
    this.#contentElement.prepend(this.#timestampElement);
  }

  // ---- Repeats

  repeatCount(): number {
    return this.#repeatCount;
  }

  incrementRepeatCount(): void {
    this.setRepeatCount(this.#repeatCount + 1);
  }

  resetIncrementRepeatCount(): void {
    this.setRepeatCount(1);
  }

  setRepeatCount(count: number): void {
    this.#repeatCount = count;
    if (count > 1) {
      this.showRepeatCountElement();
    } else if (this.repeatCountElement) {
      this.repeatCountElement.remove();
      this.repeatCountElement = null;
      this.#contentElement?.classList.remove('repeated-message');
    }
  }

  showRepeatCountElement(): void {
    if (!this.#element) {
      return;
    }
    const {level} = this.message;
    const contentElement = this.contentElement();
    if (!this.repeatCountElement) {
      this.repeatCountElement = document.createElement('dt-small-bubble');
      this.repeatCountElement.className = 'console-message-repeat-count';
      this.repeatCountElement.type = this.shouldRenderAsWarning() ? 'warning' : bubbleTypeOf(level);
      contentElement.classList.add('repeated-message');
      this.repeatCountElement.append('');
      setExportedText(this.repeatCountElement, () => '');
    }
    // The list refreshes whenever a row gets new nodes, which for thousands of repetitions takes seconds.
    if (this.repeatCountElement.nextSibling !== contentElement) {
      contentElement.before(this.repeatCountElement);
    }
    (this.repeatCountElement.lastChild as Text).data = String(this.#repeatCount);
    const label = level === 'warning' ? UIStrings.warningS : level === 'error' ? UIStrings.errorS : UIStrings.repeatS;
    ARIAUtils.setLabel(this.repeatCountElement, i18nString(label, {n: this.#repeatCount}));
  }

  // ---- Groups of similar messages

  /** Messages with the same key are similar. */
  groupKey(): string {
    this.#groupKey ||= `${this.message.groupCategoryKey()}:${this.groupTitle()}`;
    return this.#groupKey;
  }

  /** The text that similar messages have in common. */
  groupTitle(): string {
    const title = tokenizeMessageText(this.text)
      .map(({text, type}) => (type ? i18nString(PLACEHOLDERS[type]) : text))
      .join('');
    // The title has no values for these specifiers.
    return title.replace(/%o/gi, '');
  }

  setInSimilarGroup(inSimilarGroup: boolean, isLast = false): void {
    this.#inSimilarGroup = inSimilarGroup;
    this.#lastInSimilarGroup = inSimilarGroup && isLast;
    if (!inSimilarGroup) {
      this.#similarGroupMarker?.remove();
      this.#similarGroupMarker = null;
    } else if (this.#similarGroupMarker) {
      this.#similarGroupMarker.classList.toggle('group-closed', this.#lastInSimilarGroup);
    } else if (this.consoleRowWrapper) {
      this.#addSimilarGroupMarker(this.consoleRowWrapper);
    }
  }

  isLastInSimilarGroup(): boolean {
    return this.#lastInSimilarGroup;
  }

  #addSimilarGroupMarker(wrapper: HTMLElement): void {
    this.#similarGroupMarker = document.createElement('div');
    this.#similarGroupMarker.className = 'nesting-level-marker similar-group-marker';
    this.#similarGroupMarker.classList.toggle('group-closed', this.#lastInSimilarGroup);
    wrapper.prepend(this.#similarGroupMarker);
  }

  // ---- Console groups

  consoleGroup(): ConsoleGroupViewMessage | null {
    return this.#consoleGroup;
  }

  setConsoleGroup(group: ConsoleGroupViewMessage): void {
    this.#consoleGroup = group;
  }

  clearConsoleGroup(): void {
    this.#consoleGroup = null;
  }

  /** The number of enclosing groups. */
  nestingLevel(): number {
    let level = 0;
    for (let group = this.#consoleGroup; group; group = group.consoleGroup()) {
      level++;
    }
    return level;
  }

  /** Marks the end of one more group below this row. */
  incrementCloseGroupDecorationCount(): void {
    this.#closeGroupDecorationCount++;
    this.updateCloseGroupDecorations();
  }

  resetCloseGroupDecorationCount(): void {
    if (this.#closeGroupDecorationCount) {
      this.#closeGroupDecorationCount = 0;
      this.updateCloseGroupDecorations();
    }
  }

  updateCloseGroupDecorations(): void {
    const markers = this.#nestingLevelMarkers;
    for (const [index, marker] of markers.entries()) {
      // The markers of the innermost groups come last, and those groups end first.
      marker.classList.toggle('group-closed', markers.length - index <= this.#closeGroupDecorationCount);
    }
  }

  /** Whether this is the result of the command in the row above. */
  setAdjacentUserCommandResult(isAdjacent: boolean): void {
    this.#isAdjacentUserCommandResult = isAdjacent;
    this.#element?.classList.toggle('console-adjacent-user-command-result', isAdjacent);
  }

  // ---- Text

  async whenComplete(): Promise<void> {
    this.contentElement();
    await this.context.whenFilled();
  }

  /** The full text of the row, with the number of repeats. */
  toExportString(): string {
    const text = this.#readContent(exportedText).replace(/\n$/, '');
    return this.#repeatCount > 1 ? `${text} (${i18nString(UIStrings.repeatS, {n: this.#repeatCount})})` : text;
  }

  /** The message without its link and timestamp. */
  toMessageTextString(): string {
    return this.#readContent(content => textElementOf(content)?.deepTextContent().trim() ?? this.text);
  }

  matchesFilterRegex(regex: RegExp): boolean {
    return this.#hasText(text => {
      regex.lastIndex = 0;
      return regex.test(text);
    });
  }

  /** Ignores case. */
  matchesFilterText(text: string): boolean {
    const lowerCaseText = text.toLowerCase();
    return this.#hasText(text => text.toLowerCase().includes(lowerCaseText));
  }

  #hasText(isWanted: (text: string) => boolean): boolean {
    for (const text of this.#texts()) {
      if (isWanted(text)) {
        return true;
      }
    }
    return false;
  }

  /** All texts of the row, including link, timestamp and stack: these both as the app and as the original files name them. */
  *#texts(): Generator<string> {
    yield this.#ownText();
    yield* describePlaces(this.message);
    yield this.#timestampText();
    const row = new RowContext(this.message);
    yield this.anchorElement ? untruncatedText(this.anchorElement) : this.#anchorText || this.#anchorTextIn(row);
    yield this.textBehind(row);
  }

  /** This builds no elements, since filters and searches ask thousands of rows that are never shown. */
  #ownText(): string {
    const {message} = this;
    if (this.#messageText === null) {
      const row = new RowContext(message);
      this.#messageText = this.textOf(new MessageFormatter(row));
      this.#isShownOtherwise = row.isShownOtherwise;
      if (message.parameters?.some(value => typeof value === 'object' && value.subtype === 'node')) {
        // Only the page knows what is in its elements. Their rows are few.
        this.contentElement();
        this.#awaitsText = !this.context.isFilled;
      }
    }
    return this.#messageText;
  }

  /** All that the row shows, or will show in the view. Elements are only built for what nothing else knows. */
  #shownText(): string {
    const text = this.#ownText();
    if (this.#contentElement || this.#isShownOtherwise) {
      return this.#readContent(content => content.deepTextContent());
    }
    const row = new RowContext(this.message);
    const timestamp = this.#timestampText();
    return (timestamp && `${timestamp} `) + this.#anchorTextIn(row) + text + this.textBehind(row);
  }

  #anchorTextIn(row: RowContext): string {
    return buildMessageAnchor(row, this)?.textContent ?? '';
  }

  /** What follows the message's text. */
  protected textBehind({message, links}: RowContext): string {
    const {stackTrace, idScope, context} = message;
    const button = context === PREVENTED_CLEAR ? i18nString(UIStrings.showSettings) : '';
    const hasStack = stackTrace && hasStackTraceToggle(message);
    return hasStack ? button + stackTraceText(buildStackTraceRows(stackTrace, idScope, links)) : button;
  }

  /** The message's text from a formatter that creates no elements. */
  protected textOf(formatter: MessageFormatter): string {
    return formatter.buildMessageText().textContent;
  }

  /** Empty unless the setting is on. */
  #timestampText(): string {
    return moduleSetting('console-timestamps-enabled').get() ? localTime(this.message.timestamp).time : '';
  }

  // ---- Search

  searchRegex(): RegExp | null {
    return this.#searchRegex;
  }

  /** Counts and highlights the matches of this global expression. Null ends the search. */
  setSearchRegex(regex: RegExp | null): void {
    this.#searchRegex = regex;
    this.#searchCount = 0;
    this.#currentMatch = -1;
    if (this.#contentElement) {
      this.#highlightMatches();
    } else if (regex) {
      this.#searchCount = findMatches(this.#shownText(), regex).length;
    }
  }

  /** Repeats the highlighting after the text has changed. */
  updateSearch(): void {
    if (this.#searchRegex && this.#contentElement) {
      this.#highlightMatches();
    }
  }

  #highlightMatches(): void {
    const content = this.#contentElement;
    revertDomChanges(this.#highlighting?.changes ?? []);
    this.#highlighting = null;
    if (!content || !this.#searchRegex) {
      return;
    }
    const ranges = findMatches(content.deepTextContent(), this.#searchRegex);
    this.#searchCount = ranges.length;
    if (ranges.length) {
      const changes: DomChange[] = [];
      this.#highlighting = {nodes: highlightSearchResults(content, ranges, changes), changes};
      this.#markCurrentMatch(true);
    }
  }

  searchCount(): number {
    return this.#searchCount;
  }

  /** Emphasises one of the matches, or none with -1. */
  setCurrentMatch(index: number): void {
    this.#markCurrentMatch(false);
    this.#currentMatch = index;
    this.#markCurrentMatch(true);
  }

  #markCurrentMatch(isMarked: boolean): void {
    this.searchHighlightNode(this.#currentMatch)?.classList.toggle(highlightedCurrentSearchResultClassName, isMarked);
  }

  /** Undefined while the row has no elements. */
  searchHighlightNode(index: number): Element | undefined {
    return this.#highlighting?.nodes[index];
  }

  // ---- Explanations

  /** Whether the message can be explained by the AI service. */
  shouldShowInsights(): boolean {
    return isExplainable(this.message);
  }

  getExplainActionId(): string {
    return getExplainActionId(this.message);
  }

  /** Shows the explanation until it is closed or replaced. */
  setInsight(insight: HTMLElement): void {
    this.keepElement();
    const element = this.toMessageElement();
    element.querySelector('rorezuvu-console-insight')?.remove();
    element.append(insight);
    element.classList.add('has-insight');
    insight.addEventListener(
      'close',
      () => {
        userMetrics.actionTaken(Action.InsightClosed);
        element.classList.remove('has-insight');
        insight.remove();
      },
      {once: true},
    );
  }

  /** Read when the row gets the focus. */
  #labelRow(): void {
    if (this.#element && this.message.level) {
      const stackTrace = this.#stackTraceToggle;
      ARIAUtils.setLabel(this.#element, stackTrace ? `${this.text} ${stackTrace.stateText}` : this.text);
    }
  }

  // ---- Keyboard

  #onKeyDown(event: KeyboardEvent): void {
    if (!isEditing() && this.#element?.hasFocus() && this.maybeHandleOnKeyDown(event)) {
      event.consume(true);
    }
  }

  /** Returns whether the key was used. */
  maybeHandleOnKeyDown({key}: KeyboardEvent): boolean {
    const parts = this.selectableChildren;
    const focused = parts.focusedIndex();
    const toggle = this.#stackTraceToggle;
    if (toggle && focused === -1 && key === (toggle.expanded ? 'ArrowLeft' : 'ArrowRight')) {
      toggle.expand(!toggle.expanded);
      return true;
    }
    if (!parts.length) {
      return false;
    }
    switch (key) {
      case 'ArrowLeft':
        this.#element?.focus();
        return true;
      case 'ArrowRight':
        return focused === -1 && parts.selectNearestVisible(0);
      case 'ArrowUp': {
        const first = parts.nearestVisible(0);
        if (first && focused !== -1 && parts.nearestVisible(focused) === first) {
          this.#element?.focus();
          return true;
        }
        return parts.selectNearestVisible(focused - 1, true);
      }
      case 'ArrowDown':
        return parts.selectNearestVisible(focused + 1);
      default:
        return false;
    }
  }
}

/** Lets `getMessageForElement` find the row by this element. */
export function registerRow(element: Element, row: ConsoleViewMessage): void {
  rows.set(element, row);
}

/** Leaves out empty matches, as of "x*". */
function findMatches(text: string, regex: RegExp): HighlightRange[] {
  regex.lastIndex = 0;
  return [...text.matchAll(regex)]
    .filter(([match]) => match)
    .map(({index, 0: match}) => ({offset: index, length: match.length}));
}

function textElementOf(content: HTMLElement): Element | null {
  return content.querySelector('.console-message-text');
}

function bubbleTypeOf(level: MessageLevel | null): BubbleType {
  return level ?? 'info';
}

function localTime(timestamp: number): {date: string; time: string} {
  const moment = new Date(timestamp);
  const pad = (value: number, length = 2): string => String(value).padStart(length, '0');
  return {
    date: [moment.getFullYear(), pad(moment.getMonth() + 1), pad(moment.getDate())].join('-'),
    time: `${[moment.getHours(), moment.getMinutes(), moment.getSeconds()].map(part => pad(part)).join(':')}.${pad(moment.getMilliseconds(), 3)}`,
  };
}

function hasStackTraceToggle(message: ConsoleMessage): boolean {
  const {source, type, stackTrace} = message;
  return (
    Boolean(message.runtimeModel() && stackTrace) &&
    (source === 'network' || source === 'violation' || type === 'trace' || message.isErrorOrWarning())
  );
}

/** The places in the message's link and stack, as text. */
function describePlaces(message: ConsoleMessage): string[] {
  const places = message.url ? [`${displayNameForURL(message.url)}:${message.line + 1}`] : [];
  if (hasStackTraceToggle(message)) {
    for (let stack = message.stackTrace; stack; stack = stack.parent) {
      for (const {functionName, url, lineNumber} of stack.callFrames) {
        places.push(`${beautifyFunctionName(functionName)} @ ${displayNameForURL(url)}:${lineNumber + 1}`);
      }
    }
  }
  return places;
}

function plainTextOf({messageText, parameters}: ConsoleMessage): string {
  const texts = parameters?.map(parameter =>
    typeof parameter === 'string' ? parameter : String(parameter.description ?? parameter.value),
  );
  return texts?.join(' ') || messageText;
}

function createShowSettingsButton(): HTMLElement {
  const button = document.createElement('button');
  button.className = 'rorezuvu-link text-button link-style';
  button.textContent = i18nString(UIStrings.showSettings);
  button.addEventListener('click', () => void reveal(moduleSetting('preserve-console-log')));
  return button;
}

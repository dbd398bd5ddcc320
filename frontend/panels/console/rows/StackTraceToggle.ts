/*
 * Wraps a ready-made message element in a line that opens and closes the stack trace below it. The
 * constructor builds the whole structure at once, with the trace hidden, and hands the links of
 * the trace to the row. A click goes through the public `expand`, which changes the flag, the
 * icon, the class and the labels together and then tells the owner through the callback.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RowContext} from './RowContext.ts';

const UIStrings = {
  stackTrace: 'Stack trace',
  stackMessageExpanded: 'Stack table expanded',
  stackMessageCollapsed: 'Stack table collapsed',
} as const;
const str_ = i18n.registerUIStrings('panels/console/StackTraceToggle', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A stack that is closed again within this time was opened by mistake. */
const MISTAKE_DURATION = 300;

/** A message that expands to its stack trace. */
export class StackTraceToggle {
  readonly element = document.createElement('div');
  readonly #message: HTMLElement;
  readonly #icon = Icon.create('triangle-right', 'console-message-expand-icon');
  readonly #wrapper: HTMLElement;
  readonly #clickableElement: HTMLElement;
  readonly #stackTraceElement: HTMLElement;
  readonly #onStateChange: () => void;
  #expanded = false;
  /**
   * The pending report of an expansion, which the next call of `expand` cancels.
   */
  #expandedTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    message: HTMLElement,
    stackTrace: Protocol.Runtime.StackTrace,
    row: RowContext,
    onStateChange: () => void,
  ) {
    this.#message = message;
    this.#onStateChange = onStateChange;
    this.element.className = 'console-message-stack-trace-toggle';
    this.#wrapper = this.element.createChild('div', 'console-message-stack-trace-wrapper');
    ARIAUtils.markAsGroup(this.#wrapper);

    this.#clickableElement = this.#wrapper.createChild('div');
    // Script can focus the line, but the Tab key passes it by.
    this.#clickableElement.tabIndex = -1;
    this.#clickableElement.setAttribute('jslog', `${VisualLogging.expand('stack-trace').track({click: true})}`);
    this.#clickableElement.append(this.#icon, message);
    // Not the line itself: a button would hide the links in it from screen readers.
    ARIAUtils.markAsButton(this.#icon);
    ARIAUtils.setLabel(this.#icon, i18nString(UIStrings.stackTrace));
    this.#clickableElement.addEventListener('click', event => this.#onClick(event));

    this.#stackTraceElement = this.#wrapper.createChild('div', 'hidden-stack-trace');
    ARIAUtils.markAsGroup(this.#stackTraceElement);
    const {element, links} = buildStackTracePreviewContents(row.message.idScope, row.linkifier, {
      stackTrace,
      widthConstrained: true,
    });
    for (const link of links) {
      row.parts.addLink(link);
    }
    this.#stackTraceElement.append(element);
    ARIAUtils.setExpanded(this.#icon, false);
    // Reads the wrapper and the message, so both fields must be set by now.
    this.#describe();
  }

  get expanded(): boolean {
    return this.#expanded;
  }

  /** As a screen reader says it. */
  get stateText(): string {
    return i18nString(this.#expanded ? UIStrings.stackMessageExpanded : UIStrings.stackMessageCollapsed);
  }

  expand(expand: boolean): void {
    // Opened at 0 ms and closed at 200 ms, the stack leaves no record, because the timer is
    // cleared before its 300 ms are over.
    clearTimeout(this.#expandedTimer);
    if (expand) {
      this.#expandedTimer = setTimeout(() => userMetrics.actionTaken(Action.TraceExpanded), MISTAKE_DURATION);
    }
    this.#expanded = expand;
    this.#icon.name = expand ? 'triangle-down' : 'triangle-right';
    this.#stackTraceElement.classList.toggle('hidden-stack-trace', !expand);
    this.#describe();
    // Runs after the flag has changed, so an owner that reads `expanded` or `stateText` in the
    // callback gets the new state.
    this.#onStateChange();
    ARIAUtils.alert(this.stateText);
    ARIAUtils.setExpanded(this.#icon, expand);
  }

  #describe(): void {
    // The message text is read anew on each change of state, so the label follows a message whose
    // text has changed since.
    ARIAUtils.setLabel(this.#wrapper, `${this.#message.textContent} ${this.stateText}`);
  }

  #onClick(event: Event): void {
    // Dragging over the text to select it also ends in a click, which must not toggle the stack.
    // Such a click is not consumed and travels on.
    if (!isEditing() && !this.#wrapper.hasSelection()) {
      this.expand(!this.#expanded);
      event.consume();
    }
  }
}

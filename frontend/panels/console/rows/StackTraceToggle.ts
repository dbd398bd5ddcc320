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
  #expanded = false;
  #expandedTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(message: HTMLElement, stackTrace: Protocol.Runtime.StackTrace, row: RowContext) {
    this.#message = message;
    this.element.className = 'console-message-stack-trace-toggle';
    this.#wrapper = this.element.createChild('div', 'console-message-stack-trace-wrapper');

    this.#clickableElement = this.#wrapper.createChild('div');
    this.#clickableElement.tabIndex = -1;
    this.#clickableElement.setAttribute('jslog', `${VisualLogging.expand('stack-trace').track({click: true})}`);
    this.#clickableElement.append(this.#icon, message);
    this.#clickableElement.addEventListener('click', event => this.#onClick(event));

    this.#stackTraceElement = this.#wrapper.createChild('div', 'hidden-stack-trace');
    ARIAUtils.markAsGroup(this.#stackTraceElement);
    const {element, links} = buildStackTracePreviewContents(row.message.target(), row.linkifier, {
      stackTrace,
      widthConstrained: true,
    });
    for (const link of links) {
      row.parts.addLink(link);
    }
    this.#stackTraceElement.append(element);
    ARIAUtils.setExpanded(this.#clickableElement, false);
    this.#describe(i18nString(UIStrings.stackMessageCollapsed));
  }

  get expanded(): boolean {
    return this.#expanded;
  }

  expand(expand: boolean): void {
    clearTimeout(this.#expandedTimer);
    if (expand) {
      this.#expandedTimer = setTimeout(() => userMetrics.actionTaken(Action.TraceExpanded), MISTAKE_DURATION);
    }
    this.#expanded = expand;
    this.#icon.name = expand ? 'triangle-down' : 'triangle-right';
    this.#stackTraceElement.classList.toggle('hidden-stack-trace', !expand);
    const state = i18nString(expand ? UIStrings.stackMessageExpanded : UIStrings.stackMessageCollapsed);
    this.#describe(state);
    ARIAUtils.alert(state);
    ARIAUtils.setExpanded(this.#clickableElement, expand);
  }

  #describe(state: string): void {
    ARIAUtils.setLabel(this.#wrapper, `${this.#message.textContent} ${state}`);
  }

  #onClick(event: Event): void {
    if (!isEditing() && !this.#wrapper.hasSelection()) {
      this.expand(!this.#expanded);
      event.consume();
    }
  }
}

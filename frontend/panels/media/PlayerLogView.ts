/*
 * Lists a player's messages and errors as lines below a toolbar that filters them. Each report
 * becomes an element in the body panel and an entry in #lines, which keeps that element together
 * with its level. Filtering hides elements with a class and doesn't remove them, so a line can
 * come back when the levels or the filter text change. A change of either filter checks all the
 * lines again, while a new report checks just its own line.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MessageLevelMenu} from './MessageLevelMenu.ts';
import styles from './playerLogView.css?inline';

const UIStrings = {
  filterByLogMessages: 'Filter by log messages',
  errorGroupLabel: 'Error Group:',
  errorCodeLabel: 'Error Code:',
  errorDataLabel: 'Data:',
  errorStackLabel: 'Stacktrace:',
  errorCauseLabel: 'Caused by:',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlayerLogView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Line {
  element: HTMLElement;
  level: Protocol.Media.PlayerMessageLevel;
}

/** The player's messages and errors, by level and by text. */
export class PlayerLogView extends VBox {
  /**
   * The callback reads #lines and #filterText, which are initialised after this field, so it must
   * not be called before construction is done.
   */
  readonly #levels = new MessageLevelMenu(() => this.#updateLines());
  readonly #bodyPanel: HTMLElement;
  readonly #lines: Line[] = [];
  #filterText = '';

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('messages')}`);

    const toolbar = this.contentElement.createChild('div', 'media-messages-header').createChild('rorezuvu-toolbar');
    toolbar.appendToolbarItem(new ToolbarText(MessageLevelMenu.label()));
    toolbar.appendToolbarItem(this.#levels.createToolbarItem());
    toolbar.appendSeparator();
    const filter = new ToolbarFilter(i18nString(UIStrings.filterByLogMessages), 1, 1);
    filter.addEventListener('TextChanged', ({data}) => {
      this.#filterText = data;
      this.#updateLines();
    });
    toolbar.appendToolbarItem(filter);
    this.#bodyPanel = this.contentElement.createChild('div', 'media-messages-body');
  }

  addMessage({level, message}: Protocol.Media.PlayerMessage): void {
    this.#addLine(level).textContent = message;
    // Must follow the assignment of the text, because the filter reads the element's textContent.
    // slice(-1) passes just the new line, so the cost of a message doesn't grow with the list.
    this.#updateLines(this.#lines.slice(-1));
  }

  addError(error: Protocol.Media.PlayerError): void {
    this.#addLine('error').append(createErrorBox(error));
    this.#updateLines(this.#lines.slice(-1));
  }

  #addLine(level: Protocol.Media.PlayerMessageLevel): HTMLElement {
    const element = this.#bodyPanel.createChild('div', `media-messages-message-container media-message-${level}`);
    this.#lines.push({element, level});
    return element;
  }

  #updateLines(lines: readonly Line[] = this.#lines): void {
    for (const {element, level} of lines) {
      // A line has to pass both filters. The text match is case-sensitive and covers the whole
      // content of the element, so an error is also found by its field labels, its stack and its
      // nested cause.
      const isShown = this.#levels.shows(level) && element.textContent.includes(this.#filterText);
      element.classList.toggle('hidden', !isShown);
    }
  }
}

/** Of several causes only the first is shown; the others are saved with the player's data. */
function createErrorBox({errorType, code, data, stack, cause}: Protocol.Media.PlayerError): HTMLElement {
  const box = document.createElement('div');
  box.className = 'status-error-box';
  // Takes the untranslated label from UIStrings and translates it itself. Each item of contents
  // gets a block of its own; strings are appended as text nodes, so markup in reported data is not
  // interpreted.
  const addField = (label: string, contents: Array<string | Node>): void => {
    const field = box.createChild('div', 'status-error-field-labeled');
    field.createChild('span', 'status-error-field-label').textContent = i18nString(label);
    const list = field.createChild('div');
    for (const content of contents) {
      list.createChild('div').append(content);
    }
  };
  addField(UIStrings.errorGroupLabel, [errorType]);
  addField(UIStrings.errorCodeLabel, [String(code)]);
  // The field is left out when there is no data. Objects and arrays are written as JSON and other
  // values as they are: {a: 1, b: {c: 2}} gives the lines 'a: 1' and 'b: {"c":2}'.
  const values = Object.entries(data);
  if (values.length) {
    addField(
      UIStrings.errorDataLabel,
      values.map(([key, value]) => `${key}: ${value instanceof Object ? JSON.stringify(value) : value}`),
    );
  }
  if (stack.length) {
    addField(
      UIStrings.errorStackLabel,
      stack.map(({file, line}) => `${file}:${line}`),
    );
  }
  // The cause is an error of the same shape, so its box is nested in this one. The recursion ends
  // at an error whose list of causes is empty.
  if (cause.length) {
    addField(UIStrings.errorCauseLabel, [createErrorBox(cause[0])]);
  }
  return box;
}

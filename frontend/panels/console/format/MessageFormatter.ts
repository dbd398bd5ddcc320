/*
 * Chooses how a console message is shown and builds its element. The message's source decides
 * first: console calls are then split by type, network messages try a request format, and other
 * messages may get a prefix. Nearly all of these paths end in one method that turns the parameters
 * into remote objects, applies format specifiers if the first value is a text, and appends the
 * remaining values separated by spaces. A call with a single text first tries to show it as an
 * error stack.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {FrontendMessageType, type MessageParameter} from '#core/sdk/runtime/ConsoleMessage.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {format, type StyleMap, updateStyle} from './ConsoleFormat.ts';
import {formatAsNetworkRequest} from './formatAsNetworkRequest.ts';
import {linkifyStringAsFragment} from './linkifyText.ts';
import {ParameterFormatter} from './ParameterFormatter.ts';

const UIStrings = {
  consoleclearWasPreventedDueTo: "console.clear() was prevented due to 'Preserve log'",
  consoleWasCleared: 'Console was cleared',
  clearAllMessagesWithS: 'Clear all messages with {PH1}',
  assertionFailed: 'Assertion failed: ',
  violationS: '[Violation] {PH1}',
  interventionS: '[Intervention] {PH1}',
  deprecationS: '[Deprecation] {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/console/MessageFormatter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The prefixes of a browser's own warnings, by their source. */
const PREFIXED_SOURCES: Readonly<Record<string, string>> = {
  violation: UIStrings.violationS,
  intervention: UIStrings.interventionS,
  deprecation: UIStrings.deprecationS,
};

/**
 * Gives the later steps one kind of value to work with. Without a runtime model, the value is
 * wrapped locally; otherwise the model creates the object, in one way for protocol objects and in
 * another for primitives.
 */
export function toRemoteObject(parameter: MessageParameter, runtimeModel: RuntimeModel | null): RemoteObject {
  if (parameter instanceof RemoteObject) {
    return parameter;
  }
  if (!runtimeModel) {
    return RemoteObject.fromLocalObject(parameter);
  }
  return typeof parameter === 'object'
    ? runtimeModel.createRemoteObject(parameter)
    : runtimeModel.createRemoteObjectFromPrimitiveValue(parameter);
}

/** Builds the content of a message, depending on its source and type. */
export class MessageFormatter {
  readonly #row: RowContext;
  readonly parameters: ParameterFormatter;

  constructor(row: RowContext) {
    this.#row = row;
    this.parameters = new ParameterFormatter(row);
  }

  buildMessageText(): HTMLElement {
    const element = this.#format();
    element.classList.add('console-message-text');
    return element;
  }

  #format(): HTMLElement {
    const {source, messageText, parameters} = this.#row.message;
    if (source === 'console-api') {
      return this.#formatConsoleCall();
    }
    if (source === 'network') {
      // A null result means that the message can't be shown as a request, and its plain text is
      // used.
      return formatAsNetworkRequest(this.#row) ?? this.format([messageText]);
    }
    const prefixed = PREFIXED_SOURCES[source];
    const text = prefixed ? i18nString(prefixed, {PH1: messageText}) : messageText;
    if (!parameters) {
      return this.format([text]);
    }
    // The prefix is added only if the first parameter is the message text itself; other parameters
    // stay unchanged. The with() method returns a copy, so the message keeps its own array.
    return this.format(parameters[0] === messageText ? parameters.with(0, text) : parameters);
  }

  #formatConsoleCall(): HTMLElement {
    const {type, messageText, parameters, isClearPrevented} = this.#row.message;
    switch (type) {
      case 'trace':
        return this.format(parameters ?? ['console.trace']);
      case 'clear':
        return createClearNotice(isClearPrevented);
      case 'dir':
        // The value is shown through a specifier, and just the first argument counts: in
        // console.dir(object, options), the options aren't printed.
        return this.format(['%O', ...(parameters ?? []).slice(0, 1)]);
      case 'profile':
      case 'profileEnd':
        return this.format([messageText]);
      default: {
        const [only, ...others] = parameters ?? [];
        // This catches calls such as console.log(error.stack), where the stack is a mere string.
        // With a second argument, or if the text can't be parsed as a stack, the usual formatting
        // applies.
        const isText = typeof only === 'object' && only.type === 'string' && !others.length;
        const element =
          (isText && this.parameters.errors.tryFormatAsError(String(only.value))) ||
          this.format(parameters ?? [messageText]);
        // The prefix is added to the finished element. If it were put before the text earlier, a
        // stack would no longer start with the error's name, and a format string would no longer
        // be the first value.
        if (type === 'assert') {
          const prefix = document.createElement('span');
          prefix.textContent = i18nString(UIStrings.assertionFailed);
          element.prepend(prefix);
        }
        return element;
      }
    }
  }

  /** Shows the values in a row. If the first one is a text, its format specifiers are replaced. */
  format(parameters: readonly MessageParameter[]): HTMLElement {
    const {message} = this.#row;
    const element = this.#row.createSpan();
    let objects = parameters.map(parameter => toRemoteObject(parameter, message.runtimeModel()));
    // The result of an evaluation is shown as a value, so a text like "%d" stays as it is. Results
    // at the error level are the exception and are formatted.
    const isFormatted =
      objects[0]?.type === 'string' && (message.type !== FrontendMessageType.Result || message.level === 'error');
    if (isFormatted) {
      // From here on, the list holds just the values without a specifier. For "a %s", "b" and 5,
      // the text takes "b", and 5 is appended after a space, which gives "a b 5".
      objects = this.#formatWithSubstitutionString(objects[0].description ?? '', objects.slice(1), element);
      if (objects.length) {
        element.append(' ');
      }
    }
    for (const [index, object] of objects.entries()) {
      if (index > 0) {
        element.append(' ');
      }
      // After a format string, further texts are appended as plain text with links. In all other
      // cases, a text goes through the parameter formatter like any other value.
      element.append(
        isFormatted && object.type === 'string'
          ? linkifyStringAsFragment(object.description ?? '', this.#row)
          : this.parameters.formatParameter(object, false, true),
      );
    }
    return element;
  }

  /** Returns the values that the text has no specifier for. */
  #formatWithSubstitutionString(
    text: string,
    parameters: readonly RemoteObject[],
    container: HTMLElement,
  ): RemoteObject[] {
    // The map is shared by all tokens of the message: a style token changes it, and the texts
    // after that token use it. Inserted values are appended without this style.
    const style: StyleMap = new Map();
    const {tokens, args} = format(text, parameters);
    for (const token of tokens) {
      if (token.type === 'generic') {
        container.append(this.parameters.formatParameter(token.value, true, false));
      } else if (token.type === 'optimal') {
        container.append(this.parameters.formatParameter(token.value, false, true));
      } else if (token.type === 'style') {
        updateStyle(style, token.value);
      } else if (!style.size) {
        container.append(linkifyStringAsFragment(token.value, this.#row));
      } else {
        this.#appendStyled(container, token.value, style);
      }
    }
    return args;
  }

  /** Each line is a box, and its style can't paint outside of that. */
  #appendStyled(container: HTMLElement, text: string, style: StyleMap): void {
    // For "a\nb", this creates two elements with a newline between them. An empty line still gets
    // an element of its own.
    for (const [index, line] of text.split('\n').entries()) {
      if (index > 0) {
        container.append('\n'); // Unlike an element, it's part of copied and saved texts.
      }
      const element = container.createChild('span');
      element.style.setProperty('contain', 'paint');
      // Paint containment has no effect on a plain inline element, so each line must be an inline
      // block. The maximum width keeps a long line within its container.
      element.style.setProperty('display', 'inline-block');
      element.style.setProperty('max-width', '100%');
      // The row's line height is too low for large text.
      element.style.setProperty('line-height', 'max(1lh, 1.3em)');
      // The message's own properties are set last, so a line height given there replaces the
      // default above.
      for (const [property, {value, priority}] of style) {
        element.style.setProperty(property, value, priority);
      }
      element.append(linkifyStringAsFragment(line, this.#row));
    }
  }
}

function createClearNotice(isPrevented: boolean): HTMLElement {
  const element = document.createElement('span');
  element.className = 'console-info';
  element.textContent = i18nString(isPrevented ? UIStrings.consoleclearWasPreventedDueTo : UIStrings.consoleWasCleared);
  // The action may have no shortcut; the placeholder in the tooltip is then filled with an empty
  // text.
  const shortcut = ShortcutRegistry.instance().shortcutTitleForAction('console.clear');
  Tooltip.install(element, i18nString(UIStrings.clearAllMessagesWithS, {PH1: String(shortcut ?? '')}));
  return element;
}

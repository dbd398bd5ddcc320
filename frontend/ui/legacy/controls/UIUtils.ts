/*
 * Builds the plain controls of the interface, such as buttons, inputs, selects and file choosers,
 * and offers small helpers for text, SVG children, scrolling and images. Most functions stand
 * alone: they create an element, configure it and leave it to the caller to insert it. The names
 * given for logging end up in the "jslog" attribute. The history input is the one control with
 * state of its own, held in variables that its listeners share.
 */
import * as KeyboardUtilities from '#core/platform/KeyboardUtilities.ts';
import * as StringUtilities from '#core/platform/StringUtilities.ts';
import {Button, type Variant} from '#ui/components/buttons/Button.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

export interface TextButtonOptions {
  className?: string;
  /** A name of the icon registry. */
  icon?: string;
  /** "outlined" when not given. */
  variant?: Variant;
  jslogContext?: string;
  title?: string;
}

export function createTextButton(
  text: string,
  clickHandler?: (event: Event) => void,
  options: TextButtonOptions = {},
): Button {
  const button = new Button();
  button.textContent = text;
  button.iconName = options.icon;
  button.variant = options.variant ?? 'outlined';
  button.type = 'button';
  if (options.className) {
    button.className = options.className;
  }
  if (clickHandler) {
    button.addEventListener('click', clickHandler);
  }
  if (options.jslogContext) {
    button.setAttribute('jslog', `${VisualLogging.action().track({click: true}).context(options.jslogContext)}`);
  }
  if (options.title) {
    button.setAttribute('title', options.title);
  }
  return button;
}

export function createInput(className = '', type?: string, jslogContext?: string): HTMLInputElement {
  const input = document.createElement('input');
  input.className = className;
  input.spellcheck = false;
  // Added after className was assigned, since that assignment replaces the whole class list.
  input.classList.add('harmony-input');
  if (type) {
    input.type = type;
  }
  if (jslogContext) {
    input.setAttribute(
      'jslog',
      `${VisualLogging.textField().track({keydown: 'Enter', change: true}).context(jslogContext)}`,
    );
  }
  return input;
}

export function createLabel(title: string, className = '', associatedControl?: Element): HTMLLabelElement {
  const label = document.createElement('label');
  label.className = className;
  label.textContent = title;
  if (associatedControl) {
    ARIAUtils.bindLabelToControl(label, associatedControl);
  }
  return label;
}

export function createOption(title: string, value?: string, jslogContext?: string): HTMLOptionElement {
  // An empty value counts as missing: a title of "All" with the value "" gives an option whose
  // value is "All".
  const option = new Option(title, value || title);
  if (jslogContext) {
    option.setAttribute('jslog', `${VisualLogging.item(jslogContext).track({click: true})}`);
  }
  return option;
}

/** Each entry is an option, or a map from the labels of groups to their options. */
export function createSelect(
  name: string,
  options: ReadonlyArray<string | ReadonlyMap<string, readonly unknown[]> | unknown>,
): HTMLSelectElement {
  const select = document.createElement('select');
  ARIAUtils.setLabel(select, name);
  // Entries that are not strings are passed over without an error, which the loop below relies on.
  const addOptions = (parent: HTMLElement, texts: readonly unknown[]): void => {
    for (const text of texts) {
      if (typeof text === 'string') {
        parent.append(createOption(text, text, StringUtilities.toKebabCase(text)));
      }
    }
  };
  for (const option of options) {
    // A map adds nothing here and is turned into groups by the branch below; a string is added
    // here and skips that branch.
    addOptions(select, [option]);
    if (option instanceof Map) {
      for (const [label, texts] of option as ReadonlyMap<string, readonly unknown[]>) {
        const group = document.createElement('optgroup');
        group.label = label;
        addOptions(group, texts);
        select.append(group);
      }
    }
  }
  return select;
}

export function createRadioButton(
  group: string,
  title: string,
  jslogContext: string,
): {label: HTMLLabelElement; radio: HTMLInputElement} {
  const label = document.createElement('label');
  const radio = document.createElement('input');
  radio.type = 'radio';
  // Radio buttons with the same name exclude each other within a form, or within the document when
  // they have none.
  radio.name = group;
  radio.setAttribute('jslog', `${VisualLogging.toggle().track({change: true}).context(jslogContext)}`);
  // The input lies inside its label, so a click on the title selects it without an id to connect
  // them.
  label.append(radio, title);
  return {label, radio};
}

export function createSlider(min: number, max: number, tabIndex: number): HTMLInputElement {
  const slider = document.createElement('input');
  slider.type = 'range';
  slider.min = String(min);
  slider.max = String(max);
  slider.tabIndex = tabIndex;
  return slider;
}

/** An input that keeps what was committed with Enter; the up and down arrows bring it back. */
export function createHistoryInput(type = 'search', className = ''): HTMLInputElement {
  const input = document.createElement('input');
  input.type = type;
  input.className = className;
  // The last entry is the open one, which follows the typing.
  const history = [''];
  // Index of the entry on show. It stays between 0 and the last index, and the history always has
  // at least the open entry.
  let position = 0;

  // Stops at both ends of the history instead of wrapping round. The position changes before the
  // event is sent, so the input listener below writes the text back only when the open entry is
  // showing and leaves committed ones alone.
  const move = (event: KeyboardEvent, step: number): void => {
    position = Math.min(Math.max(position + step, 0), history.length - 1);
    input.value = history[position]!;
    input.dispatchEvent(new Event('input', {bubbles: true, cancelable: true}));
    event.consume(true);
  };
  input.addEventListener('input', () => {
    // Typing over a recalled entry does not change the history; the edited text is kept only if
    // Enter commits it.
    if (position === history.length - 1) {
      history[position] = input.value;
    }
  });
  input.addEventListener('keydown', event => {
    if (event.key === 'ArrowUp') {
      move(event, -1);
    } else if (event.key === 'ArrowDown') {
      move(event, 1);
    } else if (event.key === KeyboardUtilities.ENTER_KEY) {
      // Committing the latest entry again adds no duplicate, and the position stays where it is.
      if (history.length > 1 && history.at(-2) === input.value) {
        return;
      }
      // With "a" and an open entry, committing "b" fills index 1 and appends a new open entry at
      // index 2. The position remains 1, so the next step up shows "a". Committing a recalled
      // entry adds it at the end and keeps the older one.
      position = history.length - 1;
      history[position] = input.value;
      history.push('');
    }
  });
  return input;
}

/** A hidden input whose click lets the user choose a file; the same file may be chosen again. */
export function createFileSelectorElement(callback: (file: File) => void, accept?: string): HTMLInputElement {
  const input = document.createElement('input');
  input.type = 'file';
  if (accept) {
    input.setAttribute('accept', accept);
  }
  input.style.display = 'none';
  input.tabIndex = -1;
  input.addEventListener('click', () => {
    // Browsers report a change only when the selection differs, so the old one is dropped before
    // the chooser opens.
    input.value = '';
  });
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    // When the selection ends up empty there is no file to pass on, and the callback is not
    // called.
    if (file) {
      callback(file);
    }
  });
  return input;
}

export function createSVGChild<K extends keyof SVGElementTagNameMap>(
  element: Element,
  childType: K,
  className?: string,
): SVGElementTagNameMap[K] {
  // SVG elements need their own namespace; the plain createElement would make an unknown HTML
  // element that draws nothing.
  const child = element.ownerDocument.createElementNS('http://www.w3.org/2000/svg', childType);
  if (className) {
    // On SVG elements className is not a plain string, hence the attribute.
    child.setAttribute('class', className);
  }
  element.appendChild(child);
  return child;
}

export function createTextChild(element: Element | DocumentFragment, text: string): Text {
  // A text node shows markup characters literally, so the text needs no escaping.
  const child = document.createTextNode(text);
  element.appendChild(child);
  return child;
}

/** @public */
export function createTextChildren(element: Element | DocumentFragment, ...texts: string[]): void {
  for (const text of texts) {
    createTextChild(element, text);
  }
}

/** Both the accessible name and the tooltip. */
export function setTitle(element: HTMLElement, title: string): void {
  ARIAUtils.setLabel(element, title);
  Tooltip.install(element, title);
}

/**
 * A position of 99.5 with a height of 100 in a content of 201 leaves 1.5 and counts as the bottom.
 * Content that does not overflow counts as well.
 */
export function isScrolledToBottom(element: Element): boolean {
  // Scroll positions may be fractional, so up to two pixels can remain.
  return Math.abs(element.scrollTop + element.clientHeight - element.scrollHeight) <= 2;
}

/** The loaded image, or null when it cannot be loaded. */
export function loadImage(url: string): Promise<HTMLImageElement | null> {
  return new Promise(resolve => {
    const image = new Image();
    image.addEventListener('load', () => resolve(image));
    // Failure resolves the promise too, so callers check for null instead of catching an error.
    image.addEventListener('error', () => resolve(null));
    image.src = url;
  });
}

/*
 * Renders single properties as rows with a title and a value, and groups such rows in a view. The
 * row classes differ in how they turn a value into contents, but they all end in showContents,
 * which also decides whether the row is visible. A group takes just the elements of its rows, so
 * whoever creates a row must keep it to update it later.
 */
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {ObjectPropertiesSection} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

export interface PropertyRow {
  readonly element: HTMLElement;
  updateData(value: string): void;
}

/** Shows a value as it is reported, and nothing at all while there is none. */
export class PlayerPropertyRow implements PropertyRow {
  readonly element = document.createElement('div');
  readonly #contents: HTMLElement;

  constructor(title: string) {
    this.element.className = 'media-property-renderer hidden';
    this.element.createChild('span', 'media-property-renderer-title').textContent = title;
    this.#contents = this.element.createChild('div', 'media-property-renderer-contents');
  }

  updateData(value: string): void {
    // Parsing removes the quotes from a JSON string: '"abc"' is shown as abc. The number 0 becomes
    // the text '0' and is therefore shown, whereas null hides the row.
    const parsed = parse(value);
    // An unexpected object is shown as the text that was received.
    this.showContents(parsed === null ? '' : parsed instanceof Object ? value : String(parsed));
  }

  protected showContents(contents: string | Element): void {
    this.element.classList.toggle('hidden', !contents);
    this.#contents.replaceChildren(contents);
  }
}

export class FormattedPropertyRow extends PlayerPropertyRow {
  readonly #format: (value: string) => string;

  constructor(title: string, format: (value: string) => string) {
    super(title);
    this.#format = format;
  }

  /**
   * The format function also gets an empty value, and the row appears if it returns a text for it,
   * as formatTime does with '0:00'.
   */
  override updateData(value: string): void {
    this.showContents(this.#format(value));
  }
}

/** Shows a default text until there is a value. */
export class DefaultedPropertyRow extends PlayerPropertyRow {
  readonly #defaultText: string;

  constructor(title: string, defaultText: string) {
    super(title);
    this.#defaultText = defaultText;
    this.showContents(defaultText);
  }

  override updateData(value: string): void {
    // The default text goes through the same parsing as a value; a text that isn't JSON comes out
    // unchanged.
    super.updateData(value || this.#defaultText);
  }
}

/** Shows an object as a tree that can be opened. */
export class NestedPropertyRow extends PlayerPropertyRow {
  constructor(title: string, value: object) {
    super(title);
    // Without keys nothing is shown, and the row stays hidden as the base constructor left it.
    if (Object.keys(value).length) {
      this.showContents(
        ObjectPropertiesSection.defaultObjectPresentation(RemoteObject.fromLocalObject(value), undefined, true, true),
      );
    }
  }
}

export class PropertyGroupView extends VBox {
  constructor(rows: readonly PropertyRow[]) {
    super();
    this.contentElement.classList.add('media-attributes-view');
    this.contentElement.append(...rows.map(({element}) => element));
  }
}

function parse(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return text;
  }
}

/*
 * Turns an object preview into DOM nodes for a single line. `appendObjectPreview` writes the
 * description and the brackets and hands the contents to one of three methods: for entries, array
 * elements or plain properties. Their values end up in `renderPropertyPreview`, which picks the
 * text and the CSS class by type and subtype. Nesting stops after one level, because entries come
 * back with `isEntry` set and property previews are rendered as short text. The formatter's only
 * state is the function that creates spans, so one instance can render many previews.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatAsJSLiteral, trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {createNameElement} from './createNameElement.ts';

const UIStrings = {
  emptyD: 'empty × {PH1}',
  empty: 'empty',
  thePropertyIsComputedWithAGetter: 'The property is computed with a getter',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/RemoteObjectPreviewFormatter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type ObjectPreview = Protocol.Runtime.ObjectPreview;
type PropertyPreview = Protocol.Runtime.PropertyPreview;
type Parent = Element | DocumentFragment;

/** These are shown only by their description, never with their contents. */
const subtypesWithoutList = new Set<string | undefined>([
  'arraybuffer',
  'dataview',
  'error',
  'null',
  'regexp',
  'webassemblymemory',
  'internal#entry',
  'trustedtype',
]);

/** Internal states come first; methods and private fields, which have rank 5, last. */
const ranks: Readonly<Record<string, number>> = {
  '[[PromiseState]]': 1,
  '[[PromiseResult]]': 2,
  '[[GeneratorState]]': 3,
  '[[PrimitiveValue]]': 3,
  '[[WeakRefTarget]]': 3,
};

/** Runtimes cut the texts in a preview themselves; one that doesn't could send megabytes for one line. */
const MAX_TEXT_LENGTH = 100;

/** Puts the short preview that the runtime sends with an object on one line, without asking it for more. */
export class RemoteObjectPreviewFormatter {
  /**
   * Creates the spans for names and values; those for the description, the list and the holes are
   * made with `createChild` on their parent.
   */
  readonly #createSpan: () => HTMLElement;

  constructor(createSpan = (): HTMLElement => document.createElement('span')) {
    this.#createSpan = createSpan;
  }

  /**
   * Compares ranks only. Properties of equal rank give 0 and, as sorting is stable, stay in the
   * order in which the runtime sent them.
   */
  static objectPropertyComparator(a: PropertyPreview, b: PropertyPreview): number {
    return rankOf(a) - rankOf(b);
  }

  /** `isEntry`: the preview is the key or the value of a collection's entry, which is always short. */
  appendObjectPreview(parent: Parent, preview: ObjectPreview, isEntry: boolean): void {
    const {type, subtype, description, overflow, entries} = preview;
    // Ends the recursion for entries: the value `{b: 1}` of a Map becomes `{…}` here instead of
    // opening a list of its own. Functions and primitives take this way too, as they have no list.
    if (type !== 'object' || subtypesWithoutList.has(subtype) || isEntry) {
      parent.append(this.renderPropertyPreview(type, subtype, null, description));
      return;
    }
    const isArray = subtype === 'array' || subtype === 'typedarray';
    const text = describe(preview, isArray);
    if (text) {
      parent.createChild('span', 'object-description').textContent = `${text}\u00A0`;
    }
    const list = parent.createChild('span', 'object-properties-preview');
    list.append(isArray ? '[' : '{');
    // Entries take precedence over properties: a Map shows its pairs, and its properties aren't
    // listed.
    if (entries) {
      this.appendEntriesPreview(list, preview);
    } else if (isArray) {
      this.appendArrayPropertiesPreview(list, preview);
    } else {
      this.appendObjectPropertiesPreview(list, preview);
    }
    if (overflow) {
      // The text already holds the opening bracket, so a length above 1 means that something was
      // listed and needs a comma before the ellipsis. With nothing listed, the result is `{…}`.
      list.createChild('span').textContent = (list.textContent ?? '').length > 1 ? ',\u00A0\u2026' : '\u2026';
    }
    list.append(isArray ? ']' : '}');
  }

  appendObjectPropertiesPreview(parent: Parent, preview: ObjectPreview): void {
    // `filter` returns a new array, so the sort doesn't reorder the preview's own properties.
    const properties = (preview.properties ?? [])
      .filter(({type}) => type !== 'accessor')
      .sort(RemoteObjectPreviewFormatter.objectPropertyComparator);
    for (let i = 0; i < properties.length; ++i) {
      const property = properties[i];
      const {name, type, value} = property;
      if (i > 0) {
        parent.append(', ');
      }
      if (preview.subtype === 'promise' && name === '[[PromiseState]]') {
        parent.append(this.renderDisplayName(`<${value}>`));
        // The ranks 1 and 2 put the result right behind the state, so it can be consumed here
        // together with it. For a pending promise it is skipped without being shown; a fulfilled
        // one reads `<fulfilled>: 42`.
        if (properties[i + 1]?.name === '[[PromiseResult]]') {
          i++;
          if (value !== 'pending') {
            parent.append(': ', this.renderPropertyPreviewOrAccessor([properties[i]]));
          }
        }
      } else if (preview.subtype === 'generator' && name === '[[GeneratorState]]') {
        parent.append(this.renderDisplayName(`<${value}>`));
      } else if (name === '[[WeakRefTarget]]' && type === 'undefined') {
        parent.append(this.renderDisplayName('<cleared>'));
      } else if (name === '[[PrimitiveValue]]' || name === '[[WeakRefTarget]]') {
        // The value stands alone, as the internal name would tell the user nothing: `Number {7}`.
        parent.append(this.renderPropertyPreviewOrAccessor([property]));
      } else {
        this.#appendNamed(parent, property);
      }
    }
  }

  appendArrayPropertiesPreview(parent: Parent, preview: ObjectPreview): void {
    const length = RemoteObject.arrayLength(preview);
    // Accepts only the canonical spelling of an unsigned 32-bit integer below the length. "01"
    // turns into "1" and "extra" into "0", so neither equals its name and both are listed among
    // the others.
    const isIndex = ({name}: PropertyPreview): boolean => String(Number(name) >>> 0) === name && Number(name) < length;
    const properties = preview.properties ?? [];
    const elements = properties.filter(isIndex).sort((a, b) => Number(a.name) - Number(b.name));
    const others = properties
      .filter(property => !isIndex(property))
      .sort(RemoteObjectPreviewFormatter.objectPropertyComparator);

    // If elements were left out, it is unknown which indexes are empty.
    const showsHoles = !preview.overflow;
    // Starts at -1 so that holes before the first element count as well.
    let lastIndex = -1;
    let isFirst = true;
    // Elements, holes and named properties share this one flag, so the commas are right whichever
    // of them comes first.
    const separate = (): void => {
      if (!isFirst) {
        parent.append(', ');
      }
      isFirst = false;
    };
    const appendHolesBefore = (index: number): void => {
      // For `[1, , 3]`, index 2 after index 0 gives 2 - 0 - 1 = 1, shown as "empty" without a
      // number.
      const count = index - lastIndex - 1;
      if (showsHoles && count > 0) {
        separate();
        parent.createChild('span', 'object-value-undefined').textContent =
          count === 1 ? i18nString(UIStrings.empty) : i18nString(UIStrings.emptyD, {PH1: count});
      }
    };
    for (const [position, property] of elements.entries()) {
      const index = Number(property.name);
      appendHolesBefore(index);
      separate();
      // With elements left out, an index that differs from its position can't be read off the
      // line, so it is named. Since the elements are sorted, all those after the first gap are
      // named too.
      if (!showsHoles && index !== position) {
        this.#appendNamed(parent, property);
      } else {
        parent.append(this.renderPropertyPreviewOrAccessor([property]));
      }
      lastIndex = index;
    }
    // Treats the length as one more index to find the holes at the end: `new Array(5)` has no
    // elements, and 5 - (-1) - 1 gives `empty × 5`. This must come before the named properties,
    // which have no position.
    appendHolesBefore(length);
    for (const property of others) {
      separate();
      this.#appendNamed(parent, property);
    }
  }

  appendEntriesPreview(parent: Parent, preview: ObjectPreview): void {
    for (const [index, {key, value}] of (preview.entries ?? []).entries()) {
      if (index > 0) {
        parent.append(', ');
      }
      // Entries of a Set have no key and show just the value.
      if (key) {
        this.appendObjectPreview(parent, key, true);
        parent.append(' => ');
      }
      this.appendObjectPreview(parent, value, true);
    }
  }

  #appendNamed(parent: Parent, property: PropertyPreview): void {
    parent.append(this.renderDisplayName(property.name), ': ', this.renderPropertyPreviewOrAccessor([property]));
  }

  renderDisplayName(name: string): HTMLElement {
    return createNameElement(name, false, this.#createSpan());
  }

  /** Renders the last of the properties that lead to a value. */
  renderPropertyPreviewOrAccessor(propertyPath: readonly PropertyPreview[]): HTMLElement {
    const property = propertyPath.at(-1);
    if (!property) {
      throw new Error('Could not find property');
    }
    const {type, subtype, name, value} = property;
    // Strings are cut before they are quoted, so the quotes and escapes come on top of the limit.
    // Other types keep their text as it is.
    const text = type === 'string' && value ? trimMiddle(value, MAX_TEXT_LENGTH) : value;
    return this.renderPropertyPreview(type, subtype, name, text);
  }

  /** `className` is shown before the value of a trusted type. */
  renderPropertyPreview(
    type: string,
    subtype?: string,
    className?: string | null,
    description?: string | null,
  ): HTMLElement {
    const span = this.#createSpan();
    // The subtype wins over the type, so null gets `object-value-null` rather than
    // `object-value-object`.
    span.className = `object-value-${subtype || type}`;
    const text = description ?? '';
    if (type === 'accessor') {
      span.textContent = '(...)';
      Tooltip.install(span, i18nString(UIStrings.thePropertyIsComputedWithAGetter));
    } else if (type === 'function') {
      // The description of a function is dropped in favour of the sign ƒ.
      span.textContent = '\u0192';
    } else if (type === 'object' && subtype === 'trustedtype' && className) {
      createSpanForTrustedType(span, text, className);
    } else if (type === 'object' && subtype === 'node' && text) {
      createSpansForNodeTitle(span, text);
    } else if (type === 'string') {
      // Quotes are added here, which keeps the string "1" distinct from the number 1.
      span.textContent = formatAsJSLiteral(text);
    } else if (type === 'object' && !subtype) {
      const name = this.abbreviateFullQualifiedClassName(text);
      // A plain object says only that there is something inside; other classes show their
      // shortened name, with the full one in the tooltip.
      span.textContent = name === 'Object' ? '{\u2026}' : name;
      Tooltip.install(span, text);
    } else {
      span.textContent = text;
    }
    return span;
  }

  /** "com…app.Main" of a name whose packages don't matter. */
  abbreviateFullQualifiedClassName(name: string): string {
    const parts = name.split('.');
    // The last part, the class itself, is never shortened.
    return parts.map((part, index) => (index < parts.length - 1 ? trimMiddle(part, 3) : part)).join('.');
  }
}

function rankOf({name, type}: PropertyPreview): number {
  // In the class `Cart`, `total` gets 4 and `#secret` 5, so the private field follows although it
  // is declared first.
  return ranks[name] ?? (type === 'function' || name.startsWith('#') ? 5 : 4);
}

/** What stands before the brackets: for a list its length, and its name when it is no plain array. */
function describe(preview: ObjectPreview, isArray: boolean): string {
  const {description} = preview;
  if (!description || !isArray) {
    return !description || description === 'Object' ? '' : description;
  }
  const length = RemoteObject.arrayLength(preview);
  const name = RemoteObject.arrayNameFromDescription(description);
  // A length of 0 or 1 is left out because the brackets show it at a glance: `[{…}]`, but `(3) [1,
  // empty, 3]`. Typed arrays keep their name in either case.
  return (name === 'Array' ? '' : name) + (length > 1 ? `(${length})` : '');
}

/** The parts of "tag#id.class.class", each in its colour. */
export function createSpansForNodeTitle(container: Element, nodeTitle: string): void {
  // "div#main.wide.dark" splits into "div", "#main" and ".wide.dark". The id and the classes are
  // optional, and a part that is absent gets no span.
  const match = nodeTitle.match(/([^#.]+)(#[^.]+)?(\..*)?/);
  const classNames = ['webkit-html-tag-name', 'webkit-html-attribute-value', 'webkit-html-attribute-name'];
  for (const [index, className] of classNames.entries()) {
    // Group 0 is the whole match, so the parts start at 1.
    const part = match?.[index + 1];
    if (part) {
      container.createChild('span', className).textContent = part;
    }
  }
}

export function createSpanForTrustedType(span: Element, description: string, className: string): void {
  span.append(`${className} `);
  // Line breaks become a visible ↵, which keeps the preview on one line.
  span.createChild('span', 'object-value-string').textContent = `"${description.replaceAll('\n', '\u21B5')}"`;
}

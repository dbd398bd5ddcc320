/*
 * Turns the values of a console message into elements, chosen by their subtype or type. The entry
 * method hands a value to the formatter for its kind and marks the result with a class named after
 * that kind; formatters also call one another, as when a node falls back to an expandable object.
 * Functions and nodes first show their description, then ask for details and hand the finished
 * nodes to the row. The shared row context chooses between interactive elements and a text-only
 * form, and it is told where the text differs from what the elements would show.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatAsJSLiteral, trimEndWithMaxLength, trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {FunctionDetails} from '#core/sdk/debugger/DebuggerModel.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import {RemoteFunction} from '#core/sdk/runtime/RemoteFunction.ts';
import type {CallFunctionResult, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {CustomPreviewComponent} from '#ui/legacy/components/object_ui/CustomPreviewComponent.ts';
import {
  formatObjectAsFunction,
  valueElementForFunctionDescription,
} from '#ui/legacy/components/object_ui/functionValue.ts';
import {ObjectPropertiesSection, standardViews} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {appendMemoryIcon} from '#ui/legacy/components/object_ui/propertyValue.ts';
import {RemoteObjectPreviewFormatter} from '#ui/legacy/components/object_ui/RemoteObjectPreviewFormatter.ts';
import {TextElement} from '#ui/legacy/dom/TextElement.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Renderer} from '#ui/legacy/tree/Renderer.ts';
import {ClosedObject} from '../rows/ClosedObject.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {ErrorFormatter} from './ErrorFormatter.ts';
import {createLongText, getMaxTokenizableStringLength, linkifyStringAsFragment} from './linkifyText.ts';

const UIStrings = {
  thisValueWillNotBeCollectedUntil: 'This value will not be collected until console is cleared.',
  thisValueWasEvaluatedUponFirst: 'This value was evaluated upon first expanding. It may have changed since then.',
  functionWasResolvedFromBound: 'Function was resolved from bound function.',
  exception: '<exception>',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ParameterFormatter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Applies to the result of a clicked getter, but not to array entries, which keep their full
 * description.
 */
const MAX_GETTER_TEXT_LENGTH = 100;

const previewFormatter = new RemoteObjectPreviewFormatter();
/**
 * Builds previews from TextElement nodes for rows that are text only, so both forms go through the
 * same preview logic.
 */
const previewTextFormatter = new RemoteObjectPreviewFormatter(TextElement.create);

/**
 * Keyed by the event itself, so an entry can be collected together with its event and needs no
 * cleanup.
 */
const clickedTexts = new WeakMap<Event, RemoteObject>();

/** The text value for which a context menu was asked. Its items join those of the Console. */
export function clickedText(event: Event): RemoteObject | undefined {
  // Gives undefined unless the listener of a formatted string has already handled this same event.
  return clickedTexts.get(event);
}

/** Formats the values of a console call by their types. */
export class ParameterFormatter {
  readonly #row: RowContext;
  /**
   * Works on the same row as this formatter, so late content and text-only mode apply to errors as
   * well.
   */
  readonly errors: ErrorFormatter;

  constructor(row: RowContext) {
    this.#row = row;
    this.errors = new ErrorFormatter(row);
  }

  /** `forceObjectFormat` shows any value as an expandable object. */
  formatParameter(object: RemoteObject, forceObjectFormat = false, includePreview = false): HTMLElement {
    // A custom preview replaces the normal format and returns early, without the class for the
    // kind. Text-only rows can't hold the component, so they go on with the normal format.
    if (object.customPreview()) {
      if (!this.#row.isTextOnly) {
        return new CustomPreviewComponent(object, standardViews).element;
      }
      this.#row.markAsShownOtherwise();
    }
    // The subtype wins because it is narrower: an array has type "object" and subtype "array", so
    // its kind is "array". A plain number has no subtype and falls back to "number".
    const kind = forceObjectFormat ? 'object' : object.subtype || object.type;
    const element = this.#formatAs(kind, object, includePreview);
    element.classList.add(`object-value-${kind}`, 'source-code');
    return element;
  }

  #formatAs(kind: string, object: RemoteObject, includePreview: boolean): HTMLElement {
    // The preview flag reaches only functions and the object-like kinds. Trusted types, and nodes
    // shown as objects, pass false instead.
    switch (kind) {
      case 'error':
        return this.errors.formatParameterAsError(object);
      case 'function':
        return this.formatParameterAsFunction(object, includePreview);
      case 'array':
      case 'arraybuffer':
      case 'blob':
      case 'dataview':
      case 'generator':
      case 'iterator':
      case 'map':
      case 'object':
      case 'promise':
      case 'proxy':
      case 'set':
      case 'typedarray':
      case 'wasmvalue':
      case 'weakmap':
      case 'weakset':
      case 'webassemblymemory':
        return this.formatParameterAsObject(object, includePreview);
      case 'node':
        // The subtype alone is not enough here: a value that fails isNode() can't be resolved to a
        // DOM node and is shown as an object.
        return object.isNode() ? this.formatParameterAsNode(object) : this.formatParameterAsObject(object, false);
      case 'trustedtype':
        return this.formatParameterAsObject(object, false);
      case 'string':
        return this.formatParameterAsString(object);
      case 'boolean':
      case 'date':
      case 'null':
      case 'number':
      case 'regexp':
      case 'symbol':
      case 'undefined':
      case 'bigint':
        return this.formatParameterAsValue(object);
      default:
        // An unknown kind is reported but still shown by its description, so one odd value doesn't
        // break the whole message.
        console.error(`Tried to format remote object of unknown type ${kind}.`);
        return this.formatParameterAsValue(object);
    }
  }

  formatParameterAsValue(object: RemoteObject): HTMLElement {
    const element = this.#row.createSpan();
    const description = object.description ?? '';
    // The limit itself still counts as short: with the default of 10,000, a description of 10,000
    // characters is added whole and one of 10,001 is cut.
    const isLong = description.length > getMaxTokenizableStringLength();
    if (isLong && this.#row.isTextOnly) {
      this.#row.markAsShownOtherwise();
    }
    // The text-only form keeps the whole description, even where the element would show just its
    // beginning.
    element.append(isLong && !this.#row.isTextOnly ? createLongText(description) : description);
    element.addEventListener('contextmenu', event => this.contextMenuEventFired(object, event));
    return element;
  }

  formatParameterAsString(object: RemoteObject): HTMLElement {
    const element = this.#row.createSpan();
    // The value becomes a literal before links are sought, so the length limit counts the
    // literal's characters, not those of the raw value.
    element.append(linkifyStringAsFragment(formatAsJSLiteral(object.description ?? ''), this.#row));
    // Opens no menu of its own, unlike the other values; it just records the value for
    // clickedText.
    element.addEventListener('contextmenu', event => clickedTexts.set(event, object));
    return element;
  }

  formatParameterAsTrustedType(object: RemoteObject): HTMLElement {
    const element = this.#row.createSpan();
    const text = this.formatParameterAsString(object);
    // This text doesn't pass through formatParameter, so the classes which that method would add
    // are set here.
    text.classList.add('object-value-string', 'source-code');
    element.append(`${object.className} `, text);
    return element;
  }

  /** An expandable object, whose properties are fetched when it is opened. */
  formatParameterAsObject(object: RemoteObject, includePreview = false): HTMLElement {
    const title = this.#row.createSpan();
    title.className = 'console-object';
    if (includePreview && object.preview) {
      title.classList.add('console-object-preview');
      // Both formatters receive the same preview, which keeps the searchable text equal to the
      // visible one.
      const previews = this.#row.isTextOnly ? previewTextFormatter : previewFormatter;
      previews.appendObjectPreview(title, object.preview, false);
      if (!this.#row.isTextOnly) {
        appendMemoryIcon(title, object);
      }
    } else if (object.type === 'function') {
      // Reached when a function is formatted as an object. The description stands in until the
      // details arrive.
      const element = title.createChild('span');
      title.classList.add('object-value-function');
      element.append(valueElementForFunctionDescription(object.description));
      this.#row.fillLater(element, async () => {
        const named = document.createElement('span');
        await formatObjectAsFunction(object, named, false, false, this.#detailsOf(object));
        return [named];
      });
    } else if (object.subtype === 'trustedtype') {
      title.append(this.formatParameterAsTrustedType(object));
    } else {
      title.append(object.description ?? '');
    }
    // Without children there is nothing to expand, and text needs no tree. The plain title is
    // returned before the note and the tree part are added.
    if (!object.hasChildren || object.customPreview() || this.#row.isTextOnly) {
      return title;
    }

    // Objects found by a query get a note about how long they are kept; for others the note says
    // that the properties are read on first expanding, so they may differ from those at the time
    // of the call.
    this.#appendNote(
      title,
      this.#row.message.type === 'queryObjectResult'
        ? UIStrings.thisValueWillNotBeCollectedUntil
        : UIStrings.thisValueWasEvaluatedUponFirst,
    );
    const {parts} = this.#row;
    // The section is built in this callback, not up front, so a log with many objects doesn't pay
    // for trees that nobody opens. It takes over the title that is already shown.
    const closed = new ClosedObject(title, element => {
      const section = new ObjectPropertiesSection(object, title, this.#row.linkifier, false, element);
      section.enableContextMenu();
      section.setShowSelectionOnKeyboardFocus(true, true);
      parts.listenToTree(section);
      return section;
    });
    parts.addPart(closed);
    return closed.element;
  }

  /** A small DOM tree, or an expandable object on pages without a DOM tree view. */
  formatParameterAsNode(object: RemoteObject): HTMLElement {
    const element = this.#row.createSpan();
    element.className = 'console-node';
    element.append(object.description ?? '');
    this.#row.fillLater(element, async () => {
      // The optional call covers targets without a DOM model: the answer is then undefined and the
      // object fallback below is used.
      const node = await this.#row.ask('node', object, async () =>
        object.runtimeModel().target().model(DOMModel)?.pushObjectAsNodeToFrontend(object),
      );
      const rendered = node && (await Renderer.render(node));
      if (rendered?.tree) {
        // The row has to know the tree, as it does with the sections of expanded objects.
        this.#row.parts.addTree(rendered.tree);
      }
      // Falls back to an expandable object both when no node was found and when the renderer
      // returned nothing for it.
      return [rendered?.node ?? this.formatParameterAsObject(object, false)];
    });
    return element;
  }

  /** A click reveals the function, or the target of a bound function. */
  formatParameterAsFunction(object: RemoteObject, includePreview = false): HTMLElement {
    const element = this.#row.createSpan();
    element.append(valueElementForFunctionDescription(object.description, includePreview));
    element.addEventListener('contextmenu', event => this.contextMenuEventFired(object, event));
    this.#row.fillLater(element, async () => {
      // For a bound function this is the function it wraps, and the name and details below are
      // taken from that one.
      const target = await this.#row.ask('target', object, () =>
        RemoteFunction.objectAsFunction(object).targetFunction(),
      );
      const container = document.createElement('span');
      const name = container.createChild('span');
      await formatObjectAsFunction(target, name, true, includePreview, this.#detailsOf(target));
      // Equal ids mean that the function was its own target, so no note is needed.
      if (target.objectId !== object.objectId) {
        this.#appendNote(container, UIStrings.functionWasResolvedFromBound);
      }
      // Copied into an array because childNodes is a live list that would shrink while its nodes
      // are moved elsewhere.
      return [...container.childNodes];
    });
    return element;
  }

  /**
   * Callers pass the promise on without awaiting it, so formatObjectAsFunction decides when to
   * wait for the details.
   */
  #detailsOf(functionObject: RemoteObject): Promise<FunctionDetails | null> {
    return this.#row.ask('function', functionObject, () =>
      functionObject.debuggerModel().functionDetailsPromise(functionObject),
    );
  }

  /**
   * Expects one of the UIStrings in its source form, since the translation happens here.
   */
  #appendNote(element: HTMLElement, text: string): void {
    Tooltip.install(element.createChild('span', 'object-state-note info-note'), i18nString(text));
  }

  /** One cell of a table. The path leads from the object to the property. */
  renderPropertyPreviewOrAccessor(
    object: RemoteObject,
    property: Protocol.Runtime.PropertyPreview,
    propertyPath: readonly Protocol.Runtime.PropertyPreview[],
  ): HTMLElement {
    // Comes before the accessor case, so a getter in a text-only table is rendered as a preview
    // and not as something to click.
    if (this.#row.isTextOnly) {
      this.#row.markAsShownOtherwise();
      return previewTextFormatter.renderPropertyPreviewOrAccessor([property]);
    }
    if (property.type === 'accessor') {
      return this.formatAsAccessorProperty(
        object,
        propertyPath.map(({name}) => name),
        false,
      );
    }
    return previewFormatter.renderPropertyPreviewOrAccessor([property]);
  }

  /** Calls the getter when clicked. */
  formatAsAccessorProperty(object: RemoteObject, propertyPath: readonly string[], isArrayEntry: boolean): HTMLElement {
    // The callback uses the element that this call returns, so it must not run before the call is
    // done; it runs later, on a click.
    const element = ObjectPropertyTreeElement.createRemoteObjectAccessorPropertySpan(
      object,
      propertyPath,
      ({object: value, wasThrown}: CallFunctionResult) => {
        // Without a result the clickable element stays in place.
        if (!value) {
          return;
        }
        // Here the value is what the getter threw. Its description goes to the tooltip, and the
        // cell shows just a short marker.
        if (wasThrown) {
          const exception = document.createElement('span');
          exception.textContent = i18nString(UIStrings.exception);
          Tooltip.install(exception, value.description);
          element.replaceChildren(exception);
        } else {
          element.replaceChildren(isArrayEntry ? this.formatAsArrayEntry(value) : formatGetterValue(value));
        }
      },
    );
    return element;
  }

  /**
   * Needs just these four fields, so no request is made for the entry's properties.
   */
  formatAsArrayEntry({type, subtype, className, description}: RemoteObject): HTMLElement {
    return previewFormatter.renderPropertyPreview(type, subtype, className, description);
  }

  contextMenuEventFired(object: RemoteObject, event: Event): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(object);
    void contextMenu.show();
  }
}

function formatGetterValue({type, subtype, className, description}: RemoteObject): HTMLElement {
  let text = '';
  if (description && type !== 'function') {
    // For these kinds the end is worth seeing too, such as a closing quote or flags, so the middle
    // is dropped; other descriptions lose their end. A string of 150 characters is cut to the
    // limit of 100 either way.
    const isCutInTheMiddle = type === 'string' || subtype === 'regexp' || subtype === 'trustedtype';
    text = (isCutInTheMiddle ? trimMiddle : trimEndWithMaxLength)(description, MAX_GETTER_TEXT_LENGTH);
  }
  return previewFormatter.renderPropertyPreview(type, subtype, className, text);
}

/*
 * Presents a remote object as a title above a tree of its properties, or as the bare value when
 * there is nothing to open. The section configures its rows indirectly: they look up
 * `createValue`, `editable` and `skipsPrototype` on the tree they belong to. A weak map leads from
 * a DOM element back to its section, by way of a function, so that an entry can exist before the
 * section does. Values with a custom formatter go to `CustomPreviewComponent`, which receives
 * `standardViews` and through it gets back to the plain presentation and tree built here.
 */
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {LocalJSONObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {CustomPreviewComponent} from './CustomPreviewComponent.ts';
import type {StandardViews} from './CustomPreviewSection.ts';
import {createNameElement} from './createNameElement.ts';
import {formatObjectAsFunction, valueElementForFunctionDescription} from './functionValue.ts';
import {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';
import {ObjectPropertyValue} from './ObjectPropertyValue.ts';
import {appendExpansionItems} from './objectMenuItems.ts';
import objectPropertiesSectionStyles from './objectPropertiesSection.css?inline';
import objectValueStyles from './objectValue.css?inline';
import {compareProperties, isDisplayableProperty} from './propertyOrder.ts';
import {appendMemoryIcon, createPropertyValue} from './propertyValue.ts';
import {RootElement} from './RootElement.ts';

/**
 * The values are functions so that a lazy entry and a finished section look the same to the
 * lookup. The weak keys let an element and its section be collected together.
 */
const sections = new WeakMap<Element, () => ObjectPropertiesSection>();

/** @public */
export function getObjectPropertiesSectionFrom(element: Element): ObjectPropertiesSection | undefined {
  // Calling a lazy entry builds the section. If the section is built into the same element, its
  // constructor replaces the entry, and later lookups return that section instead of building
  // another.
  return sections.get(element)?.();
}

/** Lets `getObjectPropertiesSectionFrom` find a section that is only built when it is needed. */
export function registerLazySection(element: Element, build: () => ObjectPropertiesSection): void {
  sections.set(element, build);
}

/** An object with a title that opens to the tree of its properties, which are fetched then. */
export class ObjectPropertiesSection extends TreeOutlineInShadow {
  static readonly createPropertyValue = createPropertyValue;
  static readonly createPropertyValueWithCustomSupport = createPropertyValueWithCustomSupport;
  static readonly valueElementForFunctionDescription = valueElementForFunctionDescription;
  static readonly formatObjectAsFunction = formatObjectAsFunction;
  static readonly createNameElement = createNameElement;
  static readonly appendMemoryIcon = appendMemoryIcon;
  static readonly compareProperties = compareProperties;
  static readonly isDisplayableProperty = isDisplayableProperty;

  /**
   * Rows find this through their tree. Without it they would fall back to `createPropertyValue`,
   * which ignores custom formatters.
   */
  readonly createValue = createPropertyValueWithCustomSupport;
  readonly object: RemoteObject;
  /** Whether values may be edited in place, where the app allows it. */
  editable = true;
  /**
   * Property rows read this when they fetch their children, so set it before expanding; rows that
   * are already filled keep their prototype.
   */
  skipsPrototype = false;
  readonly titleElement: Element;
  readonly #root: RootElement;

  /** `showOverflow`: wide rows scroll instead of being cut. `element` holds the section, and may hold the title already. */
  constructor(
    object: RemoteObject,
    title?: string | Element | null,
    linkifier?: Linkifier,
    showOverflow?: boolean,
    element?: HTMLElement,
  ) {
    super('Other', element);
    this.object = object;
    if (!showOverflow) {
      this.hideOverflow();
    }
    this.setFocusable(true);
    this.setShowSelectionOnKeyboardFocus(true);
    this.#root = new RootElement(object, linkifier);
    this.appendChild(this.#root);

    // An element is used as it is, a string becomes the text of a new span, and null or undefined
    // gives an empty span.
    if (title instanceof Element) {
      this.titleElement = title;
    } else {
      this.titleElement = document.createElement('span');
      this.titleElement.textContent = title ?? '';
    }
    // A tabindex of -1 lets scripts focus the title without making it a tab stop. A tabindex set
    // by the caller is kept.
    if (this.titleElement instanceof HTMLElement && !this.titleElement.hasAttribute('tabindex')) {
      this.titleElement.tabIndex = -1;
    }
    // A title that is already a direct child stays where it is, since appending it again would
    // move it to the end.
    if (this.titleElement.parentElement !== this.element) {
      this.element.append(this.titleElement);
    }

    // This also replaces an entry that `registerLazySection` made for the element.
    sections.set(this.element, () => this);
    this.registerRequiredCSS(objectValueStyles, objectPropertiesSectionStyles);
    this.rootElement().childrenListElement.classList.add('source-code', 'object-properties-section');
  }

  /** A section whose title is the value itself. */
  static defaultObjectPropertiesSection(
    object: RemoteObject,
    linkifier?: Linkifier,
    skipProto?: boolean,
    readOnly?: boolean,
  ): ObjectPropertiesSection {
    const section = new ObjectPropertiesSection(object, createDefaultTitle(object, linkifier), linkifier);
    section.editable = false;
    if (skipProto) {
      section.skipProto();
    }
    if (readOnly) {
      section.setEditable(false);
    }
    return section;
  }

  /** The value alone when there is nothing in it to open. */
  static defaultObjectPresentation(
    object: RemoteObject,
    linkifier?: Linkifier,
    skipProto?: boolean,
    readOnly?: boolean,
  ): HTMLElement {
    // Callers get only an element in both cases. When it belongs to a section,
    // `getObjectPropertiesSectionFrom` leads back to that section.
    return object.hasChildren
      ? ObjectPropertiesSection.defaultObjectPropertiesSection(object, linkifier, skipProto, readOnly).element
      : createDefaultTitle(object, linkifier);
  }

  skipProto(): void {
    this.skipsPrototype = true;
  }

  expand(): void {
    this.#root.expand();
  }

  setEditable(editable: boolean): void {
    this.editable = editable;
  }

  objectTreeElement(): RootElement {
    return this.#root;
  }

  /**
   * Each call adds another listener, so call it once per section.
   */
  enableContextMenu(): void {
    this.element.addEventListener('contextmenu', event => this.contextMenuEventFired(event));
  }

  contextMenuEventFired(event: Event): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(this.object);
    if (this.object instanceof LocalJSONObject) {
      appendExpansionItems(contextMenu, this.#root);
    }
    void contextMenu.show();
  }

  /** Shows the properties alone, at once. */
  titleLessMode(): void {
    // Only the root's own row is hidden; its list of children stays. The root has to be expanded
    // here, because no row is left for the user to open.
    this.#root.listItemElement.classList.add('hidden');
    this.#root.childrenListElement.classList.add('title-less-mode');
    this.#root.expand();
  }
}

/**
 * Draws with `createPropertyValue` directly, bypassing custom formatters. `standardViews` ends up
 * here when a custom preview needs the ordinary look, so honouring the formatter would lead back
 * to the custom preview.
 */
function createDefaultTitle(object: RemoteObject, linkifier?: Linkifier): HTMLElement {
  const title = document.createElement('span');
  title.className = 'source-code';
  const shadowRoot = createShadowRootWithCoreStyles(title, {cssFile: objectValueStyles});
  shadowRoot.append(createPropertyValue(object, false, true, title, linkifier).element);
  return title;
}

/** A tree for several objects side by side. */
export class ObjectPropertiesSectionsTreeOutline extends TreeOutlineInShadow {
  readonly createValue = createPropertyValueWithCustomSupport;
  /**
   * Rows below read this before they start an edit. The class declares no `skipsPrototype`, so
   * prototypes are listed.
   */
  readonly editable: boolean;

  constructor({readOnly}: {readOnly?: boolean} = {}) {
    super();
    this.registerRequiredCSS(objectValueStyles, objectPropertiesSectionStyles);
    this.editable = !readOnly;
    this.contentElement.classList.add('source-code', 'object-properties-section');
    this.hideOverflow();
  }
}

export const standardViews: StandardViews = {
  presentation: object => ObjectPropertiesSection.defaultObjectPresentation(object),
  properties: object => {
    const tree = new ObjectPropertiesSectionsTreeOutline({readOnly: true});
    tree.setShowSelectionOnKeyboardFocus(true, false);
    tree.element.classList.add('custom-expandable-section-default-body');
    // Not awaited: the element is returned while still empty, and the rows appear once the
    // properties have arrived.
    void ObjectPropertyTreeElement.populate(tree.rootElement(), object, false, false);
    return tree.element;
  },
};

/** Like `createPropertyValue`, but uses the object's custom formatter if it has one. */
export function createPropertyValueWithCustomSupport(
  ...options: Parameters<typeof createPropertyValue>
): ObjectPropertyValue {
  const [value] = options;
  if (!value.customPreview()) {
    return createPropertyValue(...options);
  }
  // Only the value itself matters here; the other options, such as the linkifier and the path,
  // apply to the default drawing alone.
  const {element} = new CustomPreviewComponent(value, standardViews);
  element.classList.add('object-properties-section-custom-section');
  // The wrapper gives callers the same type as `createPropertyValue` does, so they needn't know
  // which way the value was drawn.
  return new ObjectPropertyValue(element);
}

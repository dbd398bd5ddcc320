/*
 * Turns the nested arrays that an app's formatter returns into DOM nodes. The constructor parses
 * and renders the header; if there is a body, the first click fetches it from the app and later
 * clicks only open and close it. Objects inside the markup become sections of their own or
 * standard views. Markup that can't be used is reported on the console and doesn't throw.
 */
import {Console} from '#core/common/events/Console.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';

/** How objects are shown without their custom formatters. `ObjectPropertiesSection.ts` has these views. */
export interface StandardViews {
  presentation(object: RemoteObject): HTMLElement;
  properties(object: RemoteObject): HTMLElement;
}

/**
 * Any other tag name, also one in capitals, is replaced with an empty span.
 */
const allowedTags = ['span', 'div', 'ol', 'li', 'table', 'tr', 'td'];

/** What an app's own formatter makes of an object: a header, and a body that comes when the header is clicked. */
export class CustomPreviewSection {
  readonly object: RemoteObject;
  readonly sectionElement = document.createElement('span');
  expanded = false;
  /** The body, once it was loaded. */
  cachedContent: Node | null = null;
  header?: Node;
  expandIcon?: Icon;
  readonly #standardViews: StandardViews;

  constructor(object: RemoteObject, standardViews: StandardViews) {
    this.object = object;
    this.#standardViews = standardViews;
    this.sectionElement.className = 'custom-expandable-section';
    const preview = object.customPreview();
    // Without a preview the section stays an empty element.
    if (!preview) {
      return;
    }
    let header: unknown;
    try {
      // The header is text from the app, and a syntax error here must not escape from the
      // constructor.
      header = JSON.parse(preview.header);
    } catch (error) {
      Console.instance().error(`Broken formatter: header is invalid json ${error}`);
      return;
    }
    this.header = this.renderJSONMLTag(header);
    // A plain string would have become a text node, which can take neither classes nor the icon.
    // It isn't added to the section.
    if (!(this.header instanceof HTMLElement)) {
      Console.instance().error('Broken formatter: header should be an element node.');
      return;
    }
    // Without a body there is nothing to open, so the header gets no icon and no listener.
    if (preview.bodyGetterId) {
      this.header.classList.add('custom-expandable-section-header');
      this.header.addEventListener('click', event => this.onClick(event));
      this.expandIcon = Icon.create('triangle-right', 'custom-expand-icon');
      this.header.prepend(this.expandIcon);
    }
    this.sectionElement.append(this.header);
  }

  element(): HTMLElement {
    return this.sectionElement;
  }

  /** Renders markup that is given as nested arrays. Only harmless elements are allowed. */
  renderJSONMLTag(node: unknown): Node {
    if (!Array.isArray(node)) {
      // Strings, numbers and null end up here. As a text node, "<b>" is shown literally and not
      // parsed.
      return document.createTextNode(String(node));
    }
    return node[0] === 'object' ? this.layoutObjectTag(node) : this.renderElement(node);
  }

  renderElement([tagName, ...rest]: unknown[]): Node {
    if (!allowedTags.includes(tagName as string)) {
      Console.instance().error(`Broken formatter: element ${tagName} is not allowed!`);
      return document.createElement('span');
    }
    const element = document.createElement(tagName as string);
    const [attributes] = rest;
    // The second item holds attributes only if it is a plain object. An array there is already the
    // first child, and null is rendered as text.
    if (typeof attributes === 'object' && attributes && !Array.isArray(attributes)) {
      const {style} = attributes as {style?: unknown};
      // Just the style is copied. Other attributes, such as "onclick", never reach the element.
      if (typeof style === 'string') {
        element.setAttribute('style', style);
      }
      // Otherwise the attributes would be rendered as a child, "[object Object]".
      rest.shift();
    }
    this.appendJsonMLTags(element, rest);
    return element;
  }

  layoutObjectTag([, payload]: unknown[]): Node {
    const object = this.object.runtimeModel().createRemoteObject(payload as Protocol.Runtime.RemoteObject);
    // A nested object with a formatter gets a section with its own header, body and state.
    if (object.customPreview()) {
      return new CustomPreviewSection(object, this.#standardViews).element();
    }
    const element = this.#standardViews.presentation(object);
    element.classList.toggle('custom-expandable-section-standard-section', object.hasChildren);
    return element;
  }

  appendJsonMLTags(parent: Node, nodes: readonly unknown[]): void {
    for (const node of nodes) {
      parent.appendChild(this.renderJSONMLTag(node));
    }
  }

  onClick(event: Event): void {
    event.consume(true);
    if (this.cachedContent) {
      this.toggleExpand();
    } else {
      void this.loadBody();
    }
  }

  toggleExpand(): void {
    // The state starts as false, so the call at the end of loadBody() opens the section.
    this.expanded = !this.expanded;
    if (this.header instanceof HTMLElement) {
      this.header.classList.toggle('expanded', this.expanded);
    }
    if (this.cachedContent instanceof HTMLElement) {
      this.cachedContent.classList.toggle('hidden', !this.expanded);
    }
    if (this.expandIcon) {
      this.expandIcon.name = this.expanded ? 'triangle-down' : 'triangle-right';
    }
  }

  /** Shows the body. An object whose formatter gives none has its properties there. */
  async loadBody(): Promise<void> {
    const bodyGetterId = this.object.customPreview()?.bodyGetterId;
    if (!bodyGetterId) {
      return;
    }
    // This function runs in the app, where nothing of this module exists. It gets the body getter
    // as an argument, by its object ID.
    function load(bodyGetter: () => unknown): unknown {
      return bodyGetter();
    }
    const body = await this.object.callFunctionJSON(load, [{objectId: bodyGetterId}]);
    if (this.cachedContent) {
      // A second click came while the first was still waiting.
      return;
    }
    // The comparison is strict: null asks for the properties, but undefined is rendered as the
    // text "undefined".
    this.cachedContent = body === null ? this.#standardViews.properties(this.object) : this.renderJSONMLTag(body);
    this.sectionElement.append(this.cachedContent);
    // This comes last, because toggling also sets the visibility of the body, which has to be
    // stored by then.
    this.toggleExpand();
  }
}

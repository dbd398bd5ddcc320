import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';
import {legacyWrapper, WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {nothing, render} from '#ui/lit/lit.ts';
import sharedStyles from './application.css?inline';

let lastId = 0;

/** The base of the panel's custom elements: a template in a shadow root that has the panel's styles. */
export abstract class TemplateElement extends WrappableComponent {
  readonly #shadow: ShadowRoot;
  /** Unique for each element, because scheduled writes with the same label replace each other. */
  readonly #label = `${this.localName} ${++lastId} render`;

  constructor(...styles: StyleText[]) {
    super();
    this.#shadow = createShadowRootWithCoreStyles(this, {cssFile: [sharedStyles, ...styles]});
  }

  protected abstract template(): unknown;

  connectedCallback(): void {
    this.draw();
  }

  /** Renders at once. */
  protected draw(): void {
    render(this.template(), this.#shadow, {host: this});
  }

  /** Renders in the next frame. Several calls before it cause one rendering. */
  override async render(): Promise<void> {
    await RenderCoordinator.write(this.#label, () => this.draw());
  }

  protected emitSelect(detail: unknown): void {
    this.dispatchEvent(new CustomEvent('select', {detail}));
  }
}

/** An element that shows the data it was last given. */
export abstract class DataElement<Data> extends TemplateElement {
  #data: Data | undefined;

  protected abstract templateFor(data: Data): unknown;

  set data(data: Data) {
    this.#data = data;
    this.draw();
  }

  protected override template(): unknown {
    return this.#data === undefined ? nothing : this.templateFor(this.#data);
  }
}

/** A widget that an element fills, and that scrolls when the element needs more room. */
export function asWidget(element: WrappableComponent, jslogContext?: string): VBox {
  const widget = legacyWrapper(VBox, element, jslogContext);
  widget.contentElement.classList.add('overflow-auto');
  element.style.flex = '1 1 0';
  element.style.minHeight = '0';
  return widget;
}

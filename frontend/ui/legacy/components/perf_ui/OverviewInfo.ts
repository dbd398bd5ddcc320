import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import styles from './overviewInfo.css?inline';

/** A box beside an element with information about what is under the pointer. */
export class OverviewInfo {
  readonly element: HTMLElement;
  readonly #anchor: Element;
  readonly #glassPane = new GlassPane();
  /** What was asked for last; null while hidden. */
  #awaited: Promise<DocumentFragment> | null = null;

  constructor(anchor: Element) {
    this.#anchor = anchor;
    this.#glassPane.setPointerEventsBehavior('PierceContents');
    this.#glassPane.setMarginBehavior('DefaultMargin');
    this.#glassPane.setSizeBehavior('MeasureContent');
    const root = createShadowRootWithCoreStyles(this.#glassPane.contentElement, {cssFile: styles});
    this.element = document.createElement('div');
    this.element.className = 'overview-info';
    root.append(this.element);
  }

  /** Shows the content once it is there, unless it was hidden or got other content meanwhile. */
  async setContent(promise: Promise<DocumentFragment>): Promise<void> {
    this.#awaited = promise;
    const content = await promise;
    if (this.#awaited !== promise) {
      return;
    }
    this.element.replaceChildren(content);
    this.#glassPane.setContentAnchorBox(this.#anchor.boxInWindow());
    this.#glassPane.show(this.#anchor.ownerDocument);
  }

  hide(): void {
    this.#awaited = null;
    this.#glassPane.hide();
  }
}

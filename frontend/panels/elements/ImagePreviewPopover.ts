/*
 * Keeps image URLs for elements in a module-wide weak map and shows a preview for the element
 * under the pointer. Code that builds a link registers its URL with `setImageUrl`. On a pointer
 * event the request callback looks the link up in that map, and only when the popover is about to
 * be shown does it resolve the DOM node and load the image.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ImagePreview} from '#ui/legacy/components/utils/ImagePreview.ts';
import type {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';

/**
 * Weak keys, so an entry does not keep a discarded element alive. Every popover instance reads the
 * same map.
 */
const imageUrls = new WeakMap<Element, string>();

/** Shows a preview while the pointer rests on an element that has an image URL (`setImageUrl`). */
export class ImagePreviewPopover {
  readonly #helper: PopoverHelper;

  constructor(
    container: HTMLElement,
    getLinkElement: (event: Event) => Element | null,
    getDOMNode: (link: Element) => DOMNode | null,
  ) {
    const getRequest = (event: Event): PopoverRequest | null => {
      const link = getLinkElement(event);
      const url = link && imageUrls.get(link);
      if (!url) {
        return null;
      }
      const show = async (popover: GlassPane): Promise<boolean> => {
        // Looked up at show time, not when the request is made, because the node may have gone
        // meanwhile.
        const node = getDOMNode(link);
        if (!node) {
          return false;
        }
        const precomputedFeatures = await ImagePreview.loadDimensionsForNode(node);
        const preview = await ImagePreview.build(node.domModel().target(), url, true, {
          precomputedFeatures,
          align: 'center',
        });
        if (preview) {
          popover.contentElement.append(preview);
        }
        return Boolean(preview);
      };
      return {box: link.boxInWindow(), show};
    };
    this.#helper = new PopoverHelper(container, getRequest, 'elements.image-preview');
    this.#helper.setTimeout(0, 100);
  }

  static setImageUrl<T extends Element>(element: T, url: string): T {
    imageUrls.set(element, url);
    return element;
  }

  static getImageURL(element: Element): string | undefined {
    return imageUrls.get(element);
  }

  /** The innermost element under the pointer that has an image URL. */
  static linkOfEvent(event: Event): Element | null {
    // The composed path runs from the innermost target outwards, so the first hit is the closest
    // one. Entries without a URL, such as the document, are just passed over.
    return (event.composedPath() as Element[]).find(element => imageUrls.has(element)) ?? null;
  }

  hide(): void {
    this.#helper.hidePopover();
  }
}

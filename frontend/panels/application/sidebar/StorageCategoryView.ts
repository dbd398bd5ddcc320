/*
 * Wraps a single empty-state widget whose headline, text and link are replaced through setters, so
 * one instance can serve different categories.
 */
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

/** What the panel shows for a selected category. */
export class StorageCategoryView extends VBox {
  readonly #emptyWidget = new EmptyWidget('', '');
  #link?: HTMLElement;

  constructor() {
    super();
    this.#emptyWidget.show(this.element);
  }

  setHeadline(headline: string): void {
    this.#emptyWidget.header = headline;
  }

  setText(text: string): void {
    this.#emptyWidget.text = text;
  }

  setLink(url: string | null): void {
    if (url) {
      // Created with the first URL and reused after that; null only hides it.
      this.#link ??= this.#emptyWidget.appendLink(url);
      this.#link.setAttribute('href', url);
      this.#link.title = url;
    }
    this.#link?.classList.toggle('hidden', !url);
  }
}

import {VBox, Widget} from '#ui/legacy/widget/Widget.ts';
import styles from './extensionView.css?inline';

/** Notifies an extension about its views and buttons, by the ids that it has chosen. */
export interface ViewSignals {
  /** The index is that of the view's window among the frames of the inspector's window. */
  notifyViewShown(id: string, frameIndex?: number): void;
  notifyViewHidden(id: string): void;
  notifyButtonClicked(id: string): void;
  notifySearchAction(id: string, action: string, query?: string): void;
}

/** A page of an extension. It always stays in the document, because a removed frame would reload. */
export class ExtensionView extends Widget {
  readonly #signals: ViewSignals;
  readonly #id: string;
  readonly #iframe = document.createElement('iframe');
  #frameIndex?: number;

  constructor(signals: ViewSignals, id: string, url: string, classNames: string) {
    super();
    this.registerRequiredCSS(styles);
    this.#signals = signals;
    this.#id = id;
    this.setHideOnDetach();
    this.element.className = 'vbox flex-auto';
    this.element.tabIndex = -1;
    this.#iframe.addEventListener('load', () => this.onLoad());
    this.#iframe.src = url;
    this.#iframe.className = classNames;
    this.element.append(this.#iframe);
    this.setDefaultFocusedElement(this.element);
  }

  override wasShown(): void {
    super.wasShown();
    if (this.#frameIndex !== undefined) {
      this.#signals.notifyViewShown(this.#id, this.#frameIndex);
    }
  }

  override willHide(): void {
    if (this.#frameIndex !== undefined) {
      this.#signals.notifyViewHidden(this.#id);
    }
    super.willHide();
  }

  onLoad(): void {
    this.#frameIndex = Array.prototype.indexOf.call(window.frames, this.#iframe.contentWindow);
    if (this.isShowing()) {
      this.#signals.notifyViewShown(this.#id, this.#frameIndex);
    }
  }
}

/** Notifies an extension when a view without its own page is shown or hidden. */
export class ExtensionNotifierView extends VBox {
  readonly #signals: ViewSignals;
  readonly #id: string;

  constructor(signals: ViewSignals, id: string) {
    super();
    this.#signals = signals;
    this.#id = id;
  }

  override wasShown(): void {
    super.wasShown();
    this.#signals.notifyViewShown(this.#id);
  }

  override willHide(): void {
    this.#signals.notifyViewHidden(this.#id);
    super.willHide();
  }
}

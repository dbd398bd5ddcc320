import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import styles from './rootView.css?inline';
import {VBox} from './Widget.ts';

/** The top of a document's widget tree. It fills the window, and keeps the tree's minimum size in a smaller one. */
export class RootView extends VBox {
  #window: Window | null = null;

  constructor() {
    super();
    this.markAsRoot();
    this.element.classList.add('root-view');
    this.registerRequiredCSS(styles);
    this.element.setAttribute('spellcheck', 'false');
  }

  attachToDocument(document: Document): void {
    document.defaultView?.addEventListener('resize', () => this.doResize());
    this.#window = document.defaultView;
    this.#followScreenDensity();
    this.doResize();
    this.show(document.body);
  }

  /** Moving to another screen may keep the size but change the pixel density, so canvases must be redrawn. */
  #followScreenDensity(): void {
    const onChange = (): void => {
      this.#followScreenDensity();
      this.doResize();
    };
    const density = this.#window?.matchMedia(`(resolution: ${this.#window.devicePixelRatio}dppx)`);
    density?.addEventListener('change', onChange, {once: true});
  }

  override doResize(): void {
    if (this.#window) {
      const {width, height} = this.constraints().minimum;
      const zoomFactor = ZoomManager.instance().zoomFactor();
      this.element.style.marginRight = `${Math.min(0, this.#window.innerWidth - width / zoomFactor)}px`;
      this.element.style.marginBottom = `${Math.min(0, this.#window.innerHeight - height / zoomFactor)}px`;
    }
    super.doResize();
  }
}

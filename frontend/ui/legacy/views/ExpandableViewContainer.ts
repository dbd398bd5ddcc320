/*
 * Shows a view below a title that opens and closes it by mouse or keyboard. The 'expanded' class
 * on the title holds the state. Expanding and collapsing switch it at once, then wait for the
 * materializer and look at it again, as it may have been toggled meanwhile. The loaded widget is
 * kept when the section closes, so opening it again just attaches it.
 */
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {View} from './View.ts';
import {reportFailedView, ViewMaterializer} from './ViewMaterializer.ts';
import styles from './viewContainers.css?inline';

/** A section with a title bar. It loads its view when it is first expanded. */
export class ExpandableViewContainer extends VBox {
  readonly #view: View;
  readonly #materializer: ViewMaterializer;
  readonly #titleElement: HTMLElement;
  readonly #titleExpandIcon = Icon.create('triangle-right', 'title-expand-icon');
  #widget: Widget | null = null;

  constructor(view: View) {
    super(true);
    this.element.classList.add('flex-none');
    this.registerRequiredCSS(styles);
    this.#view = view;

    const title = view.title();
    this.#titleElement = this.contentElement.createChild('div', 'expandable-view-title');
    this.#titleElement.append(this.#titleExpandIcon, title);
    this.#titleElement.tabIndex = 0;
    ARIAUtils.markAsTreeitem(this.#titleElement);
    ARIAUtils.setExpanded(this.#titleElement, false);
    ARIAUtils.setLabel(this.#titleElement, title);
    // Widgets shown in this.element are projected into this slot, so it is the part that the title
    // opens and closes.
    ARIAUtils.setControls(this.#titleElement, this.contentElement.createChild('slot'));
    this.#titleElement.setAttribute(
      'jslog',
      `${VisualLogging.sectionHeader()
        .context(view.viewId())
        .track({click: true, keydown: 'Enter|Space|ArrowLeft|ArrowRight'})}`,
    );
    onInvokeElement(this.#titleElement, event => {
      // Keys on the toolbar in the title belong to its buttons.
      if (!(event instanceof KeyboardEvent) || event.target === this.#titleElement) {
        this.#toggle();
        event.consume(true);
      }
    });
    this.#titleElement.addEventListener('keydown', event => this.#onTitleKeyDown(event));

    this.#materializer = new ViewMaterializer(
      view,
      this,
      toolbar => this.#titleElement.append(toolbar),
      widget => {
        // The widget is shown even if the section was closed while loading. In that case collapse
        // is still waiting for the promise and detaches the widget afterwards.
        this.#widget = widget;
        widget.show(this.element);
      },
    );
  }

  materialize(): Promise<void> {
    return this.#materializer.materialize();
  }

  override wasShown(): void {
    // Reads the promise instead of calling materialize, so that showing the container does not
    // start loading a section that was never opened.
    void this.#materializer.promise?.then(() => {
      if (this.#isExpanded()) {
        this.#widget?.show(this.element);
      }
    });
  }

  #isExpanded(): boolean {
    return this.#titleElement.classList.contains('expanded');
  }

  #setExpanded(expanded: boolean): void {
    this.#titleElement.classList.toggle('expanded', expanded);
    ARIAUtils.setExpanded(this.#titleElement, expanded);
    this.#titleExpandIcon.name = expanded ? 'triangle-down' : 'triangle-right';
  }

  async expand(): Promise<void> {
    // The section may be open while its view is still loading, so a second caller waits for it
    // too.
    if (this.#isExpanded()) {
      await this.materialize();
      return;
    }
    this.#setExpanded(true);
    await this.materialize();
    if (this.#isExpanded()) {
      this.#widget?.show(this.element);
    }
  }

  async collapse(): Promise<void> {
    if (!this.#isExpanded()) {
      return;
    }
    this.#setExpanded(false);
    this.#materializer.hideFailure();
    await this.#materializer.promise;
    if (!this.#isExpanded()) {
      this.#widget?.detach();
    }
  }

  #toggle(): void {
    const done = this.#isExpanded() ? this.collapse() : this.expand();
    // An event handler has nobody to pass a rejection on to, so a failed load is reported here.
    // Those who call expand or collapse themselves get the rejection.
    done.catch(error => reportFailedView(this.#view, error));
  }

  #onTitleKeyDown(event: KeyboardEvent): void {
    // Key events of the toolbar buttons bubble up to the title and must not move the section.
    if (event.target !== this.#titleElement) {
      return;
    }
    if (event.key === 'ArrowLeft') {
      if (this.#isExpanded()) {
        this.#toggle();
      }
    } else if (event.key === 'ArrowRight') {
      // The first press opens the section, and the next one moves the focus into its widget. While
      // the widget is still loading, that press does nothing.
      if (this.#isExpanded()) {
        this.#widget?.focus();
      } else {
        this.#toggle();
      }
    }
  }
}

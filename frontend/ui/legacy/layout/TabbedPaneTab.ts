/*
 * Builds and drives the header of one tab in a tabbed pane. The header element is made when
 * `tabElement` is first read; until then title, tooltip, icon and suffix are only stored, and
 * afterwards their setters change the element as well. Changes of title, classes, icon or suffix
 * reset `measuredWidth`, since they can alter the room that the header needs. Selecting, moving
 * and, without a delegate, closing are requests to the pane. A drag keeps its state here and asks
 * the pane to reorder while the pointer is still down.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {installDragHandle} from './Dragging.ts';
import type {TabbedPane} from './TabbedPane.ts';

const UIStrings = {
  closeS: 'Close {PH1}',
  close: 'Close',
  closeOthers: 'Close others',
  closeTabsToTheRight: 'Close tabs to the right',
  closeAll: 'Close all',
  previewFeature: 'Preview feature',
  moveTabRight: 'Move right',
  moveTabLeft: 'Move left',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/TabbedPaneTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const DRAG_DELAY_MS = 200;

/** What the owner of a pane does about closing tabs by hand, and what it adds to their menus. */
export interface TabbedPaneTabDelegate {
  /**
   * With a delegate set, the tab itself closes nothing: an implementation that wants the tabs gone
   * has to close them on the pane.
   */
  closeTabs(tabbedPane: TabbedPane, ids: string[]): void;
  /**
   * Runs for tabs that can't be closed too, after the close items have been added and before the
   * move items.
   */
  onContextMenu(tabId: string, contextMenu: ContextMenu): void;
}

/** One tab: its header, and the view that the pane shows while it is selected. */
export class TabbedPaneTab {
  readonly closeable: boolean;
  readonly previewFeature: boolean;
  readonly id: string;
  readonly jslogContext: string;
  view: Widget;
  /** Its header is in the strip now. */
  shown = false;
  /** Natural width in whole pixels; forgotten whenever the header changes. */
  measuredWidth: number | null = null;

  readonly #tabbedPane: TabbedPane;
  #title: string;
  #tooltip?: string;
  #width = 0;
  #tabElement: HTMLElement | null = null;
  #titleElement: HTMLElement | null = null;
  #closeButton: Button | null = null;
  #icon: HTMLElement | null = null;
  #suffixElement: HTMLElement | null = null;
  #delegate: TabbedPaneTabDelegate | null = null;
  /**
   * The page position from which the drag offset is counted. It moves along when the header
   * changes its place, and is null between drags.
   */
  #dragStartX: number | null = null;
  #wasPressedOnCloseButton = false;

  constructor(
    tabbedPane: TabbedPane,
    id: string,
    title: string,
    closeable: boolean,
    previewFeature: boolean,
    view: Widget,
    tooltip?: string,
    jslogContext?: string,
  ) {
    this.#tabbedPane = tabbedPane;
    this.id = id;
    this.#title = title;
    this.closeable = closeable;
    this.previewFeature = previewFeature;
    this.view = view;
    this.#tooltip = tooltip;
    // An explicit context wins. Otherwise the id serves, except that 'console-view' becomes
    // 'console'.
    this.jslogContext = jslogContext ?? (id === 'console-view' ? 'console' : id);
  }

  get title(): string {
    return this.#title;
  }

  set title(title: string) {
    // An equal title must not reach the reset below, or a width that is still right would be
    // forgotten.
    if (title === this.#title) {
      return;
    }
    this.#title = title;
    if (this.#tabElement) {
      this.#titleElement!.textContent = title;
      this.#labelElements();
    }
    this.measuredWidth = null;
  }

  get tooltip(): string | undefined {
    return this.#tooltip;
  }

  set tooltip(tooltip: string | undefined) {
    this.#tooltip = tooltip;
    if (this.#titleElement) {
      Tooltip.install(this.#titleElement, tooltip);
    }
  }

  isCloseable(): boolean {
    return this.closeable;
  }

  setDelegate(delegate: TabbedPaneTabDelegate): void {
    this.#delegate = delegate;
  }

  setIcon(icon: HTMLElement | null): void {
    this.#icon = icon;
    this.#decorate('icon', icon);
  }

  setSuffixElement(suffixElement: HTMLElement | null): void {
    this.#suffixElement = suffixElement;
    this.#decorate('suffix-element', suffixElement);
  }

  /** Tells whether the class list changed. */
  toggleClass(name: string, force: boolean): boolean {
    const {classList} = this.tabElement;
    if (classList.contains(name) === force) {
      return false;
    }
    classList.toggle(name, force);
    this.measuredWidth = null;
    return true;
  }

  width(): number {
    return this.#width;
  }

  /** -1 leaves the header its natural width. */
  setWidth(width: number): void {
    this.tabElement.style.width = width === -1 ? '' : `${width}px`;
    this.#width = width;
  }

  // The header

  get tabElement(): HTMLElement {
    this.#tabElement ??= this.#createTabElement();
    return this.#tabElement;
  }

  #createTabElement(): HTMLElement {
    const element = document.createElement('div');
    element.classList.add('tabbed-pane-header-tab');
    element.id = `tab-${this.id}`;
    ARIAUtils.markAsTab(element);
    ARIAUtils.setSelected(element, false);
    // Set before the method returns, because `#decorate` and `#labelElements` below work on the
    // field. With it still null the icon and the suffix would be skipped.
    this.#tabElement = element;
    this.#titleElement = element.createChild('span', 'tabbed-pane-header-tab-title');
    this.#titleElement.textContent = this.#title;
    Tooltip.install(this.#titleElement, this.#tooltip);
    this.#decorate('icon', this.#icon);
    this.#decorate('suffix-element', this.#suffixElement);

    if (this.previewFeature) {
      element.classList.add('preview');
      const preview = element.createChild('div', 'preview-icon');
      preview.append(Icon.create('experiment'));
      preview.title = i18nString(UIStrings.previewFeature);
      ARIAUtils.setLabel(preview, preview.title);
    }
    if (this.closeable) {
      element.classList.add('closeable');
      this.#closeButton = new Button();
      this.#closeButton.data = {variant: 'icon', size: 'MICRO', iconName: 'cross'};
      this.#closeButton.classList.add('close-button', 'tabbed-pane-close-button');
      this.#closeButton.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
      element.append(this.#closeButton);
    }
    this.#labelElements();

    element.addEventListener('click', event => this.#onClick(event));
    element.addEventListener('auxclick', event => this.#onClick(event));
    element.addEventListener('mousedown', event => this.#onMouseDown(event));
    element.addEventListener('mouseup', event => {
      if (event.button === 1) {
        event.consume(true);
      }
    });
    element.addEventListener('contextmenu', event => this.#onContextMenu(event));
    // Read once, when the header is made; a later change of the setting does not reach an existing
    // header.
    if (this.#tabbedPane.allowTabReorder) {
      // Computed now, because the event's position inside the pane is no longer known when the drag starts.
      element.addEventListener('pointerdown', event => {
        this.#wasPressedOnCloseButton = this.#isOnCloseButton(event);
      });
      installDragHandle(
        element,
        event => this.#startDragging(event),
        event => this.#drag(event),
        () => this.#endDragging(),
        'grabbing',
        'pointer',
        DRAG_DELAY_MS,
      );
    }
    return element;
  }

  /**
   * Gives the header and its close button their accessible names: a tab titled 'Network' gets a
   * button labelled 'Close Network' in English. Needs `#tabElement` to be set.
   */
  #labelElements(): void {
    ARIAUtils.setLabel(this.#tabElement!, this.#title);
    if (this.#closeButton) {
      const title = i18nString(UIStrings.closeS, {PH1: this.#title});
      this.#closeButton.title = title;
      ARIAUtils.setLabel(this.#closeButton, title);
    }
  }

  /**
   * Puts the decoration in a wrapper of its own, before the title for an icon and behind it for a
   * suffix. The old wrapper goes first, so there is at most one per place, and null just removes
   * it. Without a header only the measured width is reset.
   */
  #decorate(place: 'icon' | 'suffix-element', decoration: HTMLElement | null): void {
    this.measuredWidth = null;
    const className = `tabbed-pane-header-tab-${place}`;
    this.#tabElement?.querySelector(`.${className}`)?.remove();
    if (this.#tabElement && decoration) {
      const container = document.createElement('span');
      container.classList.add(className);
      container.append(decoration);
      if (place === 'icon') {
        this.#titleElement!.before(container);
      } else {
        this.#titleElement!.after(container);
      }
    }
  }

  /** A copy that takes the same room and does nothing. */
  createMeasuringCopy(): HTMLElement {
    // A shallow clone carries attributes but no listeners, which is why the copy doesn't react.
    // The fixed width is cleared so that the natural one can be measured, and the id must go to
    // stay unique in the document.
    const copy = this.tabElement.cloneNode(false) as HTMLElement;
    copy.classList.add('measuring');
    copy.style.width = '';
    for (const name of ['id', 'jslog']) {
      copy.removeAttribute(name);
    }
    for (const child of this.tabElement.children) {
      const isIcon = child.classList.contains('tabbed-pane-header-tab-icon');
      const isEmptyBox = isIcon || child === this.#closeButton;
      const part = isEmptyBox ? document.createElement('span') : (child.cloneNode(true) as Element);
      part.className = child.className;
      if (isIcon) {
        // Computed style is of use only for an icon in the document; a detached one is judged by
        // its inline style. A size that is missing counts as 16px.
        const {width, height} = this.#icon!.isConnected ? getComputedStyle(this.#icon!) : this.#icon!.style;
        const box = part.createChild('span');
        box.style.width = width || '16px';
        box.style.height = height || '16px';
      }
      copy.append(part);
    }
    return copy;
  }

  // Mouse and menu

  #isOnCloseButton(event: Event): boolean {
    // The composed path also holds the button when the press hit something inside it. It is filled
    // only during dispatch, so this can't be asked later about a stored event.
    return Boolean(this.#closeButton) && event.composedPath().includes(this.#closeButton!);
  }

  /**
   * A middle click anywhere on a closeable header closes it, and so does a click on its button.
   * Other clicks just focus the pane; for the primary button, `#onMouseDown` has selected the tab
   * by then.
   */
  #onClick(event: MouseEvent): void {
    const isMiddleButton = event.button === 1;
    if (!this.closeable || !(isMiddleButton || this.#isOnCloseButton(event))) {
      this.#tabbedPane.focus();
      return;
    }
    this.#closeTabs([this.id]);
    event.consume(true);
  }

  #onMouseDown(event: MouseEvent): void {
    // Pressing the close button must not select the tab, or closing a tab in the background would
    // first bring up its view.
    if (event.button === 0 && !this.#isOnCloseButton(event)) {
      this.#tabbedPane.selectTab(this.id, true);
    }
  }

  #closeTabs(ids: string[]): void {
    if (this.#delegate) {
      this.#delegate.closeTabs(this.#tabbedPane, ids);
    } else {
      this.#tabbedPane.closeTabs(ids, true);
    }
  }

  #onContextMenu(event: Event): void {
    const pane = this.#tabbedPane;
    const contextMenu = new ContextMenu(event);
    const section = contextMenu.defaultSection();
    if (this.closeable) {
      section.appendItem(i18nString(UIStrings.close), () => this.#closeTabs([this.id]), {jslogContext: 'close'});
      section.appendItem(i18nString(UIStrings.closeOthers), () => this.#closeTabs(pane.otherTabs(this.id)), {
        jslogContext: 'close-others',
      });
      section.appendItem(
        i18nString(UIStrings.closeTabsToTheRight),
        () => this.#closeTabs(pane.tabsToTheRight(this.id)),
        {
          jslogContext: 'close-tabs-to-the-right',
        },
      );
      section.appendItem(i18nString(UIStrings.closeAll), () => this.#closeTabs(pane.tabIds()), {
        jslogContext: 'close-all',
      });
    }
    this.#delegate?.onContextMenu(this.id, contextMenu);
    // Taken when the menu opens and handed on to the move calls. Among three shown headers, index
    // 0 gets no 'Move left' and index 2 no 'Move right'.
    const index = pane.getTabIndex(this.id);
    if (index > 0) {
      section.appendItem(i18nString(UIStrings.moveTabLeft), () => pane.moveTabBackward(this.id, index), {
        jslogContext: 'move-tab-backward',
      });
    }
    if (index < pane.shownTabElements().length - 1) {
      section.appendItem(i18nString(UIStrings.moveTabRight), () => pane.moveTabForward(this.id, index), {
        jslogContext: 'move-tab-forward',
      });
    }
    void contextMenu.show();
  }

  // Reordering

  #startDragging(event: MouseEvent): boolean {
    if (this.#wasPressedOnCloseButton) {
      return false;
    }
    this.#dragStartX = event.pageX;
    this.tabElement.classList.add('dragging');
    this.#tabbedPane.hideSlider();
    return true;
  }

  /**
   * Moves the header with the pointer and changes its place on the way. Take headers of 100px at
   * 0, 100 and 200, the first dragged by 60px: it spans 60 to 160, overlaps index 1, and 60
   * reaches the threshold of 100 / 2 + 5 = 55. It is inserted before index 2, its layout position
   * goes from 0 to 100, and the start point follows by 100. The new offset is -40, so the header
   * is still drawn at 60.
   */
  #drag(event: MouseEvent): boolean {
    const element = this.tabElement;
    const elements = this.#tabbedPane.shownTabElements();
    const offset = event.pageX - this.#dragStartX!;
    const left = element.offsetLeft + offset;
    const right = left + element.offsetWidth;
    const index = elements.findIndex(
      other => other !== element && right > other.offsetLeft && left < other.offsetLeft + other.offsetWidth,
    );
    if (index >= 0 && Math.abs(offset) >= elements[index].offsetWidth / 2 + 5) {
      const oldLeft = element.offsetLeft;
      this.#tabbedPane.insertBefore(this, offset > 0 ? index + 1 : index);
      this.#dragStartX! += element.offsetLeft - oldLeft;
    }
    const newOffset = event.pageX - this.#dragStartX!;
    // The first header can't be drawn further left, nor the last further right; without the
    // transform it rests in its place.
    const isPushedOut = newOffset < 0 ? !element.previousElementSibling : !element.nextElementSibling;
    element.style.transform = isPushedOut ? '' : `translateX(${newOffset}px)`;
    return false;
  }

  #endDragging(): void {
    // Without the transform the header falls into the place that the last reordering gave it. The
    // slider was hidden at the start and is updated last, once the header is at its final
    // position.
    this.tabElement.classList.remove('dragging');
    this.tabElement.style.removeProperty('transform');
    this.#dragStartX = null;
    this.#tabbedPane.updateSlider();
  }
}

/*
 * Puts a list of ready-made preview elements into a popup anchored to a button and reports through
 * a promise which of them was picked. The constructor wires the list and its events, show opens
 * the popup and hands out the promise, and the click, key, blur and outside-click handlers all end
 * in close, which settles it. The promise is created once and can settle only once, so another
 * showing needs another instance. The list calls back into the delegate methods to get elements
 * and to move the highlight.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer} from '#ui/legacy/dom/ElementHelpers.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import styles from './historyDropDown.css?inline';

const UIStrings = {selectTimelineSession: 'Select a recording'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/history/HistoryDropDown', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A menu of previews, for one showing. */
export class HistoryDropDown implements ListDelegate<HTMLElement> {
  readonly #previews: HTMLElement[];
  readonly #glassPane = new GlassPane();
  readonly #list: ListControl<HTMLElement>;
  readonly #choice = Promise.withResolvers<number | null>();
  /**
   * Doubles as the sign that the menu is open: show sets it, and close does nothing while it is
   * null.
   */
  #focusRestorer: ElementFocusRestorer | null = null;

  constructor(previews: HTMLElement[]) {
    this.#previews = previews;
    const pane = this.#glassPane;
    pane.registerRequiredCSS(styles);
    pane.setSizeBehavior('MeasureContent');
    pane.setAnchorBehavior('PreferBottom');
    pane.setPointerEventsBehavior('BlockedByGlassPane');
    pane.setOutsideClickCallback(() => this.close(null));

    const model = new ListModel<HTMLElement>();
    this.#list = new ListControl(model, this, ListMode.NonViewport);
    model.replaceAll([...previews]);
    const {element} = this.#list;
    element.classList.add('drop-down');
    ARIAUtils.markAsMenu(element);
    ARIAUtils.setLabel(element, i18nString(UIStrings.selectTimelineSession));
    element.addEventListener('mousemove', ({target}) => {
      // Hovering moves the selection, so the click handler can simply take the selected index.
      const item = this.#list.itemForNode(target as Node);
      if (item) {
        this.#list.selectItem(item, false, true);
      }
    });
    element.addEventListener('click', () => this.close(this.#list.selectedIndex()));
    element.addEventListener('blur', () => this.close(null));
    element.addEventListener('keydown', event => {
      if (['Enter', 'Tab', 'Escape'].includes(event.key)) {
        // Tab and Escape close the menu as well, but with null, so only Enter picks the
        // highlighted preview.
        event.consume(true);
        this.close(event.key === 'Enter' ? this.#list.selectedIndex() : null);
      }
    });
    pane.contentElement.append(element);
  }

  /** Gives the index of the chosen preview, or null. */
  show(anchor: HTMLElement, selectedIndex: number): Promise<number | null> {
    this.#glassPane.setContentAnchorBox(anchor.boxInWindow());
    this.#glassPane.show(anchor.ownerDocument);
    this.#focusRestorer = new ElementFocusRestorer(this.#list.element);
    this.#list.selectItem(this.#previews[selectedIndex]);
    return this.#choice.promise;
  }

  close(chosen: number | null): void {
    // The field is emptied before anything else because giving the focus back can blur the list,
    // whose handler calls close(null) again. That nested call then finds no restorer and returns,
    // and the choice stays as it was.
    const restorer = this.#focusRestorer;
    this.#focusRestorer = null;
    if (restorer) {
      this.#choice.resolve(chosen);
      restorer.restore();
      this.#glassPane.hide();
    }
  }

  createElementForItem(preview: HTMLElement): Element {
    // The history manager keeps trace previews and passes them to later menus, so a highlight left
    // from the last showing has to be removed here.
    preview.classList.remove('selected');
    return preview;
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  selectedItemChanged(from: HTMLElement | null, to: HTMLElement | null): void {
    from?.classList.remove('selected');
    to?.classList.add('selected');
  }

  updateSelectedItemARIA(): boolean {
    return false;
  }
}

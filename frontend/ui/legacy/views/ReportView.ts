/*
 * Lays out a page as a header and a list of sections, each with named fields and free rows.
 * ReportView owns the order of the sections, which are its child widgets, and a Section owns its
 * rows. The fields live in the DOM and in a map from name to row, and the methods that add or
 * remove them change both together. Titles are not stored separately but read back from their
 * elements.
 */
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import reportStyles from './reportView.css?inline';

/** A page of sections under a header. */
export class ReportView extends VBox {
  readonly #contentBox: HTMLElement;
  readonly #headerElement: HTMLElement;
  readonly #titleElement: HTMLElement;
  readonly #sectionList: HTMLElement;
  /**
   * This and the URL element are made on first use, so they follow the title in the order in which
   * they were first set.
   */
  #subtitleElement?: HTMLElement;
  #urlElement?: HTMLElement;

  /** Without a title the header is hidden. */
  constructor(title?: string) {
    super(true);
    this.registerRequiredCSS(reportStyles);
    this.#contentBox = this.contentElement.createChild('div', 'report-content-box') as HTMLElement;
    this.#headerElement = this.#contentBox.createChild('div', 'report-header vbox') as HTMLElement;
    this.#titleElement = this.#headerElement.createChild('div', 'report-title') as HTMLElement;
    ARIAUtils.markAsHeading(this.#titleElement, 1);
    this.#titleElement.textContent = title ?? '';
    this.setHeaderVisible(Boolean(title));
    // Created after the header, which puts the sections below it.
    this.#sectionList = this.#contentBox.createChild('div', 'vbox') as HTMLElement;
  }

  getHeaderElement(): HTMLElement {
    return this.#headerElement;
  }

  setTitle(title: string): void {
    // The same title again changes nothing, so a header shown or hidden through setHeaderVisible()
    // stays that way.
    if (this.#titleElement.textContent !== title) {
      this.#titleElement.textContent = title;
      this.setHeaderVisible(Boolean(title));
    }
  }

  setSubtitle(subtitle: string): void {
    if (this.#subtitleElement?.textContent === subtitle) {
      return;
    }
    // Doesn't touch the visibility of the header: without a title the subtitle stays hidden with
    // it.
    this.#subtitleElement ??= this.#headerElement.createChild('div', 'report-subtitle') as HTMLElement;
    this.#subtitleElement.textContent = subtitle;
  }

  setURL(link: Element | null): void {
    if (!this.#urlElement) {
      this.#urlElement = this.#headerElement.createChild('div', 'report-url link') as HTMLElement;
      this.#urlElement.setAttribute('jslog', `${VisualLogging.link('source-location').track({click: true})}`);
    }
    // Replaces the earlier link. Null empties the element but keeps it for the next call.
    this.#urlElement.replaceChildren(...(link ? [link] : []));
  }

  createToolbar(): Toolbar {
    // Each call adds another toolbar to the header, so callers keep the one they get.
    const toolbar = new Toolbar();
    this.#headerElement.appendChild(toolbar);
    return toolbar;
  }

  appendSection(title: string, className?: string, jslogContext?: string): Section {
    const section = new Section(title, className, jslogContext);
    section.show(this.#sectionList);
    return section;
  }

  sortSections(comparator: (a: Section, b: Section) => number): void {
    // A copy, because the children are detached below while this list is still needed.
    const sections = this.children().slice() as Section[];
    // Compares neighbours, and equal ones count as sorted. For b, c, a the pair c and a is out of
    // order, so the sort goes ahead; a, b, c returns here without taking any section off the page.
    if (sections.every((section, index) => !index || comparator(sections[index - 1]!, section) <= 0)) {
      return;
    }
    this.detachChildWidgets();
    // Showing them again one by one appends them in the new order. The sort is stable, so equal
    // sections keep their places.
    for (const section of sections.sort(comparator)) {
      section.show(this.#sectionList);
    }
  }

  setHeaderVisible(visible: boolean): void {
    this.#headerElement.classList.toggle('hidden', !visible);
  }

  setBodyScrollable(scrollable: boolean): void {
    this.#contentBox.classList.toggle('no-scroll', !scrollable);
  }
}

/** A titled list of named fields and free rows. One name gives one field. */
export class Section extends VBox {
  readonly jslogContext?: string;
  readonly #headerElement: HTMLElement;
  readonly #headerButtons: Array<HTMLElement & {disabled: boolean}> = [];
  readonly #titleElement: HTMLElement;
  readonly #fieldList: HTMLElement;
  /**
   * From the name of a field to its whole row. Rows without a name and custom elements are not in
   * it.
   */
  readonly #fieldMap = new Map<string, HTMLElement>();

  constructor(title: string, className?: string, jslogContext?: string) {
    super();
    this.jslogContext = jslogContext;
    this.element.classList.add('report-section');
    // classList.add() throws on an empty string, so that has to be skipped as well as undefined.
    if (className) {
      this.element.classList.add(className);
    }
    if (jslogContext) {
      this.element.setAttribute('jslog', `${VisualLogging.section(jslogContext)}`);
    }
    this.#headerElement = this.element.createChild('div', 'report-section-header') as HTMLElement;
    this.#titleElement = this.#headerElement.createChild('div', 'report-section-title') as HTMLElement;
    this.setTitle(title);
    ARIAUtils.markAsHeading(this.#titleElement, 2);
    this.#fieldList = this.element.createChild('div', 'vbox') as HTMLElement;
  }

  title(): string {
    return this.#titleElement.textContent ?? '';
  }

  getTitleElement(): HTMLElement {
    return this.#titleElement;
  }

  getFieldElement(): HTMLElement {
    return this.#fieldList;
  }

  setTitle(title: string, tooltip?: string): void {
    if (this.#titleElement.textContent !== title) {
      this.#titleElement.textContent = title;
    }
    // Runs even if the title is the same, so that the tooltip alone can be changed.
    Tooltip.install(this.#titleElement, tooltip);
    // An empty title would otherwise leave a blank heading. The section itself stays visible.
    this.#titleElement.classList.toggle('hidden', !title);
  }

  setUiGroupTitle(groupTitle: string): void {
    ARIAUtils.markAsGroup(this.element);
    ARIAUtils.setLabel(this.element, groupTitle);
  }

  appendButtonToHeader(button: HTMLElement & {disabled: boolean}): void {
    this.#headerButtons.push(button);
    this.#headerElement.appendChild(button);
  }

  setHeaderButtonsState(disabled: boolean): void {
    // Reaches the buttons added so far. One that is added later keeps its own state.
    for (const button of this.#headerButtons) {
      button.disabled = disabled;
    }
  }

  /** Returns the element of the value. */
  appendField(title: string, textValue?: string): HTMLElement {
    // A known name gives its present row, so calling this again updates the field instead of
    // adding a second one.
    let row = this.#fieldMap.get(title);
    if (!row) {
      row = this.#fieldList.createChild('div', 'report-field') as HTMLElement;
      row.createChild('div', 'report-field-name').textContent = title;
      row.createChild('div', 'report-field-value');
      this.#fieldMap.set(title, row);
    }
    // The value is found by its position as the last child of the row, here and in fieldValue().
    // Nothing may be appended to the row after it.
    const value = row.lastElementChild as HTMLElement;
    // Without a text, or with an empty one, the old value stays. After appendField('Name', 'a'),
    // appendField('Name') returns the element that still says 'a'.
    if (textValue) {
      value.textContent = textValue;
    }
    return value;
  }

  appendFlexedField(title: string, textValue?: string): HTMLElement {
    const field = this.appendField(title, textValue);
    // The class goes on the value and stays there when appendField() is later called for the same
    // name.
    field.classList.add('report-field-value-is-flexed');
    return field;
  }

  appendFieldWithCustomView(customElement: HTMLElement): void {
    // Has no name, so removeField() can't reach it; clearContent() does.
    this.#fieldList.append(customElement);
  }

  removeField(title: string): void {
    this.#fieldMap.get(title)?.remove();
    // Needed along with the removal from the page. If the entry stayed, appendField() would fill a
    // row that nobody sees.
    this.#fieldMap.delete(title);
  }

  setFieldVisible(title: string, visible: boolean): void {
    // Hides the row but keeps it in the map, so its value can still be read and updated. An
    // unknown name is ignored.
    this.#fieldMap.get(title)?.classList.toggle('hidden', !visible);
  }

  fieldValue(title: string): HTMLElement | null {
    return (this.#fieldMap.get(title)?.lastElementChild as HTMLElement | undefined) ?? null;
  }

  appendRow(): HTMLElement {
    return this.#fieldList.createChild('div', 'report-row') as HTMLElement;
  }

  appendSelectableRow(): HTMLElement {
    return this.#fieldList.createChild('div', 'report-row report-row-selectable') as HTMLElement;
  }

  clearContent(): void {
    this.#fieldList.removeChildren();
    // The map must be emptied with the list, or later fields would be written into the removed
    // rows.
    this.#fieldMap.clear();
  }

  markFieldListAsGroup(): void {
    ARIAUtils.markAsGroup(this.#fieldList);
    // Takes the title as it is now. A later setTitle() doesn't change this label.
    ARIAUtils.setLabel(this.#fieldList, this.title());
  }

  setIconMasked(masked: boolean): void {
    this.element.classList.toggle('show-mask', masked);
  }
}

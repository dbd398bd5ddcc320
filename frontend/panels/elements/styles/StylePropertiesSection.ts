/*
 * Builds one block of the Styles pane from a style declaration and keeps its rows in step with
 * that style. The constructor only stores what it is given; the content is drawn by a separate
 * build step, and later updates either redraw the rows or just refresh their marks. Writes run as
 * user operations of the pane, and since each write creates new declaration objects, the rows are
 * afterwards given their new ones by position or by name. Keyboard and pointer handlers turn input
 * into edits of the header or into new empty rows.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {isEnterOrSpaceKey, keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import {isInheritable} from '#core/sdk/css/cascade/NodeStylesCascade.ts';
import type {StyleSheetEdit} from '#core/sdk/css/StyleSheetEdit.ts';
import {FontEditorSectionManager} from '#panels/elements/values/FontEditorSectionManager.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createAncestorLines, createClosingBrace, createContainerLink, indentElement} from './ancestorRules.ts';
import {showSectionMenu} from './contextMenus.ts';
import {placeBelow} from './placeBelow.ts';
import {createRuleOriginNode, ruleLocation, styleTitle} from './ruleOrigin.ts';
import {SectionHeader} from './SectionHeader.ts';
import {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';

const UIStrings = {
  insertStyleRuleBelow: 'Insert style rule below',
  fontEditor: 'Font Editor',
  styleAttribute: '`style` attribute',
  /** @example {img} PH1 */
  sattributesStyle: '{PH1}[Attributes Style]',
  /** @example {3} PH1 */
  showAllPropertiesSMore: 'Show all properties ({PH1} more)',
  /** @example {.card} PH1 */
  sCssSelector: '{PH1}, css selector',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/StylePropertiesSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_ROWS = 50;
/**
 * Focusable controls inside the rows. The list items have a tabindex of their own but aren't
 * stops, and a disabled button isn't let in through its tabindex either.
 */
const ROW_CONTROLS = 'input, button:enabled, [tabindex]:not(li, button, input)';

/** What all sections of one node have in common. */
export interface SectionContext {
  readonly pane: StylesSidebarPane;
  readonly matchedStyles: CSSMatchedStyles;
  /**
   * Can be replaced here for all sections at once, because they read it through the shared context
   * and keep no copy.
   */
  computedStyles: Map<string, string>;
  parentsComputedStyles: Map<string, string> | null;
}

/** One declaration block of the Styles pane: its origin, the at-rules around it, its selector and a row for each declaration. */
export class StylePropertiesSection {
  readonly element = document.createElement('div');
  readonly parentPane: StylesSidebarPane;
  readonly matchedStyles: CSSMatchedStyles;
  /**
   * Field initializers run before the constructor body, so the header gets a section that has no
   * style yet. The header's constructor may store the section but must not read from it.
   */
  readonly header = new SectionHeader(this);
  readonly propertiesTreeOutline = new TreeOutline();
  readonly editable: boolean;
  /** Whether Ctrl-click leads to the source. */
  navigable = false;
  /** How many rules around this one are drawn. */
  nestingLevel = 0;
  /** The number of the next flexbox or grid editor button. Restarts whenever the rows are rendered. */
  nextEditorTriggerButtonIdx = 0;
  protected styleInternal: CSSStyleDeclaration;
  readonly #context: SectionContext;
  readonly #originalPropertiesCount: number;
  /**
   * Creating these elements here also fixes their order in the section: the origin first, then the
   * at-rules. The rule, the closing braces and the toolbar follow in the build step.
   */
  readonly #origin = this.element.createChild('div', 'styles-section-subtitle');
  readonly #ancestors = this.element.createChild('div', 'ancestor-rule-list');
  readonly #buttons = document.createElement('div');
  #showAllButton: HTMLElement | null = null;
  #fontEditorButton: HTMLElement | null = null;
  #sectionIdx = 0;
  #forceShowAll = false;
  /**
   * Whether an edit was in progress when the mouse button went down. The click that follows must
   * then not begin another one.
   */
  #pressEndedEdit = false;

  constructor(context: SectionContext, style: CSSStyleDeclaration) {
    this.#context = context;
    this.parentPane = context.pane;
    this.matchedStyles = context.matchedStyles;
    this.styleInternal = style;
    const rule = style.parentRule;
    // A style can be written only if it has a sheet and a range in it. Rules of the browser and
    // injected ones stay read-only even if they have both.
    this.editable = Boolean(style.styleSheetId && style.range) && !rule?.isUserAgent() && !rule?.isInjected();
    this.#originalPropertiesCount = style.leadingProperties().length;
  }

  /** Builds the content. Called once, after the constructors of the section and its subclass. */
  build(sectionIdx: number): this {
    // The steps below call methods that subclasses override. Run from the base constructor, these
    // would find the fields of the subclass still unset.
    const {element, header} = this;
    this.#sectionIdx = sectionIdx;
    element.className = 'styles-section matched-styles monospace';
    element.classList.toggle('read-only', !this.editable);
    element.tabIndex = -1;
    ARIAUtils.markAsListitem(element);
    element.setAttribute(
      'jslog',
      `${VisualLogging.section('style-properties').track({keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter|Space'})}`,
    );
    element.addEventListener('keydown', event => this.#onKeyDown(event));
    element.addEventListener('contextmenu', event => showSectionMenu(event, this));
    // Pressing the mouse button moves the focus, which may close an open editor before the click
    // arrives. Capturing the press records the state before that happens.
    element.addEventListener('mousedown', () => (this.#pressEndedEdit = this.parentPane.isEditingStyle), {
      capture: true,
    });
    element.addEventListener('click', event => this.#onEmptySpaceClick(event));
    element.addEventListener('mousemove', event => this.#onPointerMoved(event));
    element.addEventListener('mouseleave', () => this.#onPointerMoved(null));

    const depth = this.#createAncestorRules();
    // A hidden header has no line and no brace of its own, so its rows move out by one level. With
    // two at-rules around bare declarations, the depth is 2 and the level 1.
    this.nestingLevel = header.isHidden() ? depth - 1 : depth;
    const tree = this.propertiesTreeOutline;
    tree.setFocusable(false);
    tree.element.classList.add('style-properties');
    tree.element.style.marginLeft = `${this.nestingLevel}ch`;
    element.createChild('div', 'style-rule').append(indentElement(header.element, depth), tree.element);
    const braces = element.createChild('div', 'ancestor-closing-braces');
    // Closes the innermost level first. A visible selector inside two at-rules has level 2 and
    // gets three braces, at 2, 1 and 0; with a hidden header the level is 1 and the two at-rules
    // get theirs.
    for (let level = this.nestingLevel; level >= 0; level--) {
      braces.append(createClosingBrace(level));
    }
    this.#buttons.className = 'sidebar-pane-section-toolbar';
    element.append(this.#buttons);
    if (this.editable && this.ruleForAncestors()) {
      const button = this.#addButton(
        'plus',
        i18nString(UIStrings.insertStyleRuleBelow),
        'elements.new-style-rule',
        () => void this.#insertRuleBelow(),
      );
      button.classList.add('new-rule-toolbar');
      // Keeps the button out of the tab order and hides it from assistive technology, so it is
      // there for the pointer alone.
      button.tabIndex = -1;
      ARIAUtils.setHidden(button, true);
    }
    if (this.styleInternal.type === 'Inline') {
      this.showFontEditorButton();
    }
    this.updateRuleOrigin();
    this.update(true);
    return this;
  }

  get computedStyles(): Map<string, string> {
    return this.#context.computedStyles;
  }

  get parentsComputedStyles(): Map<string, string> | null {
    return this.#context.parentsComputedStyles;
  }

  get sectionTooltipIdPrefix(): number {
    return this.#sectionIdx;
  }

  style(): CSSStyleDeclaration {
    return this.styleInternal;
  }

  getSectionIdx(): number {
    return this.#sectionIdx;
  }

  setSectionIdx(index: number): void {
    this.#sectionIdx = index;
  }

  // Overridden by the kinds of sections

  headerText(): string {
    const style = this.styleInternal;
    if (style.type === 'Attributes') {
      return i18nString(UIStrings.sattributesStyle, {
        PH1: this.matchedStyles.nodeForStyle(style)?.nodeNameInCorrectCase() ?? '',
      });
    }
    // Only an inherited inline style gets this label; that of the node itself falls through to the
    // general title.
    return style.type === 'Inline' && this.matchedStyles.isInherited(style)
      ? i18nString(UIStrings.styleAttribute)
      : styleTitle(style);
  }

  /** Whether the page still has the sheet that the selector is written to. */
  hasSheet(): boolean {
    return Boolean(this.style().parentRule?.header());
  }

  /** Whether the section's rule is still being added. */
  isBlank(): boolean {
    return false;
  }

  hasEditableHeader(): boolean {
    return this.styleInternal.parentRule instanceof CSSStyleRule;
  }

  /** Returns whether the page has accepted the text. */
  async setHeaderText(text: string): Promise<boolean> {
    const rule = this.styleInternal.parentRule;
    // Without a style rule or a selector range nothing is sent to the page. In each failing case
    // the matches and marks stay as they were.
    if (!(rule instanceof CSSStyleRule && rule.selectorRange() && (await rule.setSelectorText(text)))) {
      return false;
    }
    // The order matters: marking reads the new matches, so they must have been computed by then.
    await this.matchedStyles.recomputeMatchingSelectors();
    this.parentPane.markUnmatchedRules();
    this.matchedStyles.resetActiveProperties();
    return true;
  }

  headerEditingCancelled(): void {
    this.header.render();
  }

  /**
   * Whether the declarations apply to the selected node itself, so that they can be checked against its computed style.
   */
  describesNode(): boolean {
    return this.matchedStyles.nodeForStyle(this.styleInternal) === this.matchedStyles.node();
  }

  /** Whether a declaration of an ancestor is one that the node does not inherit. */
  isPropertyInherited(name: string): boolean {
    // For a parent's rule, "margin" gives true because it isn't passed down, and "color" gives
    // false. For a rule that matches the node itself the result is false for any name.
    return this.matchedStyles.isInherited(this.styleInternal) && !isInheritable(name);
  }

  isPropertyOverloaded(property: CSSProperty): boolean {
    return this.matchedStyles.propertyState(property) === 'Overloaded';
  }

  /** Highlights, in the page, the node and all else that the selector matches. */
  highlight(): void {
    const rule = this.styleInternal.parentRule;
    const node = this.parentPane.node();
    // A style without a selector, such as an inline one, leaves this undefined, and only the node
    // is passed on for highlighting.
    const selectorList = rule instanceof CSSStyleRule ? rule.selectorText() : undefined;
    node?.domModel().overlayModel().highlightInOverlay({node, selectorList}, 'all');
  }

  protected ruleForAncestors(): CSSStyleRule | null {
    const rule = this.styleInternal.parentRule;
    return rule instanceof CSSStyleRule ? rule : null;
  }

  protected createOriginNode(): Node {
    return createRuleOriginNode(this.parentPane.linkifier, this.styleInternal.parentRule);
  }

  protected populate(): void {
    this.populateStyle(this.styleInternal, this.propertiesTreeOutline.rootElement());
  }

  // Drawing

  protected updateRuleOrigin(): void {
    this.navigable = ruleLocation(this.styleInternal.parentRule) !== null;
    this.element.classList.toggle('navigable', this.navigable);
    this.#origin.replaceChildren(this.createOriginNode());
  }

  markIfUnmatched(rule: CSSStyleRule): void {
    // Rules inside a starting-style block are left unmarked even when none of their selectors
    // match.
    const isUnmatched = !this.matchedStyles.hasMatchingSelectors(rule) && !rule.ruleTypes.includes('StartingStyleRule');
    this.propertiesTreeOutline.element.classList.toggle('no-affect', isUnmatched);
  }

  /** Returns the number of nested levels. */
  #createAncestorRules(): number {
    const rule = this.ruleForAncestors();
    const lines = rule ? createAncestorLines(this, rule) : [];
    // The map passes the position of each line as the second argument, which serves as its
    // indentation: 0 for the outermost, then 1, and so on.
    this.#ancestors.append(...lines.map(indentElement));
    const node = rule && this.matchedStyles.nodeForStyle(rule.style);
    for (const query of node ? rule.containerQueries : []) {
      // The links arrive after this method has returned and go above the lines that are already
      // there. They don't count as nested levels, and a query without a link adds nothing.
      void createContainerLink(query, node!).then(link => link && this.#ancestors.prepend(link));
    }
    return lines.length;
  }

  #addButton(iconName: string, title: string, jslogContext: string, onClick: () => void): HTMLElement {
    const button = new Button();
    button.data = {variant: 'icon', size: 'SMALL', iconName, title, jslogContext};
    button.addEventListener('click', event => {
      // The click must not reach the section's own handler, which would answer it with an empty
      // row.
      event.consume();
      onClick();
    });
    this.#buttons.prepend(button);
    return button;
  }

  showFontEditorButton(): void {
    if (this.editable && experiments.isEnabled('font-editor')) {
      // Repeated calls keep the first button. The callback reads the field when clicked, by which
      // time it has been set.
      this.#fontEditorButton ??= this.#addButton(
        'custom-typography',
        i18nString(UIStrings.fontEditor),
        'font-editor',
        () => void new FontEditorSectionManager(this).showPopover(this.#fontEditorButton!),
      );
    }
  }

  /** With `full`, rebuilds the rows; otherwise only updates their marks. */
  update(full: boolean): void {
    this.element.ariaLabel = i18nString(UIStrings.sCssSelector, {PH1: this.headerText()});
    this.header.render();
    if (full) {
      this.onpopulate();
      return;
    }
    // Longhand rows are included, as each of them can be overridden on its own.
    for (const row of this.allRows()) {
      row.updateOverloaded();
    }
  }

  #openShorthands(): ReadonlySet<string> {
    // Remembers names rather than rows, because the rows are thrown away on a rebuild. If a name
    // occurs twice, one open row is enough for both to be opened later.
    return new Set(this.rows().flatMap(row => (row.isOpened() ? row.property.name : [])));
  }

  #openRows(shorthands: ReadonlySet<string>): void {
    for (const row of this.rows()) {
      if (shorthands.has(row.property.name)) {
        row.expand();
      }
    }
  }

  /** Whether the user has opened anything that is closed at first. */
  isOpened(): boolean {
    return this.#forceShowAll || this.#openShorthands().size > 0;
  }

  /** Opens what is open in the section that this one replaces. */
  openLike(earlier: StylePropertiesSection): void {
    // Comes first because it rebuilds the rows. A shorthand beyond the row limit has no row to
    // open before that.
    if (earlier.#forceShowAll) {
      this.showAllItems();
    }
    this.#openRows(earlier.#openShorthands());
  }

  onpopulate(): void {
    // Has to be read before the rows are removed below.
    const openShorthands = this.#openShorthands();
    // Removing the focused row would leave the focus outside the section, and its keys would stop
    // working.
    if (this.propertiesTreeOutline.element.hasFocus()) {
      this.element.focus({preventScroll: true});
    }
    this.nextEditorTriggerButtonIdx = 0;
    this.#showAllButton?.remove();
    this.#showAllButton = null;
    this.propertiesTreeOutline.removeChildren();
    this.populate();
    this.#openRows(openShorthands);
  }

  protected populateStyle(style: CSSStyleDeclaration, parent: TreeElement): void {
    const properties = style.leadingProperties();
    // The limit grows with declarations added since the section was made, so a new row doesn't
    // push another one out of sight. A section that began with 60 shows 50 and offers 10 more;
    // after one is added it shows 51 and still offers 10. If some are removed, the limit stays at
    // 50. Styles other than the section's own are drawn in full.
    const limit =
      this.#forceShowAll || style !== this.styleInternal
        ? Infinity
        : MAX_ROWS + Math.max(0, properties.length - this.#originalPropertiesCount);
    for (const property of properties.slice(0, limit)) {
      const inherited = this.isPropertyInherited(property.name);
      // What the node doesn't inherit from an ancestor is still shown if an author wrote it, but
      // left out if it comes from the browser's own rules.
      if (!inherited || !style.parentRule?.isUserAgent()) {
        parent.appendChild(
          new StylePropertyTreeElement(this, property, {inherited, overloaded: this.isPropertyOverloaded(property)}),
        );
      }
    }
    if (properties.length > limit) {
      const showAll = (event: Event): void => {
        event.consume();
        this.showAllItems();
      };
      this.#showAllButton = createTextButton(
        i18nString(UIStrings.showAllPropertiesSMore, {PH1: properties.length - limit}),
        showAll,
        {className: 'styles-show-all', jslogContext: 'elements.show-all-style-properties'},
      );
      this.propertiesTreeOutline.element.after(this.#showAllButton);
    }
  }

  showAllItems(): void {
    // A section that hides nothing has no button. The flag then stays off, and the section doesn't
    // count as opened by the user.
    if (this.#showAllButton) {
      this.#forceShowAll = true;
      this.onpopulate();
    }
  }

  /** Returns whether the section stays visible. */
  updateFilter(): boolean {
    const regex = this.parentPane.filterRegex();
    const {styleInternal: style} = this;
    // Declarations beyond the limit have no rows that could match, so their text is tested
    // directly, in the form "name: value". One hit draws them all, and the filter below then finds
    // the row.
    const matchesHidden =
      regex &&
      this.#showAllButton &&
      style.leadingProperties().some(({name, value}, index) => index >= MAX_ROWS && regex.test(`${name}: ${value}`));
    if (matchesHidden) {
      this.showAllItems();
    }
    // Each row must be visited, since the call also updates the row itself. Stopping at the first
    // match would leave the later ones with old marks.
    const matchingRows = this.rows().filter(row => row.updateFilter());
    // The text of the whole section counts too, so a match in the selector or the origin keeps it
    // visible even if no row matches. Without a filter it always stays.
    const isVisible = !regex || matchingRows.length > 0 || regex.test(this.element.deepTextContent());
    this.element.classList.toggle('hidden', !isVisible);
    this.header.render();
    return isVisible;
  }

  isVisible(): boolean {
    // The filter sets the first class, and closing the block that holds the section sets the
    // second.
    return !this.element.matches('.hidden, .collapsed');
  }

  // Rows

  /** The rows of declarations, without the longhands below them. */
  rows(parent = this.propertiesTreeOutline.rootElement()): StylePropertyTreeElement[] {
    // Goes down into groups that aren't rows themselves, but not into a row. To get the longhands,
    // a row is passed as the parent.
    return parent.children().flatMap(child => (child instanceof StylePropertyTreeElement ? child : this.rows(child)));
  }

  allRows(): StylePropertyTreeElement[] {
    return this.rows().flatMap(row => [row, ...this.rows(row)]);
  }

  closestPropertyForEditing(index: number): StylePropertyTreeElement | undefined {
    const rows = this.rows();
    // An index beyond the end, as after a removal, gives the last row. A section without rows
    // gives undefined.
    return rows[index] ?? rows.at(-1);
  }

  editableSibling(forward: boolean): StylePropertiesSection | undefined {
    const sections = this.parentPane.allSections();
    const index = sections.indexOf(this);
    // The sections above are reversed so that the search starts with the nearest one.
    const candidates = forward ? sections.slice(index + 1) : sections.slice(0, index).reverse();
    return candidates.find(section => section.editable && section.isVisible());
  }

  /** Adds an empty row at this index, by default after the last row. */
  addNewBlankProperty(index = this.rows().length): StylePropertyTreeElement {
    const row = new StylePropertyTreeElement(this, this.styleInternal.newBlankProperty(index), {newProperty: true});
    // There can be fewer children than declarations, as some are left out or beyond the limit.
    // With 3 children and index 5, the row goes to the end, at 3.
    this.propertiesTreeOutline.insertChild(row, Math.min(index, this.propertiesTreeOutline.rootElement().childCount()));
    return row;
  }

  // Writing

  styleSheetEdited(edit: StyleSheetEdit): void {
    // An inline style has no rule around it, so the style itself takes over the edit.
    (this.styleInternal.parentRule ?? this.styleInternal).rebase(edit);
  }

  /**
   * A write makes all declarations of the style anew, while the rows stay for as long as something is being edited.
   * This hands each row its new declaration; those behind the written row have moved by `growth`.
   */
  followStyle(style: CSSStyleDeclaration, written: StylePropertyTreeElement | null, growth: number): void {
    const declarations = style.leadingProperties();
    let shift = 0;
    // Relies on the rows being in the order of their declarations. If the second of three rows, at
    // index 1, now holds two declarations, the growth is 1: it keeps index 1, and the third goes
    // from 2 to 3. If it was removed, the growth is -1 and the third goes from 2 to 1. A row that
    // isn't in the style gets a blank declaration at its place, never beyond the end.
    for (const row of this.rows().filter(({property}) => property.ownerStyle === style)) {
      const index = row.property.index + shift;
      row.property =
        (row.writer.isInStyle() && declarations[index]) || style.newBlankProperty(Math.min(index, declarations.length));
      shift = row === written ? growth : shift;
    }
    this.matchedStyles.resetActiveProperties();
  }

  /**
   * To be called when it is the turn of an edit. Scripts change inline styles without notice, so these are read again. Returns
   * whether the style has changed.
   */
  async followPage(): Promise<boolean> {
    const style = this.styleInternal;
    const node = style.type === 'Inline' ? this.matchedStyles.nodeForStyle(style) : null;
    const hasBeenSet = node !== null && (await style.readInlineStyle(node.id));
    // The call stands on the left so that it runs in any case. The other way round, a changed
    // inline style would skip it and the rows would keep their old declarations.
    return this.findDeclarations() || hasBeenSet;
  }

  /**
   * Gives each row its declaration by name if others than these rows have changed the style, such as another section with
   * the same rule. Returns whether that was so.
   */
  findDeclarations(): boolean {
    const rows = this.rows();
    const declarations = new Set(rows.flatMap(({property}) => property.ownerStyle.leadingProperties()));
    // Rows that aren't in the style have no declaration to look for, so they don't make the others
    // count as outdated.
    const isCurrent = rows.every(({writer, property}) => !writer.isInStyle() || declarations.has(property));
    for (const row of rows) {
      const {name, index, ownerStyle: style} = row.property;
      const isOwn = (each: CSSProperty): boolean => each.ownerStyle === style && each.name === name;
      // Takes the first declaration of that name and style which no earlier row has taken. Two
      // "color" rows thus get the first and the second one, because each is deleted from the set
      // once it is assigned. A row that finds none is marked as no longer in the style.
      const own = isCurrent ? row.property : [...declarations].find(isOwn);
      const isInStyle = row.writer.isInStyle() && own !== undefined;
      row.writer.setInStyle(isInStyle);
      // The place of a new declaration may have moved, too.
      row.property = isInStyle ? own : style.newBlankProperty(Math.min(index, style.leadingProperties().length));
      declarations.delete(row.property);
    }
    return !isCurrent;
  }

  /** Runs a change that keeps the number of declarations, and shows its result. Returns whether it succeeded. */
  async changeStyle(change: () => Promise<boolean>): Promise<boolean> {
    let isChanged = false;
    await this.parentPane.runUserOperation(async () => {
      isChanged = await change();
      if (isChanged) {
        // The rows can belong to more than one style, and each style is handled once. With no
        // written row and a growth of 0, each declaration is found at its old index.
        for (const style of new Set(this.rows().map(({property}) => property.ownerStyle))) {
          this.followStyle(style, null, 0);
        }
        this.matchedStyles.resetActiveProperties();
      }
    });
    this.parentPane.refreshUpdate(this);
    return isChanged;
  }

  refreshUpdate(row: StylePropertyTreeElement): void {
    this.parentPane.refreshUpdate(this, row);
  }

  /** The declaration that the visual editors show and edit: the last enabled one of its name. */
  #authored(name: string): CSSProperty | undefined {
    // Where a name occurs more than once, an earlier declaration is passed over, as is one that is
    // disabled.
    return this.styleInternal.leadingProperties().findLast(property => property.name === name && !property.disabled);
  }

  authoredValues(names: readonly string[]): Map<string, string> {
    // Names without an enabled declaration are missing from the result instead of having an empty
    // value.
    const declarations = names.flatMap(name => this.#authored(name) ?? []);
    return new Map(declarations.map(declaration => [declaration.name, declaration.valueWithoutImportant()]));
  }

  /** Sets a declaration by name, adding it where it is missing. The empty value removes it. */
  async setPropertyValue(name: string, value: string, majorChange: boolean): Promise<void> {
    let isChanged = false;
    await this.parentPane.runUserOperation(async () => {
      // The page may have changed while this edit waited for its turn, so the declaration is
      // looked up only after the rows have caught up.
      await this.followPage();
      const existing = this.#authored(name);
      // Keeps the priority: "blue" written over "red !important" for color gives "color: blue
      // !important;". An empty value stays an empty text, which stands for removal.
      const text = value && `${name}: ${value}${existing?.important ? ' !important' : ''};`;
      // A declaration beyond the row limit has no row, and a missing one has none yet. A row
      // outside the tree then does the writing, and the rebuild below draws the result.
      const row =
        this.rows().find(({property}) => property === existing) ??
        new StylePropertyTreeElement(this, existing ?? this.styleInternal.newBlankProperty(), {newProperty: !existing});
      // Removing what isn't there needs no write.
      if (existing || text) {
        const write = () => row.property.setText(text, majorChange, row.writer.isInStyle());
        isChanged = (await row.writer.run(write)) !== null;
      }
    });
    if (isChanged) {
      this.onpopulate();
    }
    this.parentPane.refreshUpdate(this);
  }

  async #insertRuleBelow(): Promise<void> {
    if (this.parentPane.edits.postpone(this, section => void section.#insertRuleBelow())) {
      return;
    }
    const {styleSheetId} = this.styleInternal;
    const insert = async (): Promise<void> => {
      const text = styleSheetId && (await this.styleInternal.cssModel().getStyleSheetText(styleSheetId));
      // Read after the wait for the text, because an edit of the sheet may have moved the style in
      // the meantime.
      const {range} = this.styleInternal;
      if (text && range) {
        this.parentPane.addBlankSection(this, styleSheetId, placeBelow(range, text));
      }
    };
    await this.parentPane.runUserOperation(insert).finally(holdKeys(this.element));
  }

  // Keyboard and pointer

  #onKeyDown(event: KeyboardEvent): void {
    // Keys with these modifiers are left to shortcuts. Shift isn't among them, so a capital letter
    // can start a new name.
    if (this.parentPane.isEditingStyle || !this.editable || event.altKey || event.ctrlKey || event.metaKey) {
      return;
    }
    if (keyIsArrowKey(event.key)) {
      this.#ruleNavigation(event);
    } else if (event.target !== this.element) {
      return;
    } else if (isEnterOrSpaceKey(event)) {
      event.consume(true);
      this.header.moveInto('forward');
    } else if (event.key.length === 1) {
      // The character starts the new name, so it must not run a shortcut.
      event.stopPropagation();
      this.addNewBlankProperty(0).startEditingName();
    }
  }

  /** Left and right step through the links and controls of the rows; up and down are left to the pane. */
  #ruleNavigation(event: KeyboardEvent): void {
    const tree = this.propertiesTreeOutline.element;
    const stops: HTMLElement[] = [];
    for (let node = tree.traverseNextNode(tree); node; node = node.traverseNextNode(tree)) {
      if (node instanceof HTMLElement && node.matches(ROW_CONTROLS) && node.checkVisibility()) {
        stops.push(node);
      }
    }
    if (event.shiftKey || !stops.length) {
      return;
    }
    // The focus goes back to the section but the event isn't consumed, so the pane still receives
    // it and can move to another section.
    if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      this.element.focus();
      return;
    }
    // With the focus on the section itself the index is -1: right leads to stop 0, and left to -2,
    // which doesn't exist, so the section keeps the focus. Going left from the first stop or right
    // from the last one also returns to the section.
    const index = stops.indexOf(deepActiveElement(document) as HTMLElement);
    (stops[index + (event.key === 'ArrowRight' ? 1 : -1)] ?? this.element).focus();
    event.consume(true);
  }

  #rowAt(event: Event | null): StylePropertyTreeElement | null {
    const item = (event?.target as Element | undefined)?.closest('li');
    // A longhand has a list item of its own, so this can be a longhand row and not just one of the
    // top level.
    const row = item && TreeElement.getTreeElementBylistItemNode(item);
    return row instanceof StylePropertyTreeElement ? row : null;
  }

  #onPointerMoved(event: MouseEvent | null): void {
    // Null stands for a pointer that has left: the hover mark goes, and the pane gets no active
    // row.
    this.element.classList.toggle(
      'styles-panel-hovered',
      event !== null && KeyboardShortcut.eventHasCtrlEquivalentKey(event),
    );
    this.parentPane.setActiveProperty(this.#rowAt(event));
  }

  #onEmptySpaceClick(event: MouseEvent): void {
    const target = event.target as Element;
    if (!this.editable || this.#pressEndedEdit || this.parentPane.isEditingStyle || this.element.hasSelection()) {
      return;
    }
    // Clicks on the at-rule lines or on something inside the origin, such as a link, have a
    // purpose of their own. Only the bare area of the origin counts as empty space.
    if (this.#ancestors.contains(target) || (this.#origin.contains(target) && target !== this.#origin)) {
      return;
    }
    const clicked = this.#rowAt(event);
    // Nothing can be inserted between longhands, so a click on one counts as a click on its
    // shorthand.
    const row = clicked?.isLonghand() ? (clicked.parent as StylePropertyTreeElement) : clicked;
    const isAbove = this.header.element.contains(target) || target === this.#origin;
    // A click beside the row with index 2 adds the new one at 3, and a click above the rows adds
    // it at 0. Anywhere else the index is left undefined, and the row goes to the end.
    this.addNewBlankProperty(row ? row.property.index + 1 : isAbove ? 0 : undefined).startEditingName();
    event.consume(true);
  }
}

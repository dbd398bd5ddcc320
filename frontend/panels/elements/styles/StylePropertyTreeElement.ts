/*
 * Draws one CSS declaration as a tree row and turns presses on it into edits, toggles or jumps to
 * the source. updateTitle builds the row from the current property; the updates of state, hint and
 * filter then adjust it without drawing it again. A shorthand fills itself with read-only rows of
 * the same class when it is expanded. Changes to the text go through the writer. Since a write or
 * a page reload can replace the row in the middle of an action, presses are recorded on the pane,
 * and pending actions are carried over to the row that takes its place.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {CSSHintDetailsView} from '#panels/elements/components/CSSHintDetailsView.ts';
import {CSSPropertyDocsView, documentationOnHoverSetting} from '#panels/elements/components/CSSPropertyDocsView.ts';
import {CSSValueTraceView} from '#panels/elements/values/CSSValueTraceView.ts';
import {getPropertyRenderers} from '#panels/elements/values/getPropertyRenderers.ts';
import type {RenderingContext} from '#panels/elements/values/Renderer.ts';
import {Renderer, renderedText, span} from '#panels/elements/values/Renderer.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {cssRuleValidatorsMap} from './CSSRuleValidator.ts';
import {showDeclarationMenu} from './contextMenus.ts';
import {clipboardOnly, editorIndent, ignoreErrorsForProperty} from './cssText.ts';
import {DeclarationEditor} from './DeclarationEditor.ts';
import {DeclarationWriter} from './DeclarationWriter.ts';
import {attachLazyTooltip, type TooltipContent} from './lazyTooltip.ts';
import {resolveLonghands} from './resolveLonghands.ts';
import {revealSource} from './ruleOrigin.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';
import {WebCustomData} from './WebCustomData.ts';

const UIStrings = {
  invalidPropertyValue: 'Invalid property value',
  unknownPropertyName: 'Unknown property name',
  /** @example {Invalid property value} PH1 @example {color} PH2 @example {rd} PH3 */
  invalidString: '{PH1}, property name: {PH2}, property value: {PH3}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/StylePropertyTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Tells a press on the checkbox from one on the rest of its row. */
const CHECKBOX = ' checkbox';

export interface RowOptions {
  inherited?: boolean;
  /**
   * The state to start with. updateOverloaded works it out again later.
   */
  overloaded?: boolean;
  /** A declaration that is being added and is not in the style sheet yet. */
  newProperty?: boolean;
}

/** One declaration of a section: its name, its rendered value, and the marks that say whether it applies. */
export class StylePropertyTreeElement extends TreeElement {
  readonly isShorthand: boolean;
  readonly newProperty: boolean;
  readonly writer: DeclarationWriter;
  /** Each write creates new declaration objects, so this is replaced afterwards. */
  property: CSSProperty;
  /** Whether a blank has ended the name, as in "top : 0". Its colon is still to come then. */
  awaitsColon = false;
  /**
   * Both elements are set by updateTitle, which runs when the row is attached. Methods that read
   * them must not be called earlier.
   */
  nameElement!: HTMLElement;
  valueElement!: HTMLElement;
  readonly #section: StylePropertiesSection;
  readonly #inherited: boolean;
  /**
   * How many ids of each kind have been handed out since the row was last rendered.
   */
  readonly #tooltipCounts = new Map<string, number>();
  #overloaded: boolean;
  /**
   * Stays null for longhands and for declarations that don't parse, as neither gets a checkbox.
   */
  #checkbox: HTMLInputElement | null = null;
  #expandElement: Icon | null = null;
  /**
   * The message is kept so that a hint that hasn't changed can be left in place.
   */
  #hint: {element: HTMLElement; message: string} | null = null;
  /**
   * Null if the value has no var() or can't be computed. The row is then not refreshed when
   * variables change.
   */
  #lastComputedValue: string | null = null;
  /**
   * Set while the row is open because of the filter, so that the filter closes no row that the
   * user has opened.
   */
  #expandedDueToFilter = false;

  constructor(
    section: StylePropertiesSection,
    property: CSSProperty,
    {inherited = false, overloaded = false, newProperty = false}: RowOptions,
  ) {
    const isShorthand = property.getLonghandProperties().length > 0;
    // The page makes up the names of custom properties, so they all share one identifier here.
    super('', isShorthand, property.name.startsWith('--') ? 'custom-property' : property.name);
    this.#section = section;
    this.property = property;
    this.isShorthand = isShorthand;
    this.newProperty = newProperty;
    this.writer = new DeclarationWriter(this, !newProperty);
    this.#inherited = inherited;
    this.#overloaded = overloaded;
    this.selectable = false;

    const item = this.listItemElement;
    item.addEventListener('mousedown', event => this.#onPress(event));
    item.addEventListener('mouseup', event => this.#onMouseUp(event));
    // Clicks on anything inside the row stop here. Only those on the bare row go on to the tree.
    item.addEventListener('click', event => event.target !== item && event.consume());
    item.addEventListener('contextmenu', event => showDeclarationMenu(event, this));
  }

  section(): StylePropertiesSection {
    return this.#section;
  }

  parentPane(): StylesSidebarPane {
    return this.#section.parentPane;
  }

  matchedStyles(): CSSMatchedStyles {
    return this.#section.matchedStyles;
  }

  node(): DOMNode | null {
    return this.parentPane().node();
  }

  /** Declared on an ancestor, from which it is not inherited. */
  inherited(): boolean {
    return this.#inherited;
  }

  overloaded(): boolean {
    return this.#overloaded;
  }

  isLonghand(): boolean {
    // Depends on the parent, so it is false until the row has been appended to its shorthand.
    return this.parent instanceof StylePropertyTreeElement;
  }

  editable(): boolean {
    // A style without a range has no place in a sheet to write to, and a longhand row has no text
    // of its own there.
    return this.#section.editable && Boolean(this.property.ownerStyle.range) && !this.isLonghand();
  }

  /** The declaration as the row shows it, with what the swatches have changed. */
  renderedPropertyText(): string {
    return `${this.nameElement.textContent}: ${renderedText(this.valueElement)}`;
  }

  // Rendering

  override onattach(): void {
    this.updateTitle();
  }

  updateTitle(): void {
    const {property, listItemElement: item} = this;
    const matchedStyles = this.matchedStyles();
    const {computedStyles, nestingLevel} = this.#section;
    // The nodes of the last rendering are about to go, so what refers to them is reset first. If
    // the old hint were still remembered, updateAuthoringHint would take it for unchanged and the
    // new row would lack its icon.
    this.#tooltipCounts.clear();
    this.#checkbox = null;
    this.#hint = null;
    const parsed = property.parsedOk && property.value ? property.parseValue(matchedStyles, computedStyles) : null;
    // Kept for comparison in refreshIfComputedValueChanged. For "color: red" this is null, as no
    // variable can change it.
    this.#lastComputedValue = /var\(/.test(property.value) ? (parsed?.getComputedPropertyValueText() ?? null) : null;
    this.valueElement = Renderer.renderValueElement(
      property,
      parsed,
      getPropertyRenderers(property.ownerStyle, this.parentPane(), matchedStyles, this, computedStyles),
    );
    this.nameElement = Renderer.renderNameElement(property.name);
    this.#attachNameTooltip();

    item.replaceChildren();
    if (!property.parsedOk) {
      item.append(this.#createExclamationMark());
    } else if (!this.isLonghand()) {
      item.append((this.#checkbox = this.#createCheckbox()));
    }
    // With a nesting level of 1, two indents precede the name. For a disabled declaration a
    // comment opens here as well, and it is closed after the semicolon.
    item.append(
      clipboardOnly(editorIndent().repeat(nestingLevel + 1) + (property.disabled ? '/* ' : '')),
      this.nameElement,
    );
    // A value that starts on a new line gets no blank after the colon, where it would trail at the
    // end of the line.
    item.createChild('span', 'styles-name-value-separator').textContent =
      this.valueElement.firstChild?.nodeName === 'BR' ? ':' : ': ';
    if (this.isShorthand) {
      this.#expandElement = item.appendChild(
        Icon.create(this.expanded ? 'triangle-down' : 'triangle-right', 'expand-icon'),
      );
      this.#expandElement.setAttribute('jslog', `${VisualLogging.expand().track({click: true})}`);
    }
    item.append(this.valueElement);
    item.createChild('span', 'styles-semicolon').textContent = ';';
    if (property.disabled) {
      item.append(clipboardOnly(' */'));
    }
    // These need the finished row: the state is also shown by the checkbox, and the hint is
    // appended behind the semicolon.
    this.updateState();
    this.updateAuthoringHint();
    this.updateFilter();
  }

  /** Renders again when a variable in the value has changed. */
  refreshIfComputedValueChanged(): void {
    // Drawing the row again during an edit would remove the element being typed in.
    if (this.#lastComputedValue === null || this.listItemElement.classList.contains('child-editing')) {
      return;
    }
    if (
      this.#lastComputedValue !==
      this.property.parseValue(this.matchedStyles(), this.#section.computedStyles)?.getComputedPropertyValueText()
    ) {
      // This also stores the new computed text, so the next call compares with that. The longhands
      // come from the same value and have to be made again, which onpopulate does only when there
      // are no child rows.
      this.updateTitle();
      this.invalidateChildren();
    }
  }

  updateOverloaded(): void {
    // A longhand is judged together with its shorthand, any other row by the section alone.
    this.#overloaded = this.isLonghand()
      ? this.#isLonghandOverloaded(this.property)
      : this.#section.isPropertyOverloaded(this.property);
    this.updateState();
  }

  /** Shows whether the declaration applies. */
  updateState(): void {
    const {property} = this;
    const isInvalid = !property.parsedOk;
    // The keys are the CSS classes of the row. "color: rd" gets both not-parsed-ok and
    // invalid-property-value; "colr: red" doesn't get the latter, because the name itself is
    // unknown.
    const states = {
      implicit: this.isLonghand() && property.ownerStyle.isPropertyImplicit(property.name),
      inherited: this.#inherited,
      overloaded: this.#overloaded,
      disabled: property.disabled,
      inactive: !property.activeInStyle(),
      'not-parsed-ok': isInvalid,
      'has-ignorable-error': isInvalid && ignoreErrorsForProperty(property),
      'invalid-property-value': isInvalid && cssMetadata().isCSSPropertyName(property.name),
    };
    for (const [name, isSet] of Object.entries(states)) {
      this.listItemElement.classList.toggle(name, isSet);
    }
    // The property may have been replaced since the checkbox was created.
    if (this.#checkbox) {
      this.#checkbox.checked = !property.disabled;
    }
  }

  #createCheckbox(): HTMLInputElement {
    const {name, value, disabled} = this.property;
    const checkbox = document.createElement('input');
    checkbox.type = 'checkbox';
    checkbox.className = 'enabled-button small';
    checkbox.checked = !disabled;
    checkbox.tabIndex = -1;
    checkbox.ariaLabel = `${name} ${value}`;
    checkbox.setAttribute('jslog', `${VisualLogging.toggle().track({click: true})}`);
    checkbox.addEventListener('mousedown', event => {
      // If this reached the row, its own handler would record the press a second time, without the
      // checkbox part, and the release would no longer count for the checkbox.
      event.consume();
      this.#onPress(event, CHECKBOX);
    });
    // One press must toggle once. The mouseup handler acts only if the pressed element has left
    // the document; otherwise the click handler does.
    checkbox.addEventListener('mouseup', event => {
      // If the row was drawn anew meanwhile, the browser reports no click.
      if (this.#wasPressed(event, CHECKBOX) && !this.parentPane().rowPress?.target.isConnected) {
        void this.toggleDisabled();
      }
    });
    checkbox.addEventListener('click', event => {
      // The box doesn't flip by itself. updateState sets it from the declaration.
      event.consume(true);
      void this.toggleDisabled();
    });
    return checkbox;
  }

  #createExclamationMark(): HTMLElement {
    const {name, value} = this.property;
    const mark = Icon.create('warning-filled', 'exclamation-mark');
    const text = i18nString(
      cssMetadata().isCSSPropertyName(name) ? UIStrings.invalidPropertyValue : UIStrings.unknownPropertyName,
    );
    // A variable with a parser error explains it in a tooltip; any other declaration gets a plain
    // title.
    const parserError = this.parentPane().getVariableParserError(this.matchedStyles(), name);
    if (parserError) {
      this.attachTooltip(mark, 'property-warning', 'elements.invalid-property-decl-popover', () => parserError);
    } else {
      mark.title = text;
    }
    // For "color: rd" this gives "Invalid property value, property name: color, property value:
    // rd".
    this.property.setDisplayedStringForInvalidProperty(
      i18nString(UIStrings.invalidString, {PH1: text, PH2: name, PH3: value}),
    );
    return mark;
  }

  updateAuthoringHint(): void {
    const {name, parsedOk, disabled, ownerStyle} = this.property;
    const {computedStyles: styles, parentsComputedStyles: parentStyles} = this.#section;
    const node = this.node();
    const validator = cssRuleValidatorsMap.get(name);
    // Hints are worked out from computed styles, so there are none without these. SVG nodes and
    // declarations that are disabled or don't parse get none either.
    const applies =
      parsedOk && !disabled && node && !node.isSVGNode() && styles.size > 0 && this.#section.describesNode();
    const hint = applies
      ? validator?.getHint({
          property: name,
          styles,
          parentStyles,
          nodeName: node.localName().toLowerCase(),
          fontFaces: ownerStyle.cssModel().fontFaces(),
        })
      : null;
    // Also true if there was no hint and still is none. An unchanged hint keeps its icon, and is
    // not counted again in the metrics.
    if (hint?.getMessage() === this.#hint?.message) {
      return;
    }
    this.#hint?.element.remove();
    this.#hint = null;
    this.listItemElement.classList.toggle('inactive-property', Boolean(hint));
    if (hint && validator) {
      userMetrics.cssHintShown(validator.metric);
      const element = this.listItemElement.createChild('span', 'hint-wrapper');
      element.append(Icon.create('info', 'hint'));
      // A press on the icon must not reach the row, where its release would start an edit.
      element.addEventListener('mousedown', event => event.consume());
      this.attachTooltip(element, 'css-hint', 'elements.css-hint', () => new CSSHintDetailsView(hint));
      this.#hint = {element, message: hint.getMessage()};
    }
  }

  /** Whether the row is open without the filter's doing. */
  isOpened(): boolean {
    return this.expanded && !this.#expandedDueToFilter;
  }

  /** Returns whether the row matches. A shorthand is expanded while one of its longhands matches. */
  updateFilter(): boolean {
    const regex = this.parentPane().filterRegex();
    // Without a filter nothing matches, which is also how rows that the filter had opened get
    // closed again.
    const matches = ({name, value}: CSSProperty): boolean => Boolean(regex && (regex.test(name) || regex.test(value)));
    const longhandMatches = !this.isLonghand() && this.property.getLonghandProperties().some(matches);
    this.listItemElement.classList.toggle('filter-match', matches(this.property));
    // A row that is already open is left alone and not marked, so it stays open when the filter is
    // cleared.
    if (longhandMatches && !this.expanded) {
      this.expand();
      this.#expandedDueToFilter = true;
    } else if (!longhandMatches && this.#expandedDueToFilter) {
      this.collapse();
      this.#expandedDueToFilter = false;
    }
    // Comes after the expansion, which may have just created these rows.
    for (const child of this.children()) {
      (child as StylePropertyTreeElement).updateFilter();
    }
    return longhandMatches || matches(this.property);
  }

  // Tooltips

  /** The id stays the same when the row is rendered again, so an open tooltip stays open. */
  getTooltipId(kind: string): string {
    const count = this.#tooltipCounts.get(kind) ?? 0;
    this.#tooltipCounts.set(kind, count + 1);
    // The count starts at 0. For the second tooltip of a kind on the declaration "color" with
    // index 3, the id ends in "color-3", the kind and "1". It therefore depends on the tooltips of
    // a kind being requested in the same order each time.
    return `swatch-tooltip-${this.#section.sectionTooltipIdPrefix}-${this.property.name}-${this.property.index}-${kind}-${count}`;
  }

  attachTooltip(
    anchor: HTMLElement,
    kind: string,
    jslogContext: string,
    getContent: TooltipContent,
    useHotkey = false,
  ): void {
    // Checked when the content is requested rather than when the tooltip is attached, so an edit
    // begun in between counts.
    const unlessEditing = () => (this.parentPane().isEditingStyle ? null : getContent());
    attachLazyTooltip(
      anchor,
      this.listItemElement,
      {id: this.getTooltipId(kind), jslogContext, useHotkey},
      unlessEditing,
    );
  }

  /** The name of a function; where value tracing is on, it opens the trace of the call `text`. */
  getTracingTooltip(functionName: string, text: string, {property, tracing}: RenderingContext): Node | string {
    // Inside a trace the name stays plain, so that traces don't open further traces.
    if (!hostConfig.rorEzuvuCssValueTracing?.enabled || tracing || !property) {
      return functionName;
    }
    const anchor = span(functionName);
    anchor.className = 'tracing-anchor';
    anchor.tabIndex = -1;
    const createTrace = (): HTMLElement => {
      const {computedStyles, matchedStyles} = this.#section;
      const view = new CSSValueTraceView();
      // The renderers of the trace get null in place of this row, so they are not tied to it.
      view.showTrace(
        property,
        text,
        matchedStyles,
        computedStyles,
        getPropertyRenderers(property.ownerStyle, this.parentPane(), matchedStyles, null, computedStyles),
      );
      return view;
    };
    this.attachTooltip(anchor, `${functionName}-trace`, 'elements.css-value-trace', createTrace, true);
    return anchor;
  }

  #attachNameTooltip(): void {
    const {name, ownerStyle} = this.property;
    const matchedStyles = this.matchedStyles();
    if (name.startsWith('--')) {
      // The variable is computed when the tooltip asks for its content, not when the row is
      // rendered.
      this.attachTooltip(this.nameElement, 'custom-property-decl', 'elements.css-var', () =>
        this.parentPane().getVariablePopoverContents(
          matchedStyles,
          name,
          matchedStyles.computeCSSVariable(ownerStyle, name)?.value,
        ),
      );
      return;
    }
    this.attachTooltip(this.nameElement, 'property-doc', 'elements.css-property-doc', async () => {
      // The setting is read for each request, so switching it needs no new rendering. Without a
      // description there is no tooltip.
      const docs = documentationOnHoverSetting().get() ? await WebCustomData.findCssProperty(name) : undefined;
      return docs?.description ? new CSSPropertyDocsView(docs) : null;
    });
  }

  // Longhands

  override async onpopulate(): Promise<void> {
    // The rows are already there, and a second pass would add each longhand twice.
    if (this.childCount()) {
      return;
    }
    const shorthand = this.property;
    // Started here but awaited only after the loop, so the rows exist at once.
    // StylePropertyHighlighter relies on that when it expands a row and looks for a longhand right
    // away.
    const resolved = resolveLonghands(shorthand, this.matchedStyles(), this.#section.computedStyles);
    for (const longhand of shorthand.getLonghandProperties()) {
      const options = {
        inherited: this.#section.isPropertyInherited(longhand.name),
        overloaded: this.#isLonghandOverloaded(longhand),
      };
      this.appendChild(new StylePropertyTreeElement(this.#section, longhand, options));
    }
    // The rows were drawn before the values were resolved, so they are drawn again.
    if (await resolved) {
      for (const row of this.children()) {
        (row as StylePropertyTreeElement).updateTitle();
      }
    }
  }

  #isLonghandOverloaded({name}: CSSProperty): boolean {
    // Called on the shorthand while its rows are being made, and on a longhand row afterwards.
    const shorthand = this.isLonghand() ? (this.parent as StylePropertyTreeElement) : this;
    // Looked up by name, because the shorthand may have received a new property object since the
    // longhand row was made.
    const own = shorthand.property.getLonghandProperties().find(longhand => longhand.name === name);
    // An overloaded shorthand takes all its longhands with it. Otherwise a longhand counts as
    // overloaded if it is inactive in its own style or if the section says so.
    return shorthand.#overloaded || Boolean(own && (!own.activeInStyle() || this.#section.isPropertyOverloaded(own)));
  }

  override onexpand(): void {
    this.#expandElement?.setAttribute('name', 'triangle-down');
  }

  override oncollapse(): void {
    this.#expandElement?.setAttribute('name', 'triangle-right');
  }

  override ondblclick(): boolean {
    // Reports the double click as handled, so that the tree does nothing more with it.
    return true;
  }

  override isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    return event.target === this.#expandElement;
  }

  // Editing

  /** Identifies the declaration also after the pane has been built again. */
  #pressId(part: string): string {
    return `${this.#section.headerText()} ${this.property.name}${part}`;
  }

  #onPress({button, target}: MouseEvent, part = ''): void {
    // Only the main button, whose number is 0, counts as a press.
    if (button) {
      return;
    }
    const pane = this.parentPane();
    const id = this.#pressId(part);
    const onRelease = (release: Event): void => {
      pane.rowPress = {id, release, target: target as Element};
    };
    // Listening on the window in the capture phase makes this run before the mouseup handlers of
    // the row and the checkbox, which read the record. It also works if the row is replaced while
    // the button is down, as the record is on the pane.
    window.addEventListener('mouseup', onRelease, {capture: true, once: true});
  }

  #wasPressed(release: Event, part = ''): boolean {
    const {rowPress} = this.parentPane();
    // The same event object rules out the record of an earlier press, and the id rules out a press
    // on another declaration or on the other part of the row.
    return rowPress?.release === release && rowPress.id === this.#pressId(part);
  }

  #onMouseUp(event: MouseEvent): void {
    const item = this.listItemElement;
    const target = event.target as HTMLElement;
    // The press may have been on a control, or on another row that has moved since because it committed an edit.
    if (
      !this.#wasPressed(event) ||
      item.hasSelection() ||
      item.classList.contains('child-editing') ||
      target.closest('button:enabled')
    ) {
      return;
    }
    event.consume(true);
    // A press beside the text or on the triangle is used up here but starts no edit.
    if (target === item || target === this.#expandElement) {
      return;
    }
    // The semicolon belongs to the value. Anything else that gets here, such as the colon, edits
    // the name.
    const isValue = Boolean(target.closest('.value, .styles-semicolon'));
    const element = isValue ? this.valueElement : this.nameElement;
    if (KeyboardShortcut.eventHasCtrlEquivalentKey(event) && this.#section.navigable) {
      this.navigateToSource(element);
      return;
    }
    VisualLogging.logClick(element, event);
    this.#startEditing(!isValue);
  }

  startEditingName(): void {
    this.#startEditing(true);
  }

  startEditingValue(): void {
    this.#startEditing(false);
  }

  #startEditing(isName: boolean): void {
    // Without a tree outline the row has been taken out of the tree, and an editor in it would not
    // be seen.
    if (!this.editable() || !this.treeOutline || this.listItemElement.classList.contains('child-editing')) {
      return;
    }
    // Has to come before the editor is created, which a rebuild would throw away along with the
    // row. The row found afterwards goes through this method from the start.
    if (this.#postpone(row => row.#startEditing(isName))) {
      return;
    }
    // Tooltips that are already open sit inside the row and would stay there during the edit.
    for (const tooltip of this.listItemElement.querySelectorAll('rorezuvu-tooltip')) {
      tooltip.remove();
    }
    new DeclarationEditor(this, isName);
  }

  /** Returns whether an edit has to wait for a rebuild. It then begins in the row that shows the same declaration. */
  #postpone(begin: (row: StylePropertyTreeElement) => void): boolean {
    // The index and the place are taken now, because the rebuild replaces the rows. A new
    // declaration can't be found again, as the sheet doesn't have it, so a blank row is added at
    // the same index. If no row is found, the action is dropped.
    const index = this.#section.rows().indexOf(this);
    const findIn = this.rememberPlace();
    return this.parentPane().edits.postpone(this.#section, section => {
      const row = this.newProperty ? section.addNewBlankProperty(index) : findIn(section);
      if (row) {
        begin(row);
      }
    });
  }

  /** The next declaration that can be edited. */
  nextRow(): StylePropertyTreeElement | undefined {
    const rows = this.#section.rows();
    // After the last row this is undefined. For a row that is not in the list, indexOf gives -1
    // and the search starts at the first row.
    return rows.slice(rows.indexOf(this) + 1).find(each => !each.inherited());
  }

  /**
   * To be called before a rebuild. The result finds the row that shows the same declaration, if that can be told. Several
   * declarations of one name are told apart by their order, or by their values if one has been added or removed.
   */
  rememberPlace(): (section: StylePropertiesSection | undefined) => StylePropertyTreeElement | undefined {
    // Without a value, the declaration is not in its style, and has no name there.
    const name = this.property.name || this.nameElement.textContent;
    const {value} = this.property;
    const findAlike = (section?: StylePropertiesSection): StylePropertyTreeElement[] =>
      section?.rows().filter(each => each === this || each.property.name === name) ?? [];
    const earlier = findAlike(this.#section);
    return section => {
      const later = findAlike(section);
      // Take "color: red; color: blue" and a call on the second row. If there are two colors
      // later, the second is returned; if there are three, the first one whose value is blue.
      return later.length === earlier.length
        ? later[earlier.indexOf(this)]
        : later.find(({property}) => property.value === value);
    };
  }

  /** Whether the page no longer has the style, because it has reloaded, or made the element or the style sheet anew. */
  isOutdated(): boolean {
    const {ownerStyle: style} = this.property;
    return style.type === 'Inline'
      ? !this.matchedStyles().nodeForStyle(style)?.isRegistered()
      : !style.cssModel().styleSheetHeaderForId(style.styleSheetId!);
  }

  /**
   * The same declaration in the new page, element or style sheet. If its rule hasn't got it, a new row with what was typed so
   * far, unless the user `hasChanged` nothing.
   */
  async findSuccessor(hasChanged = true): Promise<StylePropertyTreeElement | undefined> {
    // Text, index and place are read before the wait, during which the section may change.
    const typed = [this.nameElement, this.valueElement].map(({textContent}) => textContent);
    const index = this.#section.rows().indexOf(this);
    const findIn = this.rememberPlace();
    const section = await this.parentPane().edits.findSuccessor(this.#section);
    // The new section may be shorter. For index 5 and three rows, the new row goes to index 3, the
    // end.
    const addRow = () => section?.addNewBlankProperty(Math.min(index, section.rows().length));
    const row = findIn(section) ?? (hasChanged ? addRow() : undefined);
    // The typed text goes only into a blank row. A declaration that was found keeps its own.
    if (row?.newProperty) {
      row.nameElement.textContent = typed[0];
      row.valueElement.textContent = typed[1];
    }
    return row;
  }

  /** A major change is one undo step; a minor one is a preview that the next major one includes. */
  applyStyleText(text: string, majorChange: boolean): Promise<void> {
    return this.writer.apply(text, majorChange);
  }

  beginPopoverEdit(): void {
    // Tooltips of the rows stay empty while this is set, so each call needs a matching
    // endPopoverEdit. The source is revealed without the focus, which the popover needs.
    this.parentPane().setEditingStyle(true);
    this.navigateToSource(this.valueElement, true);
  }

  /** Keeps the previews of a popover editor or takes them back. Without a change nothing is written. */
  endPopoverEdit(commit: boolean): void {
    this.parentPane().setEditingStyle(false);
    if (this.writer.isDirty()) {
      void (commit ? this.#commitRendered() : this.writer.restore());
    }
  }

  async #commitRendered(): Promise<void> {
    // Must be read before the search for a successor, whose row doesn't show what the swatches
    // have changed here.
    const text = this.renderedPropertyText();
    const row = this.isOutdated() ? await this.findSuccessor() : this;
    await row?.applyStyleText(text, true);
  }

  /** Each call reverses what the earlier ones leave. */
  async toggleDisabled(): Promise<void> {
    if (!this.editable() || this.#postpone(row => void row.toggleDisabled())) {
      return;
    }
    if (this.isOutdated()) {
      // No blank row is added here: if the new style lacks the declaration, there is nothing to
      // toggle. The successor checks for itself whether it is editable or has to wait.
      await (await this.findSuccessor(false))?.toggleDisabled();
    } else {
      await this.writer.toggle();
    }
  }

  navigateToSource(element: Element, omitFocus = false): void {
    // The name element leads to the position of the name in the source, any other element to that
    // of the value. Without a location nothing happens.
    const location =
      this.#section.navigable &&
      CSSWorkspaceBinding.instance().propertyRawLocation(this.property, element === this.nameElement);
    if (location) {
      revealSource(location, omitFocus);
    }
  }
}

/*
 * Adapts the ordinary section to styles that differ from a plain rule of the node's cascade: a
 * rule not yet in its sheet, at-rules, and styles of pseudo-elements. The variants override hooks
 * of the base class for the heading, its editing, the origin or the rows, and leave the rest to
 * it. Those for at-rules share a base that switches off inheritance and overriding. The blank
 * section changes state: it starts on a dummy rule and takes over the real one when its selector
 * is committed.
 */
import type {CSSFunctionRule, CSSNestedStyle} from '#core/sdk/css/CSSFunctionRule.ts';
import type {CSSKeyframeRule} from '#core/sdk/css/CSSKeyframeRule.ts';
import type {CSSPositionTryRule} from '#core/sdk/css/CSSPositionTryRule.ts';
import {CSSPropertyRule} from '#core/sdk/css/CSSPropertyRule.ts';
import type {CSSRegisteredProperty} from '#core/sdk/css/CSSRegisteredProperty.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {createClosingBrace, createQueryLine} from './ancestorRules.ts';
import {clipboardOnly, editorIndent} from './cssText.ts';
import {cssLocation} from './ruleOrigin.ts';
import {type SectionContext, StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

/** The section of a rule that is being added. Once its selector is committed it is an ordinary section. */
export class BlankStylePropertiesSection extends StylePropertiesSection {
  readonly #header: CSSStyleSheetHeader;
  /**
   * Where the text is inserted, including the line breaks before the rule; the rule itself starts
   * at `actualRuleLocation()`.
   */
  readonly #location: TextRange;
  /**
   * The rule directly before this one, which shares its surrounding at-rules; null if that isn't
   * certain.
   */
  readonly #neighbour: CSSStyleRule | null;
  #isBlank = true;

  constructor(
    context: SectionContext,
    selector: string,
    header: CSSStyleSheetHeader,
    location: TextRange,
    insertAfter: CSSStyleDeclaration,
  ) {
    // The dummy rule only gives the base class a style to work with until `setHeaderText` puts the
    // real one in its place.
    super(context, CSSStyleRule.createDummyRule(header.cssModel(), selector).style);
    this.#header = header;
    this.#location = location;
    // The allowed gap of one column leaves room for the closing brace: a style that ends at column
    // 20 fits a location at column 21 of the same line, but not at 22.
    const {parentRule, range} = insertAfter;
    // Only a rule right after its neighbour lies in the same at-rules. Bare nested declarations have no brace of their own.
    const isAdjacent =
      insertAfter.styleSheetId === header.id &&
      range?.endLine === location.startLine &&
      location.startColumn - range.endColumn <= 1;
    this.#neighbour =
      isAdjacent && parentRule instanceof CSSStyleRule && parentRule.selectors.length ? parentRule : null;
  }

  /**
   * At the very start of a sheet there is nothing to keep a distance from.
   */
  rulePrefix(): string {
    return this.#location.startLine || this.#location.startColumn ? '\n\n' : '';
  }

  actualRuleLocation(): TextRange {
    return this.rulePrefix() ? TextRange.createFromLocation(this.#location.startLine + 2, 0) : this.#location;
  }

  override isBlank(): boolean {
    return this.#isBlank;
  }

  /**
   * The held header may outlive its sheet, so the model is asked by id.
   */
  override hasSheet(): boolean {
    return this.#header.cssModel().styleSheetHeaderForId(this.#header.id) !== null;
  }

  /**
   * The dummy rule knows no at-rules around it, so the neighbour's are used. It still takes
   * precedence once the real rule exists.
   */
  protected override ruleForAncestors(): CSSStyleRule | null {
    return this.#neighbour ?? super.ruleForAncestors();
  }

  protected override createOriginNode(): Node {
    return this.#isBlank
      ? this.parentPane.linkifier.linkifyCSSLocation(cssLocation(this.#header, this.actualRuleLocation()))
      : super.createOriginNode();
  }

  override async setHeaderText(text: string): Promise<boolean> {
    if (!this.#isBlank) {
      return await super.setHeaderText(text);
    }
    const rule = await this.#header
      .cssModel()
      .addRule(this.#header.id, `${this.rulePrefix()}${text} {}`, this.#location);
    // The section stays blank, so another selector can be committed later.
    if (!rule) {
      return false;
    }
    // The style and the flag change first, so that the steps below work on the real rule and
    // `createOriginNode` takes the path of an ordinary section.
    this.styleInternal = rule.style;
    this.#isBlank = false;
    await this.matchedStyles.addNewRule(rule, this.matchedStyles.node());
    this.markIfUnmatched(rule);
    this.updateRuleOrigin();
    return true;
  }

  override headerEditingCancelled(): void {
    // Nothing has been written to the sheet yet, so dropping the section is enough.
    if (this.#isBlank) {
      this.parentPane.removeSection(this);
    } else {
      super.headerEditingCancelled();
    }
  }

  /** The shown cascade doesn't contain the new rule. A new one tells what its declarations override. */
  override refreshUpdate(row: StylePropertyTreeElement): void {
    super.refreshUpdate(row);
    // A rule marked `no-affect` doesn't apply to the node, so its declarations override nothing
    // that the other sections would have to show.
    if (!this.propertiesTreeOutline.element.classList.contains('no-affect')) {
      this.parentPane.rebuildWhenIdle();
    }
  }
}

/** A block outside the cascade: its declarations are never inherited or overridden. */
class AtRuleSection extends StylePropertiesSection {
  constructor(context: SectionContext, style: CSSStyleDeclaration, selectorClass: string) {
    super(context, style);
    // This replaces the classes that the element had, rather than adding one.
    this.header.selectorElement.className = selectorClass;
  }

  override describesNode(): boolean {
    return false;
  }

  override isPropertyInherited(): boolean {
    return false;
  }

  override isPropertyOverloaded(): boolean {
    return false;
  }

  override highlight(): void {}
}

export class KeyframePropertiesSection extends AtRuleSection {
  readonly #rule: CSSKeyframeRule;

  constructor(context: SectionContext, rule: CSSKeyframeRule) {
    super(context, rule.style, 'keyframe-key');
    this.#rule = rule;
  }

  override headerText(): string {
    return this.#rule.key().text;
  }

  /**
   * A key without a range has no place in a sheet where new text could be written.
   */
  override hasEditableHeader(): boolean {
    return Boolean(this.#rule.key().range);
  }

  override setHeaderText(text: string): Promise<boolean> {
    return this.#rule.setKeyText(text);
  }
}

export class RegisteredPropertiesSection extends AtRuleSection {
  readonly #name: string;

  constructor(context: SectionContext, registration: CSSRegisteredProperty) {
    super(context, registration.style(), 'property-registration-key');
    this.#name = registration.propertyName();
  }

  override headerText(): string {
    return this.#name;
  }

  /**
   * A property registered by script has no parent rule and can't be renamed here. The check also
   * covers the cast in `setHeaderText`, which needs a `CSSPropertyRule`.
   */
  override hasEditableHeader(): boolean {
    const rule = this.style().parentRule;
    return rule instanceof CSSPropertyRule && Boolean(rule.propertyName().range);
  }

  override async setHeaderText(text: string): Promise<boolean> {
    const isAccepted = await (this.style().parentRule as CSSPropertyRule).setPropertyName(text);
    // `#name` is read once in the constructor, so this section would go on showing the old name.
    if (isAccepted) {
      this.parentPane.forceUpdate();
    }
    return isAccepted;
  }

  protected override createOriginNode(): Node {
    return this.style().parentRule ? super.createOriginNode() : document.createTextNode('CSS.registerProperty');
  }
}

export class FunctionRuleSection extends AtRuleSection {
  readonly #rule: CSSFunctionRule;

  constructor(context: SectionContext, rule: CSSFunctionRule) {
    super(context, rule.style, 'function-key');
    this.#rule = rule;
  }

  override headerText(): string {
    return `${this.#rule.functionName().text}(${this.#rule.parameters().join(', ')})`;
  }

  /**
   * The body of a function can nest conditions, so the rows come from the rule's children and not
   * from a single style.
   */
  protected override populate(): void {
    this.#addChildren(this.#rule.children(), this.propertiesTreeOutline.rootElement());
  }

  #addChildren(children: CSSNestedStyle[], parent: TreeElement): void {
    for (const child of children) {
      if ('style' in child) {
        this.populateStyle(child.style, parent);
        continue;
      }
      const line = createQueryLine(
        this,
        'media' in child ? child.media : 'container' in child ? child.container : child.supports,
      );
      // A query that gets no line still has its children shown, one level further up.
      if (!line) {
        this.#addChildren(child.children, parent);
        continue;
      }
      // Both rows go into `parent` and the children into the opening row, so the closing brace
      // ends up below them.
      const [opening, closing] = [line, createClosingBrace(0)].map(content => {
        const row = new TreeElement(content, content === line);
        row.selectable = false;
        row.listItemElement.classList.add('css-function-inline-block');
        parent.appendChild(row);
        return row;
      });
      opening.setCollapsible(false);
      // Raised before the braces are indented and the children added, and lowered afterwards.
      // Starting from 0, the braces of a query within a query get two indents, which only the
      // clipboard sees.
      this.nestingLevel++;
      for (const row of [opening, closing]) {
        row.listItemElement.prepend(clipboardOnly(editorIndent().repeat(this.nestingLevel)));
      }
      this.#addChildren(child.children, opening);
      this.nestingLevel--;
    }
  }
}

export class FontPaletteValuesRuleSection extends AtRuleSection {
  constructor(context: SectionContext, style: CSSStyleDeclaration) {
    super(context, style, 'font-palette-values-key');
  }
}

export class PositionTryRuleSection extends AtRuleSection {
  constructor(context: SectionContext, rule: CSSPositionTryRule) {
    super(context, rule.style, 'position-try-values-key');
    // An inactive rule gets the same mark as a rule that doesn't apply to the node.
    this.propertiesTreeOutline.element.classList.toggle('no-affect', !rule.active());
  }
}

/** A style of a pseudo-element or a highlight. Highlights inherit every property. */
export class HighlightPseudoStylePropertiesSection extends StylePropertiesSection {
  override isPropertyInherited(): boolean {
    return false;
  }

  override describesNode(): boolean {
    return false;
  }
}

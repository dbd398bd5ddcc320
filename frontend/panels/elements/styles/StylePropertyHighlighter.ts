/*
 * Looks up blocks, sections and declaration rows in the Styles pane and flashes what it finds. The
 * two searches that end at a row first make sure that the row has been drawn, then hand it to
 * #flashRow, which sees to the filter and the focus. The searches for a block or a section flash
 * its element directly. The pane is the only state kept between calls.
 */
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';

/** Finds a declaration, a section or a block in the Styles pane, brings it into view and flashes it. */
export class StylePropertyHighlighter {
  readonly #pane: StylesSidebarPane;

  constructor(pane: StylesSidebarPane) {
    this.#pane = pane;
  }

  /**
   * Returns whether the declaration is shown. One from another fetch of the cascade is found by its position in the
   * sheet.
   */
  highlightProperty(property: CSSProperty): boolean {
    const {ownerStyle} = property;
    // A style without a range matches by identity alone, so two such styles of one sheet are not
    // confused.
    const isSameStyle = (style: CSSStyleDeclaration): boolean =>
      style === ownerStyle ||
      (style.cssModel() === ownerStyle.cssModel() &&
        style.styleSheetId === ownerStyle.styleSheetId &&
        Boolean(ownerStyle.range && style.range?.equal(ownerStyle.range)));
    const section = this.#pane.allSections().find(each => isSameStyle(each.style()));
    // A longhand that a shorthand sets is not a leading property itself. With "margin: 0; margin:
    // 4px", margin-top leads to the second margin.
    const written =
      ownerStyle.leadingProperties().find(each => each === property) ??
      ownerStyle
        .leadingProperties()
        .findLast(each => !each.disabled && each.getLonghandProperties().some(({name}) => name === property.name));
    if (!section || !written) {
      return false;
    }
    const find = () => section.rows().find(row => row.property.index === written.index);
    if (!find()) {
      section.showAllItems();
    }
    const row = find();
    // Expanding creates the longhand rows before onpopulate first awaits, so the lookup below can
    // already find them.
    if (written !== property) {
      row?.expand();
    }
    return this.#flashRow(
      section,
      row && (section.rows(row).find(longhand => longhand.property.name === property.name) ?? row),
    );
  }

  findAndHighlightSectionBlock(blockName: string): void {
    const title = this.#pane.getSectionBlockByName(blockName)?.titleElement();
    if (title) {
      PanelUtils.highlightElement(title);
    }
  }

  findAndHighlightSection(sectionName: string, blockName: string): void {
    const block = this.#pane.getSectionBlockByName(blockName);
    const section = block?.sections.find(each => each.headerText() === sectionName);
    if (block && section) {
      block.expand(true);
      PanelUtils.highlightElement(section.element);
    }
  }

  /** Flashes the first active row of that name. Returns whether there is one. */
  findAndHighlightPropertyName(propertyName: string, sectionName?: string, blockName?: string): boolean {
    const block = blockName ? this.#pane.getSectionBlockByName(blockName) : undefined;
    // Without a block name, or with one the pane doesn't know, the search covers the whole pane.
    for (const section of block?.sections ?? this.#pane.allSections()) {
      if ((sectionName && section.headerText() !== sectionName) || !section.style().hasActiveProperty(propertyName)) {
        continue;
      }
      block?.expand(true);
      section.showAllItems();
      // The active declaration of this section may still be overloaded by another one. The loop
      // then goes on.
      if (
        this.#flashRow(
          section,
          section.allRows().find(row => row.property.name === propertyName && !row.overloaded()),
        )
      ) {
        return true;
      }
    }
    return false;
  }

  #flashRow(section: StylePropertiesSection, row: StylePropertyTreeElement | undefined): boolean {
    if (row) {
      if (!section.isVisible()) {
        this.#pane.clearFilter();
      }
      // Focusing the section must not scroll to it, as the row may be far from its top.
      section.element.focus({preventScroll: true});
      PanelUtils.highlightElement(row.listItemElement);
    }
    return Boolean(row);
  }
}

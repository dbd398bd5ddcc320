/*
 * Draws the selector line of a section and edits, in place, both the selector and the conditions
 * of the at-rules around it. Rendering gives each selector its own element, marks those that match
 * and attaches specificity tooltips. Both kinds of editing go through one private method that
 * opens the editor, hands the trimmed text to a commit callback and opens the editor again if the
 * text is refused. The pane's editing flag is set while an editor is open and cleared before the
 * commit begins, and the commit of a selector relies on that order.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {collapseWhitespace} from '#core/platform/StringUtilities.ts';
import {CSSContainerQuery} from '#core/sdk/css/CSSContainerQuery.ts';
import type {CSSQuery} from '#core/sdk/css/CSSQuery.ts';
import {CSSScope} from '#core/sdk/css/CSSScope.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import {CSSSupports} from '#core/sdk/css/CSSSupports.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {span} from '#panels/elements/values/Renderer.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Config as EditingConfig, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {attachLazyTooltip} from './lazyTooltip.ts';
import {cssLocation, revealSource, ruleLocation} from './ruleOrigin.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';

const UIStrings = {
  cssSelector: '`CSS` selector',
  /** @example {(0,1,0)} PH1 */
  specificity: 'Specificity: {PH1}',
  refused: 'The browser doesn’t accept this text',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/SectionHeader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Shared by the headers of all sections, so that no two tooltips get the same id.
 */
let tooltipCount = 0;

/** The line above the declarations of a section, and the editing of that line and of the at-rules around it. */
export class SectionHeader {
  readonly element = document.createElement('div');
  readonly selectorElement = this.element.createChild('span', 'selector');
  readonly #section: StylePropertiesSection;
  readonly #openBrace = this.element.createChild('span', 'sidebar-pane-open-brace');
  readonly #tooltips = this.element.createChild('span', 'specificity-tooltips');
  /** Shown beside a text that the page has refused. */
  #refusalMark: HTMLElement | null = null;

  constructor(section: StylePropertiesSection) {
    this.#section = section;
    this.element.className = 'styles-section-title selector-container';
    const selector = this.selectorElement;
    selector.ariaLabel = i18nString(UIStrings.cssSelector);
    selector.setAttribute('jslog', `${VisualLogging.cssRuleHeader('selector').track({click: true, change: true})}`);
    selector.addEventListener('click', event => this.handleSelectorClick(event));
    let hoverTimer: number | undefined;
    // The highlight waits 300 ms, so a pointer that merely passes over the selector doesn't light
    // up the page. Leaving cancels a waiting highlight and hides one that is already shown.
    selector.addEventListener('mouseenter', () => {
      hoverTimer = window.setTimeout(() => section.highlight(), 300);
    });
    selector.addEventListener('mouseleave', () => {
      window.clearTimeout(hoverTimer);
      OverlayModel.hideDOMNodeHighlight();
    });
  }

  /** A block of bare declarations nested in an at-rule has no line of its own. */
  isHidden(): boolean {
    return this.#section.style().parentRule instanceof CSSStyleRule && !this.#section.headerText();
  }

  render(): void {
    // Rendering replaces the content of this element, which would throw away what the user is
    // typing.
    if (isBeingEdited(this.selectorElement)) {
      return;
    }
    const section = this.#section;
    const rule = section.style().parentRule;
    const text = section.headerText();
    this.element.classList.toggle('hidden', this.isHidden());
    this.#openBrace.textContent = text ? ' {' : '{';
    this.#tooltips.replaceChildren();
    if (!(rule instanceof CSSStyleRule)) {
      this.selectorElement.textContent = text;
      return;
    }
    const matching = section.matchedStyles.getMatchingSelectors(rule);
    const filter = section.parentPane.filterRegex();
    this.selectorElement.replaceChildren();
    // The index is the selector's position in the rule, which is what the list of matching
    // selectors holds. The commas are added as plain text, so the child elements have the same
    // positions, and a Ctrl-click relies on this to find the selector's range.
    for (const [index, {text, specificity}] of rule.selectors.entries()) {
      const element = span(text);
      element.className = 'simple-selector';
      element.classList.toggle('selector-matches', matching.includes(index));
      element.classList.toggle('filter-match', Boolean(filter?.test(text)));
      this.selectorElement.append(...(index ? [', ', element] : [element]));
      if (specificity) {
        const options = {
          id: `specificity-tooltip-${tooltipCount++}`,
          jslogContext: 'elements.css-selector-specificity',
        };
        const {a, b, c} = specificity;
        attachLazyTooltip(element, this.#tooltips, options, () =>
          span(i18nString(UIStrings.specificity, {PH1: `(${a},${b},${c})`})),
        );
      }
    }
  }

  handleSelectorClick(event: MouseEvent): void {
    const section = this.#section;
    const rule = section.style().parentRule;
    if (KeyboardShortcut.eventHasCtrlEquivalentKey(event) && section.navigable) {
      // With "a, b", a click on "b" gives index 1 and leads to that selector. A click on the comma
      // hits the selector element itself, gives -1 and so falls back to the location of the whole
      // rule.
      const index = [...this.selectorElement.children].indexOf(event.target as Element);
      const range = rule instanceof CSSStyleRule ? rule.selectors[index]?.range : null;
      // A click that ends the selection of some text doesn't open the editor, so the text can
      // still be copied.
      revealSource(range ? cssLocation(rule!.header()!, range) : ruleLocation(rule));
    } else if (section.editable && !section.element.hasSelection() && !isBeingEdited(this.selectorElement)) {
      this.moveInto('forward');
    }
    event.consume(true);
  }

  /** Edits the header if it is editable; otherwise moves on to the next field in that direction. */
  moveInto(direction: 'forward' | 'backward'): void {
    if (this.#section.hasEditableHeader() && !this.isHidden()) {
      this.startEditingSelector();
    } else {
      this.moveEditorFromSelector(direction);
    }
  }

  startEditingSelector(): void {
    const section = this.#section;
    // While an undo or redo is being shown, this section is about to be replaced. The edit then
    // begins in the header of its successor, and nothing more may happen here.
    if (!section.isBlank() && section.parentPane.edits.postpone(section, ({header}) => header.startEditingSelector())) {
      return;
    }
    const element = this.selectorElement;
    const oldText = collapseWhitespace(element.textContent).trim();
    element.scrollIntoView({block: 'nearest'});
    // Replaces the element for each selector by one plain text to edit. The tooltips are emptied
    // with them, since the elements they belong to are gone; rendering brings both back.
    element.textContent = oldText;
    this.#tooltips.replaceChildren();
    const commit = async (text: string, direction: string): Promise<boolean> => {
      // An unchanged text needs no write, except in a blank section: its rule is still being
      // added, so even the suggested selector has to be passed on.
      if (text !== oldText || section.isBlank()) {
        let isAccepted = false;
        await section.parentPane.runUserOperation(async () => {
          isAccepted = await section.setHeaderText(text);
        });
        section.parentPane.refreshUpdate(section);
        if (!isAccepted) {
          return false;
        }
      }
      this.render();
      // During the wait the section may have been taken out of the page, or the user may have
      // begun another edit. Moving on would then pull the focus away from there.
      if (section.element.isConnected && !section.parentPane.isEditingStyle) {
        this.moveEditorFromSelector(direction);
      }
      return true;
    };
    this.#edit(element, commit, () => section.headerEditingCancelled());
  }

  moveEditorFromSelector(direction: string): void {
    const section = this.#section;
    if (direction === 'forward') {
      // Forward leads to the first row that isn't marked as inherited, or to a new empty one.
      // Backward adds an empty row at the end of the nearest editable section above. With another
      // direction the focus stays where it is.
      (section.rows().find(row => !row.inherited()) ?? section.addNewBlankProperty()).startEditingName();
    } else if (direction === 'backward') {
      section.editableSibling(false)?.addNewBlankProperty().startEditingName();
    }
  }

  handleQueryRuleClick(query: CSSQuery, event: MouseEvent): void {
    const section = this.#section;
    const element = event.currentTarget as HTMLElement;
    event.consume(true);
    if (KeyboardShortcut.eventHasCtrlEquivalentKey(event) && section.navigable) {
      revealSource(query.rawLocation());
      return;
    }
    if (!section.editable || isBeingEdited(element)) {
      return;
    }
    const oldText = element.textContent;
    // Reads the query when called, not when the editing starts, so the same function serves after
    // a commit and after a cancel.
    const showText = (): void => {
      element.textContent = query.text;
    };
    const write = async (text: string): Promise<boolean> => {
      const isAccepted = await setQueryText(query, text);
      if (isAccepted) {
        // The condition helps decide which rules apply, so the matches are computed anew before
        // the commit marks the unmatched rules.
        await section.matchedStyles.recomputeMatchingSelectors();
      }
      return isAccepted;
    };
    const commit = async (text: string): Promise<boolean> => {
      const isAccepted = text === oldText || (await section.changeStyle(() => write(text)));
      if (isAccepted) {
        showText();
        section.parentPane.markUnmatchedRules();
      }
      return isAccepted;
    };
    this.#edit(element, commit, showText);
  }

  /** `onCommit` returns whether the page has accepted the text. If not, the user can correct it. */
  #edit(
    element: HTMLElement,
    onCommit: (text: string, direction: string) => Promise<boolean>,
    onCancel: () => void,
  ): void {
    const pane = this.#section.parentPane;
    // Runs first on both ways out of the editor. The commit callback of the selector checks the
    // pane's editing flag before it moves on, and would stay put if the flag were still set from
    // this edit.
    const end = (): void => {
      element.getComponentSelection()?.removeAllRanges();
      pane.setEditingStyle(false);
      this.#refusalMark?.remove();
    };
    const commit = async (text: string, direction: string): Promise<void> => {
      if (await onCommit(text, direction)) {
        return;
      }
      // After a refusal the typed text comes back for correction only while the focus is still in
      // the section. If the user has gone elsewhere, the edit is dropped instead of taking the
      // focus back.
      if (!this.#section.element.hasFocus()) {
        onCancel();
        return;
      }
      element.textContent = text;
      this.#edit(element, onCommit, onCancel);
      // Opening the editor selects the whole text, and the next key would replace it. The caret
      // goes to the end so that the refused text can be corrected.
      element.getComponentSelection()?.collapseToEnd();
      this.#showRefusal(element);
    };
    const config = new EditingConfig(
      (_element, text, _oldText, _context, direction) => {
        end();
        // Keys are held from this moment, and the function that holdKeys returns runs once the
        // commit has settled. What the user types in between thus goes to the field that opens
        // next.
        void commit(text.trim(), direction).finally(holdKeys(this.#section.element));
      },
      () => {
        end();
        onCancel();
      },
    );
    // The editor restores the previous focus when it closes. That must be this section, whose keys then work.
    this.#section.element.focus({preventScroll: true});
    // The flag is set only if an editor has really opened, since only the end of an editor clears
    // it again.
    if (InplaceEditor.startEditing(element, config)) {
      pane.setEditingStyle(true);
      element.getComponentSelection()?.selectAllChildren(element);
    }
  }

  #showRefusal(element: HTMLElement): void {
    const message = i18nString(UIStrings.refused);
    this.#refusalMark = Icon.create('warning-filled', 'exclamation-mark');
    this.#refusalMark.title = message;
    element.parentElement?.append(this.#refusalMark);
    ARIAUtils.alert(message);
  }
}

async function setQueryText(query: CSSQuery, text: string): Promise<boolean> {
  const {cssModel, styleSheetId, range} = query;
  // Without a sheet and a range there is nowhere to write, which the caller treats like a refusal.
  if (!styleSheetId || !range) {
    return false;
  }
  // A query of none of these three kinds is written as a media query.
  const command =
    query instanceof CSSContainerQuery
      ? 'setContainerQueryText'
      : query instanceof CSSScope
        ? 'setScopeText'
        : query instanceof CSSSupports
          ? 'setSupportsText'
          : 'setMediaText';
  return await cssModel[command](styleSheetId, range, text);
}

/*
 * Builds two context menus, one for a whole rule and one for a single declaration. Both format the
 * rule's leading declarations once, when the menu opens, and give each copying item a function
 * that yields its text on demand. These functions go through one helper to the host's copy
 * function, so that ready strings and the awaited list of changes take the same path. The
 * declaration menu also leads to the computed value, opening the view for it if need be.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ComputedStyleWidget} from '#panels/elements/computed/ComputedStyleWidget.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ContextMenu, type ContextMenuSection} from '#ui/legacy/menus/ContextMenu.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {formatRule, getCssDeclarationAsJavascriptProperty} from './cssText.ts';
import {selectorAround} from './ruleOrigin.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

const UIStrings = {
  copyDeclaration: 'Copy declaration',
  copyProperty: 'Copy property',
  copyValue: 'Copy value',
  copySelector: 'Copy `selector`',
  copyRule: 'Copy rule',
  copyCssDeclarationAsJs: 'Copy declaration as JS',
  copyAllDeclarations: 'Copy all declarations',
  copyAllCssDeclarationsAsJs: 'Copy all declarations as JS',
  copyAllCSSChanges: 'Copy all CSS changes',
  viewComputedValue: 'View computed value',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/contextMenus', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Takes a function for the text, so that slow work such as formatting the changes is done on a
 * click and not whenever a menu opens.
 */
function addCopyItem(
  group: ContextMenuSection,
  label: string,
  jslogContext: string,
  text: () => string | Promise<string>,
): void {
  // The label is translated here, so callers pass the plain UIStrings entry. Awaiting a string
  // that is ready does no harm.
  group.appendItem(i18nString(label), async () => InspectorFrontendHostInstance.copyText(await text()), {jslogContext});
}

export function showSectionMenu(event: Event, section: StylePropertiesSection): void {
  const menu = new ContextMenu(event);
  const group = menu.clipboardSection();
  // With an empty header the selector is derived from the style itself. The copied selector and
  // the first line of the copied rule share this value.
  const selector = section.headerText() || selectorAround(section.style());
  const {ruleText, allDeclarationText} = formatRule(selector, section.style().leadingProperties());
  addCopyItem(group, UIStrings.copySelector, 'copy-selector', () => selector);
  addCopyItem(group, UIStrings.copyRule, 'copy-rule', () => ruleText);
  addCopyItem(group, UIStrings.copyAllDeclarations, 'copy-all-declarations', () => allDeclarationText);
  addCopyItem(group, UIStrings.copyAllCSSChanges, 'copy-all-css-changes', () =>
    section.parentPane.getFormattedChanges(),
  );
  void menu.show();
}

export function showDeclarationMenu(event: Event, row: StylePropertyTreeElement): void {
  const menu = new ContextMenu(event);
  const {property} = row;
  const declarations = property.ownerStyle.leadingProperties();
  const {ruleText, allDeclarationText} = formatRule(
    row.section().headerText() || selectorAround(property.ownerStyle),
    declarations,
  );
  const header = menu.headerSection();
  addCopyItem(header, UIStrings.copyDeclaration, 'copy-declaration', () => `${property.name}: ${property.value};`);
  addCopyItem(header, UIStrings.copyProperty, 'copy-property', () => property.name);
  addCopyItem(header, UIStrings.copyValue, 'copy-value', () => property.value);
  addCopyItem(header, UIStrings.copyRule, 'copy-rule', () => ruleText);
  addCopyItem(header, UIStrings.copyCssDeclarationAsJs, 'copy-css-declaration-as-js', () =>
    getCssDeclarationAsJavascriptProperty(property),
  );
  addCopyItem(
    menu.clipboardSection(),
    UIStrings.copyAllDeclarations,
    'copy-all-declarations',
    () => allDeclarationText,
  );
  // Disabled declarations are dropped, while allDeclarationText keeps them in comments. An enabled
  // "top: 0" and "left: 1px" give "top: '0',\nleft: '1px'", which fits between the braces of an
  // object literal.
  addCopyItem(menu.clipboardSection(), UIStrings.copyAllCssDeclarationsAsJs, 'copy-all-css-declarations-as-js', () =>
    declarations
      .filter(({disabled}) => !disabled)
      .map(getCssDeclarationAsJavascriptProperty)
      .join(',\n'),
  );
  addCopyItem(menu.defaultSection(), UIStrings.copyAllCSSChanges, 'copy-all-css-changes', () =>
    row.parentPane().getFormattedChanges(),
  );
  menu.footerSection().appendItem(i18nString(UIStrings.viewComputedValue), () => void viewComputedValue(row), {
    jslogContext: 'view-computed-value',
  });
  void menu.show();
}

async function viewComputedValue({property: {name}, isShorthand}: StylePropertyTreeElement): Promise<void> {
  if (!Context.instance().flavor(ComputedStyleWidget)) {
    await ViewManager.instance().showView('computed');
  }
  // The flavor is looked up again, because showing the view may have set it. If there is still
  // none, nothing happens.
  Context.instance().flavor(ComputedStyleWidget)?.showProperty(name, isShorthand);
}

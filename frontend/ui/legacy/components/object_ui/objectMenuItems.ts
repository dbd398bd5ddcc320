/*
 * Adds the menu items that concern whole objects: copying a local value and opening or closing the
 * rows below one. The callers create and show the menu; these functions only append to its
 * sections.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

const UIStrings = {
  copyValue: 'Copy value',
  expandRecursively: 'Expand recursively',
  collapseChildren: 'Collapse children',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/objectMenuItems', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Objects can refer to themselves, so expanding without a limit might never end.
 */
const EXPANDABLE_DEPTH = 100;

/** For a local value: objects and lists are copied as indented JSON. */
export function appendCopyValueItem(contextMenu: ContextMenu, {value}: RemoteObject): void {
  const copy = (): void => {
    userMetrics.actionTaken(Action.NetworkPanelCopyValue);
    // A string is copied as it is, without quotes. Null also has the type `object`, and
    // `JSON.stringify` gives `null` for it.
    const text = typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value);
    void InspectorFrontendHostInstance.copyText(text);
  };
  contextMenu.clipboardSection().appendItem(i18nString(UIStrings.copyValue), copy, {jslogContext: 'copy-value'});
}

export function appendExpansionItems(contextMenu: ContextMenu, treeElement: TreeElement): void {
  const section = contextMenu.viewSection();
  const expand = (): void => void treeElement.expandRecursively(EXPANDABLE_DEPTH);
  section.appendItem(i18nString(UIStrings.expandRecursively), expand, {jslogContext: 'expand-recursively'});
  section.appendItem(i18nString(UIStrings.collapseChildren), () => treeElement.collapseChildren(), {
    jslogContext: 'collapse-children',
  });
}

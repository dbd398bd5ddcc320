/*
 * Builds the context menu of a row in the elements tree. The clicked part and the kind of node
 * decide which groups of items are added; the groups are functions that add to sections of one
 * shared menu, and the tag menu includes the general node menu. Whether items are enabled or
 * checked is worked out while the menu is built, but their work starts only on a click and is
 * handed to the row, its editor, the outline's clipboard or the node actions.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {KeyboardShortcut, Modifiers} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {ContextMenu, type ContextMenuItem, type ContextMenuSection} from '#ui/legacy/menus/ContextMenu.ts';
import {AdornerManager} from '../AdornerManager.ts';
import {canGetJSPath, cssPath, jsPath, loadElementsWithSameIds, xPath} from '../DOMPath.ts';
import type {ElementsTreeElement} from './ElementsTreeElement.ts';
import {
  canDuplicate,
  copyStyles,
  duplicateNode,
  isToggledToHidden,
  saveNodeToTempVariable,
  toggleHideElement,
} from './nodeActions.ts';

const UIStrings = {
  storeAsGlobalVariable: 'Store as global variable',
  addAttribute: 'Add attribute',
  editAttribute: 'Edit attribute',
  editText: 'Edit text',
  editAsHtml: 'Edit as HTML',
  duplicateElement: 'Duplicate element',
  deleteElement: 'Delete element',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  copyElement: 'Copy element',
  copyOuterHtml: 'Copy outerHTML',
  copySelector: 'Copy selector',
  copyJsPath: 'Copy JS path',
  copyStyles: 'Copy styles',
  copyXpath: 'Copy XPath',
  copyFullXpath: 'Copy full XPath',
  hideElement: 'Hide element',
  forceState: 'Force state',
  expandRecursively: 'Expand recursively',
  collapseChildren: 'Collapse children',
  captureNodeScreenshot: 'Capture node screenshot',
  showFrameDetails: 'Show iframe details',
  scrollIntoView: 'Scroll into view',
  focus: 'Focus',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/rowMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Names without the colon, as the CSS model takes them; the colon is added for the label.
 */
const FORCEABLE_STATES = ['active', 'hover', 'focus', 'visited', 'focus-within', 'focus-visible'];
// These actions belong to other modules, which some pages don't have.
const AI_ACTION = 'quenfold.element-panel-context';
/**
 * Serves both as the id of the action and as the logging context of its item.
 */
const SCREENSHOT_ACTION = 'emulation.capture-node-screenshot';

/**
 * Takes the untranslated label and translates it here. A promise returned by the callback isn't
 * waited for. The item is returned so that callers can add a shortcut to it.
 */
function add(
  section: ContextMenuSection,
  label: string,
  jslogContext: string,
  run: () => unknown,
  disabled = false,
): ContextMenuItem {
  return section.appendItem(i18nString(label), () => void run(), {jslogContext, disabled});
}

/**
 * Only produces the text shown beside an item; the keys themselves are handled elsewhere, for
 * instance by the clipboard events of the outline.
 */
const withCtrl = (key: string): string => KeyboardShortcut.shortcutToString(key, Modifiers.CtrlOrMeta.value);

/** The menu for a click on this part of the row. A tree that only displays nodes offers nothing that edits them. */
export function showRowMenu(row: ElementsTreeElement, event: Event): void {
  const node = row.node();
  const target = event.target as Element;
  const menu = new ContextMenu(event);
  add(menu.saveSection(), UIStrings.storeAsGlobalVariable, 'store-as-global-variable', () =>
    saveNodeToTempVariable(node),
  );
  // This has to come before the checks of the node's type: text can be shown inside the row of its
  // element, where the node is the element, and a click on it should offer to edit the text rather
  // than the tag.
  if (target.closest('.webkit-html-text-node')) {
    if (row.hasEditableNode()) {
      add(menu.editSection(), UIStrings.editText, 'edit-text', () => row.editor.startEditingTextNode());
    }
    populateNodeContextMenu(menu, row);
  } else if (node.pseudoType()) {
    // Pseudo-elements get neither the editing nor the copying items, only those for viewing.
    if (row.isExpandable()) {
      populateExpandRecursively(menu, row);
    }
    populateScrollIntoView(menu, node);
  } else if (node.nodeType() === Node.ELEMENT_NODE) {
    // The row of a closing tag is a child of the element's row. Attributes, editor and children
    // belong to that parent, so the menu acts on it.
    populateTagContextMenu(menu, row.isClosingTag() ? (row.parent as ElementsTreeElement) : row, target);
  } else if (node.nodeType() === Node.COMMENT_NODE || node.nodeType() === Node.TEXT_NODE) {
    // Other kinds, such as a doctype, get only the items that are added for all nodes.
    populateNodeContextMenu(menu, row);
  }
  AdornerManager.instance().populateAdornerSettingsContextMenu(menu);
  menu.appendApplicableItems(node);
  void menu.show();
}

function populateTagContextMenu(menu: ContextMenu, row: ElementsTreeElement, target: Element): void {
  const node = row.node();
  if (row.hasEditableNode()) {
    add(menu.editSection(), UIStrings.addAttribute, 'add-attribute', () => row.editor.addNewAttribute());
    // Undefined if the click wasn't on an attribute. The test is against undefined, so that only
    // this case leaves the item out.
    const name = row.editor.attributeNameAt(target);
    if (name !== undefined) {
      // Tells the editor whether the value or the name was clicked. It is read now, from the
      // clicked element, and kept for when the item is chosen.
      const onValue = Boolean(target.closest('.webkit-html-attribute-value'));
      add(menu.editSection(), UIStrings.editAttribute, 'edit-attribute', () =>
        row.editor.triggerEditAttribute(name, onValue),
      );
    }
  }
  populateNodeContextMenu(menu, row);
  populateForcedPseudoStateItems(menu, node);
  populateScrollIntoView(menu, node);
  add(menu.viewSection(), UIStrings.focus, 'focus', () => node.focus());
}

/**
 * Two conditions are at work here. The outline's isEditable covers the whole tree, and without it
 * the editing items are absent; hasEditableNode() covers this row's node. In an editable tree, a
 * node that can't be edited still shows Cut, but disabled, while "Edit as HTML" and "Delete
 * element" are left out.
 */
function populateNodeContextMenu(menu: ContextMenu, row: ElementsTreeElement): void {
  const node = row.node();
  const outline = row.outline()!;
  const {clipboard} = outline;
  const editable = row.hasEditableNode();
  if (editable) {
    add(menu.editSection(), UIStrings.editAsHtml, 'elements.edit-as-html', () => outline.toggleEditAsHTML(node));
  }
  if (outline.isEditable) {
    menu.footerSection().appendAction(AI_ACTION, undefined, true);
    add(
      menu.clipboardSection(),
      UIStrings.cut,
      'cut',
      () => clipboard.performCopyOrCut(true, node),
      !editable,
    ).setShortcut(withCtrl('X'));
  }
  populateCopyMenu(menu, row);
  if (outline.isEditable) {
    add(
      menu.editSection(),
      UIStrings.duplicateElement,
      'elements.duplicate-element',
      () => duplicateNode(node),
      !canDuplicate(node),
    );
    // Disabled when nothing is held, when the held node is gone, or when it was cut and this node
    // lies inside it. pasteNode() checks again on the click, as the page may have changed
    // meanwhile.
    add(
      menu.clipboardSection(),
      UIStrings.paste,
      'paste',
      () => clipboard.pasteNode(node),
      !clipboard.canPaste(node),
    ).setShortcut(withCtrl('V'));
    // The check mark comes from the marker that toggleHideElement() sets, not from the page's
    // styles, so an element hidden by its own style sheet appears unchecked.
    menu
      .debugSection()
      .appendCheckboxItem(i18nString(UIStrings.hideElement), () => void toggleHideElement(node), {
        checked: isToggledToHidden(node),
        jslogContext: 'elements.hide-element',
      })
      .setShortcut(ShortcutRegistry.instance().shortcutTitleForAction('elements.hide-element') ?? '');
  }
  if (editable) {
    add(menu.editSection(), UIStrings.deleteElement, 'delete-element', () => row.remove());
  }
  populateExpandRecursively(menu, row);
  add(menu.viewSection(), UIStrings.collapseChildren, 'collapse-children', () => row.collapseChildren());
  const actions = ActionRegistry.instance();
  // The action may not be registered, so it must be looked up with hasAction() before getAction()
  // is used.
  if (outline.isEditable && actions.hasAction(SCREENSHOT_ACTION)) {
    add(menu.viewSection(), UIStrings.captureNodeScreenshot, SCREENSHOT_ACTION, () =>
      actions.getAction(SCREENSHOT_ACTION).execute(),
    );
  }
  // Set for nodes that own a frame. The frame itself is looked up on the click, and if it has gone
  // by then, nothing happens.
  const frameId = node.frameOwnerFrameId();
  if (frameId) {
    add(menu.viewSection(), UIStrings.showFrameDetails, 'show-frame-details', () => {
      const frame = FrameManager.instance().getFrame(frameId);
      return frame && reveal(frame);
    });
  }
}

function populateCopyMenu(menu: ContextMenu, row: ElementsTreeElement): void {
  const node = row.node();
  const submenu = menu.clipboardSection().appendSubMenuItem(i18nString(UIStrings.copy), false, 'copy');
  const section = submenu.defaultSection();
  // Shared by "Copy element" and "Copy outerHTML": both copy the markup and hold the node for a
  // later paste.
  const copyNode = (): void => row.outline()?.clipboard.performCopyOrCut(false, node);
  // The path is passed as a function, because it may be worked out only after the elements with
  // the same ids are loaded; a path built earlier could rely on an id that isn't unique.
  const copyPath = async (path: () => string): Promise<void> => {
    await loadElementsWithSameIds(node);
    InspectorFrontendHostInstance.copyText(path());
  };
  const addText = (label: string, context: string, text: () => string, disabled?: boolean): ContextMenuItem =>
    add(section, label, context, () => copyPath(text), disabled);
  add(submenu.clipboardSection(), UIStrings.copyElement, 'copy-element', copyNode).setShortcut(withCtrl('C'));
  add(section, UIStrings.copyOuterHtml, 'copy-outer-html', copyNode).setShortcut(withCtrl('C'));
  // Selectors, JS paths and styles make sense only for elements, whereas the XPath items below are
  // there for text and comments too.
  if (node.nodeType() === Node.ELEMENT_NODE) {
    addText(UIStrings.copySelector, 'copy-selector', () => cssPath(node, true));
    // Stays visible but disabled where no such path can be given.
    addText(UIStrings.copyJsPath, 'copy-js-path', () => jsPath(node, true), !canGetJSPath(node));
    add(section, UIStrings.copyStyles, 'elements.copy-styles', () => copyStyles(node));
  }
  // The two XPath items differ only in the last argument, which is false for the full path.
  addText(UIStrings.copyXpath, 'copy-xpath', () => xPath(node, true));
  addText(UIStrings.copyFullXpath, 'copy-full-xpath', () => xPath(node, false));
}

export function populateForcedPseudoStateItems(menu: ContextMenu, node: DOMNode): void {
  const cssModel = node.domModel().cssModel();
  const submenu = menu.debugSection().appendSubMenuItem(i18nString(UIStrings.forceState), false, 'force-state');
  for (const state of FORCEABLE_STATES) {
    // Read once for each state when the menu is built, and a click asks for the opposite: if
    // "hover" is in the list, its item is checked, and choosing it calls forcePseudoState() with
    // false.
    const checked = cssModel.pseudoState(node).includes(state);
    submenu.defaultSection().appendCheckboxItem(`:${state}`, () => cssModel.forcePseudoState(node, state, !checked), {
      checked,
      jslogContext: state,
    });
  }
}

/**
 * Shared by the menus of elements and pseudo-elements; text and comment nodes don't get it.
 */
function populateScrollIntoView(menu: ContextMenu, node: DOMNode): void {
  add(menu.viewSection(), UIStrings.scrollIntoView, 'scroll-into-view', () => node.scrollIntoView());
}

/**
 * For pseudo-elements the caller adds this only if the row can be expanded, while the general node
 * menu adds it without asking.
 */
function populateExpandRecursively(menu: ContextMenu, row: ElementsTreeElement): void {
  add(menu.viewSection(), UIStrings.expandRecursively, 'expand-recursively', () => row.expandRecursively());
}

import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';

const MAX_INLINE_TEXT_LENGTH = 80;

// Created rather than looked up: the Memory panel draws DOM trees on pages that have no Elements panel.
export function showUserAgentShadowSetting(): Setting<boolean> {
  return Settings.instance().createSetting('show-ua-shadow-dom', false, 'Synced');
}

export function showCommentsSetting(): Setting<boolean> {
  return Settings.instance().createSetting('show-html-comments', true, 'Synced');
}

export function visibleShadowRoots(node: DOMNode): DOMNode[] {
  return node
    .shadowRoots()
    .filter(root => root.shadowRootType() !== 'user-agent' || showUserAgentShadowSetting().get());
}

function hasContentBesideChildren(node: DOMNode): boolean {
  return Boolean(
    node.contentDocument() || node.templateContent() || visibleShadowRoots(node).length || node.hasPseudoElements(),
  );
}

/** Whether the element's only content is a short text, which then stands in the element's own row. */
export function canShowInlineText(node: DOMNode): boolean {
  const text = node.firstChild;
  return (
    node.nodeType() === Node.ELEMENT_NODE &&
    text === node.lastChild &&
    text?.nodeType() === Node.TEXT_NODE &&
    text.nodeValue().length < MAX_INLINE_TEXT_LENGTH &&
    !hasContentBesideChildren(node)
  );
}

/** The nodes that get rows below this one, as far as they are loaded. */
export function visibleChildren(node: DOMNode): DOMNode[] {
  const showComments = showCommentsSetting().get();
  return [
    ...visibleShadowRoots(node),
    node.contentDocument(),
    node.templateContent(),
    ...node.viewTransitionPseudoElements(),
    node.markerPseudoElement(),
    node.checkmarkPseudoElement(),
    node.beforePseudoElement(),
    ...node.carouselPseudoElements(),
    ...(node.children() ?? []).filter(child => showComments || child.nodeType() !== Node.COMMENT_NODE),
    node.afterPseudoElement(),
    node.pickerIconPseudoElement(),
    node.backdropPseudoElement(),
  ].filter(child => child !== null && child !== undefined);
}

/** Children that are not loaded yet count too, so that expanding the row can load them. */
export function hasVisibleChildren(node: DOMNode): boolean {
  if (hasContentBesideChildren(node) || node.distributedNodes().length) {
    return true;
  }
  if (!node.childNodeCount() || canShowInlineText(node)) {
    return false;
  }
  return showCommentsSetting().get() || !node.children() || visibleChildren(node).length > 0;
}

/** The page refuses to edit documents, shadow roots, pseudo elements and built-in shadow trees. */
export function isEditableNode(node: DOMNode): boolean {
  const type = node.nodeType();
  const isRoot = type === Node.DOCUMENT_NODE || type === Node.DOCUMENT_FRAGMENT_NODE;
  return !isRoot && !node.pseudoType() && !node.ancestorUserAgentShadowRoot();
}

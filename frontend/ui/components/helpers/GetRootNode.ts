/** Checks the node type instead of the class, because documents of other windows have different classes. */
export function getRootNode(node: Node): Document | ShadowRoot {
  const root = node.getRootNode();
  if (root.nodeType === Node.DOCUMENT_NODE || 'host' in root) {
    return root as Document | ShadowRoot;
  }
  throw new Error(`Expected root of widget to be a document or shadowRoot, but was "${root.nodeName}"`);
}

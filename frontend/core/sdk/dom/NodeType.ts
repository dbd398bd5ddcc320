/** The values of `nodeType`. Models also run where there is no global `Node`. */
export const NodeType = Object.freeze({
  ELEMENT_NODE: 1,
  ATTRIBUTE_NODE: 2,
  TEXT_NODE: 3,
  DOCUMENT_NODE: 9,
  DOCUMENT_TYPE_NODE: 10,
} as const);

/** The column id of each header, filler and data cell. */
export const columnIdByCell = new WeakMap<Node, string>();

/** The full texts of cells with a shortened text. */
export const longTextByCell = new WeakMap<Element, string>();

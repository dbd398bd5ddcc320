/** The column that a header, filler or data cell of any grid belongs to. */
export const columnIdByCell = new WeakMap<Node, string>();

/** What a cell stands for whose text was shortened. */
export const longTextByCell = new WeakMap<Element, string>();

import type {RunOptions} from 'axe-core';

export const AxeCoreTestRunner = {
  /** The accessibility rules that a part of the inspector's own interface violates, each with the elements that do. */
  async violations(element: Element, options: RunOptions = {}): Promise<string[]> {
    const {default: axe} = await import('axe-core');
    const {violations} = await axe.run(element, options);
    return violations.flatMap(({id, nodes}) => nodes.map(({html}) => `${id}: ${html}`));
  },
};

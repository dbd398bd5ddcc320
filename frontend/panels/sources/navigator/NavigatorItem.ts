import * as i18n from '#core/i18n/i18n.ts';
import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {NavigatorNode, NavigatorNodeType} from './NavigatorNode.ts';

const UIStrings = {
  /** @example {app.js} PH1 */
  sIgnoreListed: '{PH1} (ignore listed)',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/NavigatorItem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Files add up to 15 for their content type. */
export const RANKS: Readonly<Record<NavigatorNodeType, number>> = {
  root: 0,
  authored: 1,
  deployed: 5,
  domain: 10,
  'fs-folder': 1,
  'nw-folder': 1,
  file: 10,
  frame: 70,
  worker: 90,
  fs: 100,
};

/** A row of the navigator. */
export abstract class NavigatorItem extends TreeElement {
  abstract readonly node: NavigatorNode;
  /** Lower ranks come first; equal ones go by their names. */
  rank = 0;
  #name = '';

  static compare(a: TreeElement, b: TreeElement): number {
    const [first, second] = [a as NavigatorItem, b as NavigatorItem];
    return first.rank - second.rank || naturalOrderComparator(first.#name, second.#name);
  }

  /** `prefix` is shown, but ignored for sorting. */
  protected describe(name: string, tooltip: string, isIgnoreListed: boolean, prefix = ''): void {
    this.#name = name;
    this.title = prefix + name;
    this.tooltip = isIgnoreListed ? i18nString(UIStrings.sIgnoreListed, {PH1: tooltip}) : tooltip;
    this.listItemElement.classList.toggle('is-ignore-listed', isIgnoreListed);
    this.listItemElement.ariaLabel = `${name}, ${this.node.type}`;
  }
}

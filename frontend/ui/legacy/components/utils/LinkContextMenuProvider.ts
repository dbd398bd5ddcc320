import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {linkActions, linkInfo} from './linkActions.ts';

/** Adds what a link offers to the menus of all that lies inside one. */
export class LinkContextMenuProvider implements Provider<Node> {
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: Node): void {
    let node: Node | null = target;
    while (node && !linkInfo(node)) {
      node = node.parentNodeOrShadowHost();
    }
    for (const {section, title, handler, jslogContext} of linkActions(linkInfo(node))) {
      contextMenu.section(section).appendItem(title, handler, {jslogContext});
    }
  }
}

/*
 * Connects the Elements panel to the rest of the front end: two revealers bring a node or a CSS
 * property into view, and a delegate runs the panel's actions. A node reference of any of the
 * three kinds first goes through resolveNode, which turns it into a node that hangs in a document
 * or throws an error with a text for the user. The node revealer then passes the result to the
 * panel, whereas actions take their node from the context's flavor. Both revealers and the
 * delegate fetch the panel through ElementsPanel.instance() on each call and keep no state of
 * their own.
 */
import {Console} from '#core/common/events/Console.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isUserVisibleError, UserVisibleError} from '#core/platform/UserVisibleError.ts';
import {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {DOMDocument} from '#core/sdk/dom/DOMDocument.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {ElementsPanel} from './ElementsPanel.ts';
import {EventListenersWidget} from './sidebars/EventListenersWidget.ts';
import {StylesSidebarPane} from './styles/StylesSidebarPane.ts';
import {copyStyles, duplicateNode, toggleHideElement} from './tree/nodeActions.ts';
import {ColorSwatchPopoverIcon} from './values/ColorSwatchPopoverIcon.ts';

const UIStrings = {
  deferredNodeNotResolved: 'The deferred DOM Node could not be resolved to a valid node.',
  remoteObjectNotResolved: 'The remote object could not be resolved to a valid node.',
  nodeCannotBeFound: 'Node cannot be found in the current page.',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/panelDelegates', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The classes that registrations name as their context. */
export const contextTypes = {
  ElementsPanel,
  ColorSwatchPopoverIcon,
  StylesSidebarPane,
  EventListenersWidget,
  CSSProperty,
};

export type NodeReference = DOMNode | DeferredDOMNode | RemoteObject;

async function resolveNode(object: NodeReference): Promise<DOMNode> {
  // The return type never lets each lookup below end in "?? refuse(...)" and still be typed as a
  // DOMNode without null.
  const refuse = (text: string): never => {
    throw new UserVisibleError(i18nString(text));
  };
  let node: DOMNode;
  if (object instanceof RemoteObject) {
    const model = object.runtimeModel().target().model(DOMModel) ?? refuse(UIStrings.nodeCannotBeFound);
    node = (await model.pushObjectAsNodeToFrontend(object)) ?? refuse(UIStrings.remoteObjectNotResolved);
  } else if (object instanceof DeferredDOMNode) {
    node = (await object.resolvePromise()) ?? refuse(UIStrings.deferredNodeNotResolved);
  } else {
    node = object;
  }
  // A lookup can succeed for a node that is not in the page, so the chain of parents is followed
  // to its top, which has to be a DOMDocument. A document itself passes, as the loop then does not
  // run.
  let top = node;
  while (top.parentNode) {
    top = top.parentNode;
  }
  return top instanceof DOMDocument ? node : refuse(UIStrings.nodeCannotBeFound);
}

export class DOMNodeRevealer implements Revealer<NodeReference> {
  async reveal(object: NodeReference, omitFocus = false): Promise<void> {
    const panel = ElementsPanel.instance();
    panel.pendingNodeReveal = true;
    try {
      // The flag covers only the lookup: it is cleared when that settles, before the panel selects
      // the node, and also on failure, so that a refused node cannot leave it set.
      const node = await resolveNode(object).finally(() => (panel.pendingNodeReveal = false));
      await panel.revealAndSelectNode(node, !omitFocus);
    } catch (error) {
      // Only a UserVisibleError is shown with its own message; any other gets the general text.
      // The error is thrown on, so the caller's promise rejects as well.
      Console.instance().warn(isUserVisibleError(error) ? error.message : i18nString(UIStrings.nodeCannotBeFound));
      throw error;
    }
  }
}

export class CSSPropertyRevealer implements Revealer<CSSProperty> {
  reveal(property: CSSProperty): Promise<void> {
    return ElementsPanel.instance().revealProperty(property);
  }
}

export class ElementsActionDelegate {
  /**
   * The result says whether the action counts as handled. That is also so without a node or its
   * outline, when nothing is done, and this check comes before every action, the eye dropper
   * included.
   */
  handleAction(context: Context, actionId: string): boolean {
    const panel = ElementsPanel.instance();
    const node = context.flavor(DOMNode);
    const outline = panel.treeOutlineForNode(node);
    if (!node || !outline) {
      return true;
    }
    switch (actionId) {
      case 'elements.hide-element':
        void toggleHideElement(node);
        return true;
      case 'elements.edit-as-html':
        outline.toggleEditAsHTML(node);
        return true;
      case 'elements.duplicate-element':
        duplicateNode(node);
        return true;
      case 'elements.copy-styles':
        void copyStyles(node);
        return true;
      case 'elements.undo':
      case 'elements.redo':
        // After the edits that the Styles pane is still writing.
        void panel.stylesWidget.rebuildAfter(() =>
          DOMModelUndoStack.instance()[actionId === 'elements.undo' ? 'undo' : 'redo'](),
        );
        return true;
      case 'elements.show-styles':
        panel.selectAndShowSidebarTab('styles');
        return true;
      case 'elements.show-computed':
        panel.selectAndShowSidebarTab('computed');
        return true;
      // The one action whose result depends on the context: without a swatch there, it counts as
      // not handled.
      case 'elements.toggle-eye-dropper': {
        const swatch = context.flavor(ColorSwatchPopoverIcon);
        void swatch?.toggleEyeDropper();
        return Boolean(swatch);
      }
    }
    return false;
  }
}

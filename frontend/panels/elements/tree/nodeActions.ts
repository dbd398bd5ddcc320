/*
 * Carries out the commands for a single node: hiding, duplicating, storing as a variable and
 * copying styles. Hiding has two halves, a class and style sheet set by a function that runs in
 * the page, and a marker on the frontend's node that remembers the state. The marker decides the
 * direction of the next toggle, so it is changed only after the page has answered.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

const HIDDEN_MARKER = 'hidden-marker';

/** Runs in the page, whose security policy may forbid style elements, but no constructed style sheets. */
function setHidden(this: Element, pseudoType: string, hidden: boolean): void {
  // An empty type gives "__rorezuvu-hide-shortcut__", and "before" gives
  // "__rorezuvu-hidebefore-shortcut__". The selectors below must match these names.
  this.classList.toggle(`__rorezuvu-hide${pseudoType}-shortcut__`, hidden);
  // Sheets of the document don't reach into shadow trees, so each root gets a sheet of its own
  // when something in it is first hidden.
  const root = this.getRootNode() as Document | ShadowRoot;
  // A detached element has no sheets, and isn't on the screen.
  const isOurs = ({cssRules}: CSSStyleSheet) => cssRules[0]?.cssText.startsWith('.__rorezuvu-hide-shortcut__');
  if (root.adoptedStyleSheets && !root.adoptedStyleSheets.some(isOurs)) {
    const sheet = new CSSStyleSheet();
    // The descendants are named as well, because a child with its own "visibility: visible" would
    // otherwise still show.
    sheet.replaceSync(`.__rorezuvu-hide-shortcut__, .__rorezuvu-hide-shortcut__ *,
.__rorezuvu-hidebefore-shortcut__::before, .__rorezuvu-hideafter-shortcut__::after {
  visibility: hidden !important;
}`);
    root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
  }
}

export function isToggledToHidden(node: DOMNode): boolean {
  return Boolean(node.marker(HIDDEN_MARKER));
}

/** Hides the element in the page, without changing the layout, or shows it again. */
export async function toggleHideElement(node: DOMNode): Promise<void> {
  const pseudoType = node.pseudoType() ?? '';
  // A pseudo-element can't carry a class, so its parent gets one that names the pseudo type.
  const element = pseudoType ? node.parentNode : node;
  const hidden = !isToggledToHidden(node);
  if (await element?.callFunction(setHidden, [pseudoType, hidden])) {
    // Null stands for "not hidden".
    node.setMarker(HIDDEN_MARKER, hidden || null);
  }
}

export function duplicateNode(node: DOMNode): void {
  if (canDuplicate(node)) {
    // The copy goes right behind the original, before its next sibling.
    void node.copyTo(node.parentNode!, node.nextSibling);
  }
}

export function canDuplicate(node: DOMNode): boolean {
  // A child of the document itself is excluded, since a document can't have a second root element.
  return !node.isInShadowTree() && Boolean(node.parentNode) && node.parentNode?.nodeName() !== '#document';
}

export async function saveNodeToTempVariable(node: DOMNode): Promise<void> {
  const object = await node.resolveToObject();
  const context = Context.instance().flavor(ExecutionContext);
  await node.domModel().target().model(ConsoleModel)?.saveToTempVariable(context, object);
}

/** Copies the node's active declarations, without those of the browser's own style sheet. */
export async function copyStyles(node: DOMNode): Promise<void> {
  const [cascade, {cssMetadata}] = await Promise.all([
    node.domModel().cssModel().cachedMatchedCascadeForNode(node),
    import('#core/sdk/css/CSSMetadata.ts'),
  ]);
  // Without a cascade the clipboard keeps what it had.
  if (!cascade) {
    return;
  }
  const indent = moduleSetting<string>('text-editor-indent').get();
  // Keeps what takes effect on this node: overridden, disabled and invalid declarations drop out.
  // From an ancestor's rule only inheritable properties count, so its color is copied but its
  // margin isn't. With an indent of two spaces, a line reads "  color: red;".
  const lines = cascade
    .nodeStyles()
    .toReversed()
    .filter(style => !style.parentRule?.isUserAgent())
    .flatMap(style => style.leadingProperties())
    .filter(
      property =>
        property.parsedOk &&
        !property.disabled &&
        !property.implicit &&
        property.activeInStyle() &&
        (!cascade.isInherited(property.ownerStyle) || cssMetadata().isPropertyInherited(property.name)) &&
        cascade.propertyState(property) === 'Active',
    )
    .map(({name, value}) => `${indent}${name}: ${value};`);
  InspectorFrontendHostInstance.copyText(lines.join('\n'));
}

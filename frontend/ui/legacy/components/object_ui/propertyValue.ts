/*
 * Turns a remote value into a styled inline element, choosing the form by the value's type and
 * subtype. `createPropertyValue` picks a helper for each kind, then wraps the result if it was
 * thrown and marks it with the class `value`. Texts beyond a limit become expandable ones instead
 * of being put into the page whole. The memory icon and the memory menu item share one condition
 * and open the same view.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {LinearMemoryInspectable} from '#core/sdk/runtime/LinearMemoryInspectable.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ExpandableTextPropertyValue} from './ExpandableTextPropertyValue.ts';
import {valueElementForFunctionDescription} from './functionValue.ts';
import {ObjectPropertyValue} from './ObjectPropertyValue.ts';
import {createSpansForNodeTitle, RemoteObjectPreviewFormatter} from './RemoteObjectPreviewFormatter.ts';

const UIStrings = {
  exceptionS: '[Exception: {PH1}]',
  unknown: 'unknown',
  openInMemoryInpector: 'Open in Memory inspector panel',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/propertyValue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A text of exactly 10,000 characters is still shown whole; one more makes it expandable, with the
 * shorter limit below passed on for its collapsed form.
 */
const MAX_RENDERABLE_LENGTH = 10_000;
const EXPANDABLE_MAX_LENGTH = 50;

const previewFormatter = new RemoteObjectPreviewFormatter();

/**
 * One value as inline text. With `wasThrown`, it is the exception that was thrown instead. `variableName` is the
 * expression that leads to the value, for the memory inspector.
 */
export function createPropertyValue(
  value: RemoteObject,
  wasThrown: boolean,
  showPreview: boolean,
  _parentElement?: Element,
  linkifier?: Linkifier,
  isSyntheticProperty = false,
  variableName?: string,
): ObjectPropertyValue {
  const {type, subtype, preview} = value;
  const description = value.description ?? '';
  let propertyValue: ObjectPropertyValue;
  if (type === 'object' && subtype === 'internal#location') {
    // There may be no linkifier, or no location for the script. Both cases go on to the text for
    // an unknown place, which has the description as its tooltip.
    const link = linkifier && linkToLocation(value, linkifier);
    if (link) {
      // Returns early, so a link gets neither the exception wrapper nor the class `value`.
      return new ObjectPropertyValue(link);
    }
    propertyValue = createText(`<${i18nString(UIStrings.unknown)}>`, 'object-value-internal#location', description);
  } else if (type === 'string') {
    propertyValue = createString(description);
  } else if (type === 'object' && subtype === 'trustedtype') {
    propertyValue = createTrustedType(value.className ?? '', description);
  } else if (type === 'function') {
    // No default name is passed, so `function () {}` is shown as `ƒ ()`.
    propertyValue = new ObjectPropertyValue(valueElementForFunctionDescription(description));
  } else if (type === 'object' && subtype === 'node' && description) {
    // A node without a description has no title to split into spans and is treated like other
    // objects below.
    propertyValue = createNode(value, description);
  } else {
    // The subtype is more exact where there is one: null has the type `object` and the subtype
    // `null`, which gives `object-value-null`.
    const className = `object-value-${subtype || type}`;
    if (preview && showPreview) {
      // The empty text leaves the element free for the preview, while the tooltip still shows the
      // description.
      propertyValue = createText('', className, description);
      previewFormatter.appendObjectPreview(propertyValue.element, preview, false);
    } else {
      propertyValue = createText(description, className);
    }
    if (!isSyntheticProperty) {
      appendMemoryIcon(propertyValue.element, value, variableName);
    }
  }

  if (wasThrown) {
    const exception = i18n.getFormatLocalizedString(str_, UIStrings.exceptionS, {PH1: propertyValue.element});
    exception.classList.add('error');
    // Only the element is exchanged. The wrapper object stays, so an expandable text remains one
    // inside the exception message. The class `value` is added afterwards and so lands on the
    // outermost element.
    propertyValue.element = exception;
  }
  propertyValue.element.classList.add('value');
  return propertyValue;
}

function linkToLocation(value: RemoteObject, linkifier: Linkifier): HTMLElement | null {
  // For this subtype, the value itself is the location in the form the protocol uses.
  const {scriptId, lineNumber, columnNumber} = value.value as Protocol.Debugger.Location;
  const location = value.debuggerModel().createRawLocationByScriptId(scriptId, lineNumber, columnNumber);
  return location && linkifier.linkifyRawLocation(location, '');
}

/** Long texts can be expanded; `tooltip` is the text unless another is given. */
function createText(text: string, className: string, tooltip = text): ObjectPropertyValue {
  const element = document.createElement('span');
  element.className = className;
  if (text.length > MAX_RENDERABLE_LENGTH) {
    return new ExpandableTextPropertyValue(element, text, EXPANDABLE_MAX_LENGTH);
  }
  element.textContent = text;
  Tooltip.install(element, tooltip);
  return new ObjectPropertyValue(element);
}

function createString(description: string): ObjectPropertyValue {
  const element = document.createElement('span');
  element.className = 'object-value-string';
  // Adds the quotes and escapes: a line break is shown as `\n`, and `a"b` as `"a\"b"`. The tooltip
  // has the text without them, and the length limit is checked on that text, too.
  const text = JSON.stringify(description);
  if (description.length > MAX_RENDERABLE_LENGTH) {
    return new ExpandableTextPropertyValue(element, text, EXPANDABLE_MAX_LENGTH);
  }
  element.textContent = text;
  Tooltip.install(element, description);
  return new ObjectPropertyValue(element);
}

function createTrustedType(className: string, description: string): ObjectPropertyValue {
  const element = document.createElement('span');
  element.className = 'object-value-trustedtype';
  const text = `${className} "${description}"`;
  // The whole text is measured first. It is at least three characters longer than the description,
  // so `createString` below can't return an expandable value, of which only the element would be
  // used.
  if (text.length > MAX_RENDERABLE_LENGTH) {
    return new ExpandableTextPropertyValue(element, text, EXPANDABLE_MAX_LENGTH);
  }
  element.append(`${className} `, createString(description).element);
  Tooltip.install(element, text);
  return new ObjectPropertyValue(element);
}

function createNode(node: RemoteObject, title: string): ObjectPropertyValue {
  const element = document.createElement('span');
  element.className = 'object-value-node';
  createSpansForNodeTitle(element, title);
  element.addEventListener('click', event => {
    // Revealing can fail, for instance if the node no longer exists, and that should leave no
    // unhandled rejection.
    reveal(node).catch(error => console.warn(error));
    // Keeps the click from also acting on the row around the node.
    event.consume(true);
  });
  element.addEventListener('mousemove', () => OverlayModel.highlightObjectAsDOMNode(node));
  element.addEventListener('mouseleave', () => OverlayModel.hideDOMNodeHighlight());
  return new ObjectPropertyValue(element);
}

function canInspectMemory(object: RemoteObject): boolean {
  // The value must have memory to show, and the view that shows it must be registered in this app.
  return object.isLinearMemoryInspectable() && isViewRegistered('linear-memory-inspector');
}

/** The menu's counterpart of the memory icon. */
export function appendMemoryItem(menu: ContextMenu, object: RemoteObject, expression?: string): void {
  if (canInspectMemory(object)) {
    const open = () => void reveal(new LinearMemoryInspectable(object, expression));
    menu
      .debugSection()
      .appendItem(i18nString(UIStrings.openInMemoryInpector), open, {jslogContext: 'reveal-in-memory-inspector'});
  }
}

/** Adds an icon that opens the memory of the value, if it has any. */
export function appendMemoryIcon(element: Element, object: RemoteObject, expression?: string): void {
  if (!canInspectMemory(object)) {
    return;
  }
  const icon = new Icon();
  icon.data = {iconName: 'memory', color: 'var(--icon-default)', width: '16px', height: '13px'};
  icon.style.verticalAlign = 'sub';
  icon.style.cursor = 'pointer';
  icon.setAttribute('jslog', `${VisualLogging.action('open-memory-inspector').track({click: true})}`);
  icon.addEventListener('click', event => {
    // Without this, the click would also reach the row that contains the icon.
    event.consume();
    void reveal(new LinearMemoryInspectable(object, expression));
  });
  const title = i18nString(UIStrings.openInMemoryInpector);
  Tooltip.install(icon, title);
  ARIAUtils.setLabel(icon, title);
  element.append(icon);
}

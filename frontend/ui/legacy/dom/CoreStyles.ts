import '#core/dom_extension/dom_extension.ts';
import {isMac} from '#core/host/Platform.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {textButtonStyles} from '#ui/components/buttons/textButtonStyles.ts';
import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import inspectorCommonStyles from './inspectorCommon.css?inline';
import {enclosingWidget} from './WidgetDOM.ts';
import type {XWidget} from './XWidget.ts';

export interface ShadowRootOptions {
  cssFile?: StyleText | readonly StyleText[];
  delegatesFocus?: boolean;
}

/** Every shadow root of the framework is made here: it carries the core styles, and focus inside it is remembered. */
export function createShadowRootWithCoreStyles(
  element: Element,
  {cssFile = [], delegatesFocus}: ShadowRootOptions = {},
): ShadowRoot {
  const shadowRoot = element.attachShadow({mode: 'open', delegatesFocus});
  injectCoreStyles(shadowRoot);
  for (const style of [cssFile].flat() as StyleText[]) {
    ThemeSupport.instance().appendStyle(shadowRoot, style);
  }
  shadowRoot.addEventListener('focus', focusChanged, true);
  return shadowRoot;
}

export function injectCoreStyles(root: Element | ShadowRoot): void {
  ThemeSupport.instance().appendStyle(root, inspectorCommonStyles);
  ThemeSupport.instance().appendStyle(root, textButtonStyles);
}

/** For the body of a document. */
export function installComponentRootStyles(element: Element): void {
  injectCoreStyles(element);
  if (!isMac() && measuredScrollbarWidth(element.ownerDocument) === 0) {
    element.classList.add('overlay-scrollbar-enabled');
  }
}

let cachedScrollbarWidth: number | undefined;

/** What a classic scrollbar takes of the content's width, 0 where scrollbars lie over it. */
export function measuredScrollbarWidth(document?: Document | null): number {
  if (cachedScrollbarWidth !== undefined) {
    return cachedScrollbarWidth;
  }
  if (!document) {
    return 16;
  }
  const scroller = document.createElement('div');
  scroller.style.cssText = 'width: 100px; height: 100px; overflow: scroll';
  scroller.createChild('div').style.height = '200px';
  document.body.appendChild(scroller);
  cachedScrollbarWidth = scroller.offsetWidth - scroller.clientWidth;
  scroller.remove();
  return cachedScrollbarWidth;
}

/** @public */
export function resetMeasuredScrollbarWidthForTest(): void {
  cachedScrollbarWidth = undefined;
}

/**
 * A capturing focus listener of every document and shadow root. It records the way to the focused element, so that
 * focusing an outer widget later leads back there.
 */
export function focusChanged(event: Event): void {
  const document = (event.target as Node | null)?.ownerDocument;
  const focused = document ? deepActiveElement(document) : null;
  let widget = enclosingWidget(focused);
  for (let parent = widget?.parentWidget(); parent; parent = parent.parentWidget()) {
    parent.defaultFocusedChild = widget;
    widget = parent;
  }
  let inner: XWidget | null = null;
  for (let node = focused?.parentNodeOrShadowHost() ?? null; node; node = node.parentNodeOrShadowHost()) {
    if ((node as Element).localName === 'x-widget') {
      const outer = node as XWidget;
      if (inner) {
        outer.setDefaultFocusedElement(inner);
      }
      inner = outer;
    }
  }
}

/*
 * Wraps the button in a toolbar of its own and places that in the shadow root of a new span, where
 * the inline style sheet applies to it.
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import styles from './inlineButton.css?inline';
import {Toolbar} from './Toolbar.ts';
import type {ToolbarButton} from './ToolbarButton.ts';

/** Puts a toolbar's button into a line of text. */
export function createInlineButton(button: ToolbarButton): HTMLElement {
  const element = document.createElement('span');
  element.className = 'inline-button';
  const toolbar = new Toolbar();
  toolbar.appendToolbarItem(button);
  createShadowRootWithCoreStyles(element, {cssFile: styles}).append(toolbar);
  return element;
}

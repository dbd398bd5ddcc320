/*
 * Runs the custom elements in a real page, since styles, focus, scrolling and size reports come
 * from the browser. The first test drives one `x-hbox` through a table of attribute changes, and
 * the second takes a nested pair of widgets out of the page and puts it back.
 */
import {expect, it, vi} from 'vitest';
import '#core/dom_extension/dom_extension.ts';
import './XElement.ts';
import './XWidget.ts';
import type {XWidget} from './XWidget.ts';

it('turns attributes into styles', () => {
  const box = document.body.appendChild(document.createElement('x-hbox'));
  expect(box.style.flexDirection).toBe('row');
  // The rows build on each other: removing `padding-top` gives 4px only because an earlier row set
  // `padding`.
  const cases: [string, string | null, string, string][] = [
    ['flex', '2', 'flex', '0 0 2'],
    ['flex', '1 1 auto', 'flex', '1 1 auto'],
    ['flex', 'none', 'flex', 'none'],
    ['padding', '4px', 'padding', '4px'],
    ['padding-top', '9px', 'padding-top', '9px'],
    ['padding-top', null, 'padding', '4px'],
    ['x-start', '', 'align-items', 'flex-start'],
    ['x-center', 'yes', 'align-items', 'center'],
    ['x-center', null, 'align-items', ''],
    ['justify-content', 'center', 'justify-content', 'center'],
  ];
  // A plain element takes the expected values, so both sides are compared in the browser's own
  // spelling.
  const expected = document.createElement('div').style;
  for (const [name, value, property, result] of cases) {
    if (value === null) {
      box.removeAttribute(name);
    } else {
      box.setAttribute(name, value);
    }
    expected.setProperty(property, result);
    expect(box.style.getPropertyValue(property), `${name}=${value}`).toBe(expected.getPropertyValue(property));
  }
  box.remove();
});

it('keeps focus and scrolling, and tells when it appears', async () => {
  const outer = document.createElement('x-widget') as XWidget;
  const inner = outer.appendChild(document.createElement('x-widget') as XWidget);
  // Without `flex: none` the column would shrink the block to the 50px height, leaving too little
  // to scroll.
  inner.innerHTML = '<input><div style="flex: none; height: 300px"></div>';
  inner.style.cssText += 'height: 50px; overflow: auto';
  const calls: string[] = [];
  inner.onShownCallback = () => calls.push('shown');
  inner.onHiddenCallback = () => calls.push('hidden');
  inner.onResizedCallback = () => calls.push('resized');
  // The widget isn't in the page yet, so this call must leave the focus on the body.
  outer.focus();
  expect(document.activeElement).toBe(document.body);
  expect(() => inner.setDefaultFocusedElement(document.body)).toThrow('Default focus must be descendant');
  inner.setDefaultFocusedElement(inner.querySelector('input'));

  document.body.append(outer);
  // The outer widget has no default and no tab index, so it passes the focus to the inner one,
  // which picks its input.
  outer.focus();
  expect(document.activeElement).toBe(inner.querySelector('input'));
  inner.scrollTop = 80;
  await vi.waitFor(() => expect(calls).toEqual(['shown', 'resized']));
  // Scroll events arrive with a frame, and the position is stored by their listener. Removing the
  // widget sooner could lose the 80.
  await new Promise(requestAnimationFrame);
  outer.remove();
  document.body.append(outer);
  expect(inner.scrollTop).toBe(80);
  expect(calls).toEqual(['shown', 'resized', 'hidden', 'shown']);
  outer.remove();
});

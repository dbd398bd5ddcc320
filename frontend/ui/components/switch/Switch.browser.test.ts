/*
 * Clicks the visible slider as a user would, and compares that with changes made by code.
 */
import {expect, it, vi} from 'vitest';
import {Switch, SwitchChangeEvent} from './Switch.ts';

it('reports what the user does, once, and nothing else', () => {
  const element = new Switch();
  document.body.replaceChildren(element);
  const changed = vi.fn();
  const clicked = vi.fn();
  element.addEventListener(SwitchChangeEvent.eventName, changed);
  document.body.addEventListener('click', clicked);
  element.checked = true;
  expect(changed).not.toHaveBeenCalled();
  element.shadowRoot!.querySelector<HTMLElement>('.slider')!.click();
  expect(changed.mock.calls).toMatchObject([[{checked: false}]]);
  // The one click that the body sees is the forwarded one, from the checkbox.
  expect([element.checked, clicked.mock.calls.length]).toEqual([false, 1]);
  // The checkbox was unchecked by the user since the last render, which had `true` as well.
  element.checked = true;
  expect(element.shadowRoot!.querySelector('input')!.checked).toBe(true);
  element.disabled = true;
  element.shadowRoot!.querySelector<HTMLElement>('.slider')!.click();
  expect(changed).toHaveBeenCalledOnce();
});

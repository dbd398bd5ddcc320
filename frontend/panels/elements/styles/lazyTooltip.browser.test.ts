/*
 * Follows one anchor through two focus visits: the first creates the tooltip and the reference to
 * it, the second finds no content and takes both away.
 */
import {expect, test} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {attachLazyTooltip} from './lazyTooltip.ts';

test('the anchor only refers to a tooltip that exists', async () => {
  setUpPage();
  const parent = document.body.appendChild(document.createElement('div'));
  const anchor = parent.appendChild(document.createElement('button'));
  let text: string | null = 'red';
  attachLazyTooltip(anchor, parent, {id: 'value', jslogContext: 'value'}, () =>
    text === null ? null : Object.assign(document.createElement('p'), {textContent: text}),
  );
  const details = () => anchor.getAttribute('aria-details');
  expect(details()).toBeNull();
  anchor.focus();
  await expect.poll(details).toBe('value');
  expect(document.getElementById('value')?.textContent).toBe('red');
  anchor.blur();
  // The tooltip has to be closed before the next focus, because an open one returns early without
  // asking for its content.
  await expect.poll(() => parent.querySelector(':popover-open')).toBeNull();
  text = null;
  anchor.focus();
  await expect.poll(details).toBeNull();
  parent.remove();
});

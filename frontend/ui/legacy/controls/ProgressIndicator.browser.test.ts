/*
 * Drives one indicator through counting, stopping and finishing, and then checks when the stop
 * button is there.
 */
import {beforeAll, expect, it} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {ProgressIndicator} from './ProgressIndicator.ts';

beforeAll(() => setUpPage());

it('counts, shows its title, and goes when it is done', () => {
  const indicator = new ProgressIndicator();
  indicator.show(document.body);
  const root = indicator.element.shadowRoot!;
  const bar = root.querySelector('progress')!;
  indicator.setTotalWork(10);
  indicator.setTitle('Loading');
  // Sets 2, then adds 1, then 1 again for the zero, then 3, which makes 7. The empty title leaves
  // "Loading" in place.
  indicator.setWorked(2, '');
  indicator.incrementWorked();
  indicator.incrementWorked(0);
  indicator.incrementWorked(3);
  expect([bar.value, bar.max, root.querySelector('label')!.textContent]).toEqual([7, 10, 'Loading']);
  expect(indicator.isCanceled()).toBe(false);
  root.querySelector('button')!.click();
  expect([indicator.isCanceled(), indicator.element.isConnected]).toEqual([true, true]);
  indicator.done();
  expect(indicator.element.isConnected).toBe(false);
  // Put back by hand, the element must survive a second `done`.
  document.body.append(indicator.element);
  indicator.done();
  expect(indicator.element.isConnected).toBe(true);
  indicator.element.remove();
});

it('can be stopped only if it says so', () => {
  // Even an empty options object replaces the default, so it brings no button.
  for (const options of [{}, {showStopButton: false}]) {
    expect(new ProgressIndicator(options).element.shadowRoot!.querySelector('button')).toBeNull();
  }
});

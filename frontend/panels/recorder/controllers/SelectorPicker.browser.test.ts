/*
 * Runs the picker against a real page whose button sits in a frame, and against an owner that
 * gives no answer. The first test follows a whole round: switching on, off and on, a click that is
 * picked, then a click that reaches the page again. Spies on the client's install and remove give
 * the promises to wait for, since the picker doesn't wait for them itself.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {InjectedClient} from '../util/InjectedClient.ts';
import {
  type PickedElement,
  RequestSelectorAttributeEvent,
  SelectorPickedEvent,
  SelectorPicker,
} from './SelectorPicker.ts';

beforeEach(() => {
  setUpPage();
  registerModels();
});

test('the first click in any frame is picked, not passed on, and ends it', async () => {
  // The frame sits at the page's corner without a border, so a click at 10, 20 has the same
  // offsets in the button.
  const {page} = await attachToPage({
    'index.html': '<iframe src="frame.html" style="border: 0; position: absolute; left: 0; top: 0"></iframe>',
    'frame.html': `<style>button {position: absolute; left: 0; top: 0; width: 50px; height: 50px}</style>
      <button data-own="buy" onclick="document.title += 'clicked'">Buy</button>`,
  });
  const click = async () => {
    for (const type of ['mousePressed', 'mouseReleased']) {
      await page.send('Input.dispatchMouseEvent', {type, x: 10, y: 20, button: 'left', clickCount: 1});
    }
  };
  const owner = Object.assign(new EventTarget(), {requestUpdate: vi.fn()});
  owner.addEventListener(RequestSelectorAttributeEvent.eventName, event =>
    (event as RequestSelectorAttributeEvent).send('data-own'),
  );
  const picked = new Promise<PickedElement>(resolve =>
    owner.addEventListener(SelectorPickedEvent.eventName, event => resolve((event as SelectorPickedEvent).data)),
  );
  const install = vi.spyOn(InjectedClient.prototype, 'install');
  const remove = vi.spyOn(InjectedClient.prototype, 'remove');
  const picker = new SelectorPicker(owner);
  // Switch it off and on again before the first picker has left the page.
  for (const isActive of [true, false, true]) {
    await picker.toggle();
    expect(picker.active).toBe(isActive);
  }
  // The second install waits for the first removal, so it may begin after `toggle` has resolved.
  await vi.waitUntil(() => install.mock.calls.length === 2);
  await Promise.all([...install.mock.results, ...remove.mock.results].map(({value}) => value));
  await click();
  expect(await picked).toMatchObject({offsetX: 10, offsetY: 20, target: 'main', frame: [0]});
  expect((await picked).selectors[0]).toEqual(["[data-own='buy']"]);
  // The button's handler would have added to the title, so an empty title shows that the click was
  // held back.
  expect(await page.evaluate('frames[0].document.title')).toBe('');

  await vi.waitUntil(() => !picker.active && remove.mock.calls.length === 2);
  await Promise.all(remove.mock.results.map(({value}) => value));
  await click();
  expect(await page.evaluate('frames[0].document.title')).toBe('clicked');
  // Three switches and the end after the pick make four updates.
  expect(owner.requestUpdate).toHaveBeenCalledTimes(4);
});

test('without an answer about the attribute it can be started again', async () => {
  // No listener answers, so the timer rejects without a reason after a second.
  const picker = new SelectorPicker(Object.assign(new EventTarget(), {requestUpdate() {}}));
  await expect(picker.start()).rejects.toBeUndefined();
  expect(picker.active).toBe(false);
});

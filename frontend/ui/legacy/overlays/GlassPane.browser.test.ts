/*
 * Tests panes and dialogs in a real browser, since stacking, measured positions, focus and tab
 * order need actual layout and input. Panes shown, the container and the current dialog are state
 * shared by the whole module, so each test must leave them as it found them; the hook after each
 * test hides what is still open.
 */
import {afterEach, beforeAll, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Dialog} from './Dialog.ts';
import {GlassPane, GlassPanePanes} from './GlassPane.ts';

beforeAll(() => setUpPage());
afterEach(() => {
  // Hiding deletes the pane from this set during the loop, which a Set's iterator allows.
  for (const pane of GlassPanePanes) {
    pane.hide();
  }
  document.getElementById('page')?.remove();
});

function addPage(html: string): HTMLElement {
  const page = document.createElement('div');
  page.id = 'page';
  page.innerHTML = html;
  document.body.append(page);
  return page;
}

/**
 * Sends both events of a real press, because panes listen to both. Each can therefore trigger the
 * outside-click callback once.
 */
const press = (target: Element, x: number, y: number): void => {
  for (const type of ['pointerdown', 'mousedown']) {
    target.dispatchEvent(new MouseEvent(type, {bubbles: true, composed: true, clientX: x, clientY: y}));
  }
};

it('lies above the panes shown before', () => {
  const [first, second, third] = [new GlassPane(), new GlassPane(), new GlassPane()];
  first.show(document);
  second.show(document);
  // The z-index is 3000 + 1000 × the number of panes already shown: 0 for the first, 1 for the
  // second.
  expect([first.element.style.zIndex, second.element.style.zIndex]).toEqual(['3000', '4000']);
  first.hide();
  third.show(document);
  // One pane is left after the first hides, so the third gets 3000 + 1000 × 1 = 4000. That equals
  // the second's, and equal z-indexes stack in document order.
  expect(third.element.style.zIndex).toBe('4000');
});

it('places measured content beside its anchor and again when the container moves', () => {
  const pane = new GlassPane();
  pane.contentElement.createChild('div').style.cssText = 'width: 100px; height: 60px';
  pane.setSizeBehavior('MeasureContent');
  pane.setAnchorBehavior('PreferBottom');
  pane.setContentAnchorBox(new AnchorBox(200, 100, 50, 20));
  pane.show(document);
  // Below the anchor: its top 100 + height 20 + margin 3 = 123.
  expect(pane.contentElement.getBoundingClientRect()).toMatchObject({x: 190, y: 123, width: 100, height: 60});

  const container = addPage('');
  container.style.cssText = 'position: absolute; left: 150px; top: 0; width: 400px; height: 170px';
  GlassPane.setContainer(container);
  // Below, the content would end at 123 + 60 = 183, past the container's height of 170. It goes
  // above instead: 100 − 3 − 60 = 37.
  expect(pane.contentElement.getBoundingClientRect()).toMatchObject({x: 190, y: 37});
  // The anchor's centre is now at x = 45, left of the container's edge at 150, so the pane is
  // placed within the body instead and has room below again.
  pane.setContentAnchorBox(new AnchorBox(20, 100, 50, 20));
  expect(pane.contentElement.getBoundingClientRect()).toMatchObject({x: 10, y: 123});
  // The container is remembered per document, so later tests would otherwise be placed within an
  // element that is gone.
  GlassPane.setContainer(document.body);
});

it('tells of presses outside its content only', () => {
  const pane = new GlassPane();
  const onOutsideClick = vi.fn();
  pane.setOutsideClickCallback(onOutsideClick);
  pane.setMaxContentSize({width: 100, height: 100} as never);
  pane.setContentPosition(50, 50);
  pane.setPointerEventsBehavior('BlockedByGlassPane');
  pane.show(document);
  // Both presses are dispatched on the same element, so only the coordinates tell inside from
  // outside. The content covers 50 to 150 in both directions: 70 is within, 300 is not.
  press(pane.element, 70, 70);
  expect(onOutsideClick).not.toHaveBeenCalled();
  press(pane.element, 300, 300);
  // Once for pointerdown and once for mousedown.
  expect(onOutsideClick).toHaveBeenCalledTimes(2);
  pane.setOutsideClickCallback(() => pane.hide());
  press(pane.element, 300, 300);
  expect(pane.isShowing()).toBe(false);
});

it('a dialog keeps the tab key inside, and gives focus and tab stops back', async () => {
  const page = addPage(
    '<button id="before">a</button><div contenteditable id="text">b</div><p tabindex="3">c</p><p tabindex="-1">d</p>',
  );
  const [before, text, ordered, skipped] = page.children as unknown as HTMLElement[];
  before.focus();
  const dialog = new Dialog('test');
  dialog.contentElement.innerHTML = '<button id="one">1</button><button id="two">2</button>';
  dialog.show();
  const root = dialog.element.shadowRoot!;
  // Showing moves the focus to the content element itself, so the first Tab goes on to the first
  // button.
  expect(root.activeElement).toBe(dialog.contentElement);
  expect([before, text, ordered, skipped].map(element => element.tabIndex)).toEqual([-1, -1, -1, -1]);
  await userEvent.tab();
  expect(root.activeElement?.id).toBe('one');
  await userEvent.tab();
  expect(root.activeElement?.id).toBe('two');

  // Escape closes only without modifier keys.
  await userEvent.keyboard('{Shift>}{Escape}{/Shift}');
  expect(dialog.isShowing()).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(dialog.isShowing()).toBe(false);
  expect(document.activeElement).toBe(before);
  // The editable div had no tabindex attribute, so 0 was saved for it. The last paragraph was -1
  // from the start, was never saved and stays as it was.
  expect([before, text, ordered, skipped].map(element => element.tabIndex)).toEqual([0, 0, 3, -1]);
});

it('a dialog whose callback takes Escape stays open', async () => {
  const dialog = new Dialog('Test');
  dialog.setEscapeKeyCallback(event => event.consume(true));
  dialog.show();
  await userEvent.keyboard('{Escape}');
  expect(dialog.isShowing()).toBe(true);
  // Now the other way to stay open: no callback, but closing by Escape switched off.
  dialog.setEscapeKeyCallback(null);
  dialog.setCloseOnEscape(false);
  await userEvent.keyboard('{Escape}');
  expect(dialog.isShowing()).toBe(true);
});

it('a press in a pane that was opened from a dialog leaves the dialog open', () => {
  const dialog = new Dialog('Test');
  dialog.show();
  const menu = new GlassPane();
  menu.setPointerEventsBehavior('BlockedByGlassPane');
  // Shown after the dialog, the menu comes later in the set of panes, which is how the dialog
  // knows that a press there isn't outside.
  menu.show(document);
  press(menu.element, 2, 2);
  expect(dialog.isShowing()).toBe(true);
  menu.hide();
  // The same point counts as outside once the menu is gone.
  press(dialog.element, 2, 2);
  expect(dialog.isShowing()).toBe(false);
});

it('only one dialog shows, and one that has hidden lets its listener open the next', () => {
  const [first, second, third] = [new Dialog('Test'), new Dialog('Test'), new Dialog('Test')];
  const hidden = vi.fn();
  first.addEventListener('hidden', hidden);
  // Works because `hide` clears the current dialog before it dispatches the event; cleared
  // afterwards, the third would be shown but not be the current one.
  second.addEventListener('hidden', () => third.show());
  first.show();
  second.show();
  expect(hidden).toHaveBeenCalledOnce();
  expect(Dialog.getInstance()).toBe(second);
  second.hide();
  expect(Dialog.getInstance()).toBe(third);
  expect(third.isShowing()).toBe(true);
  third.hide();
  expect(Dialog.hasInstance()).toBe(false);
});

it('speaks inside the dialog that is shown, in turns and within limits', () => {
  const {one, two} = ARIAUtils.getOrCreateAlertElements();
  ARIAUtils.alert('Saved');
  expect([one.textContent, two.textContent]).toEqual(['Saved', '']);
  // The same text again goes to the other element and empties the first, so that there is a change
  // to announce.
  ARIAUtils.alert('Saved');
  expect([one.textContent, two.textContent]).toEqual(['', 'Saved']);

  const dialog = new Dialog('Test');
  dialog.show();
  ARIAUtils.alert('x'.repeat(20000));
  const [region] = dialog.contentElement.querySelectorAll('[role="alert"]');
  // Longer messages are cut to 10000 characters.
  expect(region.textContent).toHaveLength(10000);
  expect(two.textContent).toBe('Saved');
  dialog.hide();
  ARIAUtils.alert('Done');
  // The page's elements take up their own turns: the second spoke last, so the first is next,
  // whatever was said inside the dialog.
  expect(one.textContent).toBe('Done');
});

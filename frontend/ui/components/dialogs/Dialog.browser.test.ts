/*
 * Drives real dialogs in a browser and checks their geometry, the focus and the events that reach
 * the document. Each test starts with a new inspector element, a new anchor and an empty list of
 * events. The helper show gives most tests a dialog that is already open. Since rendering and
 * showing are scheduled, the tests wait for RenderCoordinator or poll before they look.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Dialog as GlassPaneDialog} from '#ui/legacy/overlays/Dialog.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {ButtonDialog} from './ButtonDialog.ts';
import {Dialog, type DialogOrigin} from './Dialog.ts';
import {ShortcutDialog} from './ShortcutDialog.ts';

/** Stands for the main view, in which dialogs stay. */
let inspector: HTMLElement;
let anchor: HTMLButtonElement;
/**
 * The types of the dialog events in the order in which they reached the document.
 */
const events: string[] = [];
const names = ['clickoutsidedialog', 'pointerleftdialog', 'forceddialogclose'];
const note = ({type}: Event) => events.push(type);

beforeEach(() => {
  setUpPage();
  events.length = 0;
  inspector = document.body.createChild('div');
  // Leaves the lowest 100 pixels of the page free, so that the inspector's area and the window
  // differ in height.
  inspector.style.cssText = 'position: absolute; inset: 0 0 100px 0';
  anchor = inspector.createChild('button');
  anchor.textContent = 'anchor';
  // Spans 200 to 260 across and 200 to 220 down, so its middle is at x = 230 and its lower edge at
  // y = 220. Positions expected below follow from this.
  anchor.style.cssText = 'position: absolute; left: 200px; top: 200px; width: 60px; height: 20px';
  for (const name of names) {
    document.addEventListener(name, note);
  }
});

afterEach(() => {
  // Takes the dialogs of the test out with it, and their disconnectedCallback closes those still
  // open.
  inspector.remove();
  for (const name of names) {
    document.removeEventListener(name, note);
  }
});

/**
 * Exists only after the first render of the dialog.
 */
const native = (dialog: Element): HTMLDialogElement => dialog.shadowRoot!.querySelector('dialog')!;

async function show(properties: Partial<Dialog> = {}): Promise<Dialog> {
  const dialog = new Dialog();
  Object.assign(dialog, {origin: anchor, windowBoundsService: {getRorEzuvuBoundingElement: () => inspector}});
  // Assigned second, so a test can replace the default origin.
  Object.assign(dialog, properties);
  // The fixed size makes the geometry predictable, and the input is there to receive the focus.
  dialog.innerHTML = '<div style="width: 300px; height: 100px"><input></div>';
  inspector.append(dialog);
  // The first render creates the native dialog; showing throws without it.
  await RenderCoordinator.done();
  await dialog.setDialogVisible(true);
  // Waits until the dialog's content observer has run.
  await RenderCoordinator.done();
  return dialog;
}

describe('a dialog', () => {
  // The numbers are the expected middle and upper edge. Null keeps the default anchor, which gives
  // 230 and 220. For the box the middle is (300 + 500) / 2 = 400, and the dialog begins at its
  // lower edge, 40.
  it.each<[string, DialogOrigin, number, number]>([
    ['an element', null, 230, 220],
    ['a point', {x: 400, y: 300}, 400, 300],
    ['a box', {left: 300, right: 500, top: 10, bottom: 40}, 400, 40],
    ['what a function gives', () => ({x: 500, y: 100}), 500, 100],
  ])('stands below %s', async (_name, origin, middle, top) => {
    const shown = vi.fn();
    const dialog = await show({...(origin && {origin}), dialogShownCallback: shown});
    const box = native(dialog).getBoundingClientRect();
    expect([(box.left + box.right) / 2, box.top]).toEqual([middle, top]);
    expect(shown).toHaveBeenCalledOnce();
    expect([dialog.bestVerticalPosition, dialog.bestHorizontalAlignment]).toEqual(['bottom', 'center']);
    expect(dialog.getDialogBounds()).toMatchObject({x: box.x, y: box.y, width: box.width, height: box.height});
  });

  it('without an anchor stands in the middle of the inspector, and fits into it', async () => {
    const dialog = await show({origin: 'MODAL'});
    const area = inspector.getBoundingClientRect();
    const box = native(dialog).getBoundingClientRect();
    expect((box.left + box.right) / 2).toBeCloseTo(area.width / 2, 0);
    expect((box.top + box.bottom) / 2).toBeCloseTo(area.height / 2, 0);
    await dialog.setDialogVisible(false);
    (dialog.firstElementChild as HTMLElement).style.height = '5000px';
    await dialog.setDialogVisible(true);
    // Content of 5000 pixels makes the maximum height take effect, which leaves 30 pixels of the
    // area free.
    expect(native(dialog).getBoundingClientRect().height).toBe(area.height - 30);
  });

  it('gives the focus back when it closes', async () => {
    // The browser remembers what had the focus when a modal dialog opens and returns to it on
    // closing.
    anchor.focus();
    const dialog = await show();
    expect(document.activeElement).toBe(dialog.querySelector('input'));
    await dialog.setDialogVisible(false);
    // Closing on request sends no forceddialogclose.
    expect([document.activeElement, events]).toEqual([anchor, []]);
  });

  it('makes way for one of the older kind, such as the command menu, which then gets the keys', async () => {
    const dialog = await show();
    const menu = new GlassPaneDialog('Menu');
    const input = menu.contentElement.createChild('input') as HTMLInputElement;
    menu.setDefaultFocusedElement(input);
    menu.show();
    // While a modal dialog is open the rest of the page is inert, so the text reaches the menu's
    // input only if the dialog has closed.
    await userEvent.keyboard('text');
    menu.hide();
    expect([native(dialog).open, input.value, events]).toEqual([false, 'text', ['forceddialogclose']]);
  });

  it('asked to close before it was shown does not show', async () => {
    const dialog = await show();
    await dialog.setDialogVisible(false);
    const showing = dialog.setDialogVisible(true);
    // Clears the pending request, so the write that #show has scheduled finds it unwanted and
    // opens nothing.
    void dialog.setDialogVisible(false);
    await showing;
    expect(native(dialog).open).toBe(false);
  });
});

describe('Escape', () => {
  it.each([true, false])('with closeOnESC %s', async closeOnESC => {
    const dialog = await show({closeOnESC});
    // Pressed twice, because the second press must neither close a dialog that ignores Escape nor
    // send a second event.
    await userEvent.keyboard('{Escape}{Escape}');
    await RenderCoordinator.done();
    expect([native(dialog).open, events]).toEqual(closeOnESC ? [false, ['forceddialogclose']] : [true, []]);
  });
});

describe('the pointer', () => {
  // Bubbling and composed like real pointer events, so they would reach the inspector if the
  // dialog didn't stop them.
  const at = (clientX: number, clientY: number, pointerType = 'mouse'): PointerEventInit => {
    return {clientX, clientY, pointerType, bubbles: true, composed: true};
  };

  // The point (230, 250) lies in the dialog and (700, 500) far outside. An empty pointer type
  // stands for a click made with the keyboard, which counts as outside nowhere. Moving onto the
  // anchor doesn't count as leaving, but moving beside it does.
  it.each([
    ['click', at(230, 250), []],
    ['click', at(700, 500), ['clickoutsidedialog']],
    ['click', at(700, 500, ''), []],
    ['pointermove', at(230, 250), []],
    // On the anchor, and beside it
    ['pointermove', at(230, 210), []],
    ['pointermove', at(300, 210), ['pointerleftdialog']],
  ])('%s at %j', async (type, init, expected) => {
    const dialog = await show();
    const seenOutside = vi.fn();
    inspector.addEventListener(type, seenOutside);
    // Dispatched on the native dialog even for points outside its box, as the backdrop of a modal
    // dialog belongs to it.
    native(dialog).dispatchEvent(new PointerEvent(type, init));
    expect([native(dialog).open, events]).toEqual([true, expected]);
    // The original event is stopped in every case, even where the dialog ignores it.
    expect(seenOutside).not.toHaveBeenCalled();
  });

  // The dialog begins at y = 220 and its content is 100 pixels high, so 250 is inside it and 500
  // is below it.
  it.each([
    [250, true, true],
    [500, true, false],
    [500, false, true],
  ])('turning the wheel at %i with closeOnScroll %s leaves it open: %s', async (clientY, closeOnScroll, isOpen) => {
    const dialog = await show({closeOnScroll});
    native(dialog).dispatchEvent(new WheelEvent('wheel', {clientX: 230, clientY, bubbles: true, composed: true}));
    await RenderCoordinator.done();
    expect([native(dialog).open, events.length]).toEqual([isOpen, isOpen ? 0 : 1]);
  });
});

it('stays open whatever changes behind it, follows its anchor, and closes without it', async () => {
  const dialog = await show();
  const left = () => native(dialog).getBoundingClientRect().left;
  const before = left();
  // Wakes the content observer, but the anchor hasn't moved, so the dialog must stay where it is.
  inspector.append(document.createElement('p'));
  await RenderCoordinator.done();
  expect([native(dialog).open, left()]).toEqual([true, before]);
  anchor.style.left = '300px';
  // A changed style alone doesn't wake the observer, which watches only for added and removed
  // nodes. This paragraph does, and the dialog then finds its anchor 100 pixels further right.
  inspector.append(document.createElement('p'));
  await expect.poll(left).toBe(before + 100);
  // An element outside the page has a box without size, which the dialog takes as the loss of its
  // anchor.
  anchor.remove();
  await expect.poll(() => native(dialog).open).toBe(false);
  expect(events).toEqual(['forceddialogclose']);
});

it('taken out of the page while open, it comes back closed', async () => {
  const dialog = await show();
  dialog.remove();
  inspector.append(dialog);
  await RenderCoordinator.done();
  // Checks the host's own attribute too, which is set on placing and has to go when the dialog is
  // hidden.
  expect([native(dialog).open, dialog.hasAttribute('open')]).toEqual([false, false]);
  await dialog.setDialogVisible(true);
  expect(native(dialog).open).toBe(true);
});

it('asked to show after it has left the page, it stays closed', async () => {
  const dialog = await show();
  dialog.remove();
  // The write drops the request because the element isn't connected. It clears the pending flag as
  // well, or the request after the return below would be ignored.
  await dialog.setDialogVisible(true);
  expect(native(dialog).open).toBe(false);
  inspector.append(dialog);
  await dialog.setDialogVisible(true);
  expect(native(dialog).open).toBe(true);
});

it('a button opens and closes its dialog', async () => {
  const element = new ButtonDialog();
  element.textContent = 'content';
  element.data = {variant: 'icon', iconName: 'info', iconTitle: 'More', closeButton: true, dialogTitle: 'Title'};
  inspector.append(element);
  await RenderCoordinator.done();
  const dialog = element.shadowRoot!.querySelector('rorezuvu-dialog')!;
  const isOpen = () => native(dialog).open;
  await userEvent.click(element.shadowRoot!.querySelector('rorezuvu-button')!);
  await expect.poll(isOpen).toBe(true);
  await userEvent.keyboard('{Escape}');
  // ButtonDialog turns closeOnESC off unless its data asks for it.
  expect(isOpen()).toBe(true);
  await userEvent.click(dialog.shadowRoot!.querySelector('rorezuvu-button')!);
  await expect.poll(isOpen).toBe(false);
  // Opens without a click this time. These data have no close button, so a click outside has to
  // close the dialog.
  element.data = {variant: 'icon', iconName: 'info', openOnRender: true};
  await expect.poll(isOpen).toBe(true);
  // The modal dialog covers the body, so the check that the body itself would receive the click is
  // skipped with force.
  await userEvent.click(document.body, {position: {x: 700, y: 600}, force: true});
  await expect.poll(isOpen).toBe(false);
});

it('the list of shortcuts opens when told, and stays closed when the user has closed it', async () => {
  const element = new ShortcutDialog();
  const shortcuts = [
    {
      title: 'Copy',
      bindings: [
        ['Ctrl', 'C'],
        ['Ctrl', 'Insert'],
      ],
    },
    {title: 'Refresh', bindings: [['F5']]},
  ];
  element.prependElement(document.createElement('fieldset'));
  element.data = {shortcuts, open: true};
  inspector.append(element);
  const buttonDialog = () => element.shadowRoot!.querySelector('rorezuvu-button-dialog');
  // Optional at each step, because the nested elements render one after another and polling starts
  // before they exist.
  const dialog = () => buttonDialog()?.shadowRoot?.querySelector('rorezuvu-dialog');
  await expect.poll(() => dialog()?.shadowRoot?.querySelector('dialog')?.open).toBe(true);
  const rows = [...element.shadowRoot!.querySelectorAll('li')];
  expect(rows[0]!.firstElementChild?.localName).toBe('fieldset');
  const bindings = rows.map(row => [...row.querySelectorAll('.binding')].map(keys => keys.children.length));
  // The first row holds the prepended element and no keys. "Copy" has two bindings of two keys
  // each, "Refresh" one binding of one key.
  expect(bindings).toEqual([[], [2, 2], [1]]);
  await dialog()!.setDialogVisible(false);
  // New data that don't ask for opening must leave the closed list as it is.
  element.data = {shortcuts};
  await RenderCoordinator.done();
  expect(native(dialog()!).open).toBe(false);
});

/*
 * Tests the button in a real browser, mostly by looking at the inner button of its shadow tree.
 * Setting a property renders synchronously, so most tests assert right after it; only slotted
 * children need a wait, through `slotted`. A fresh button is connected before each test and the
 * body emptied afterwards, while listeners put on the body itself have to be removed by the test
 * that added them.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Button, type ButtonData} from './Button.ts';

let button: Button;
/**
 * Reads `button` at the time of the call, so it finds the current test's element; pass a copy to
 * look into that one instead.
 */
const inner = (of = button): HTMLButtonElement => of.shadowRoot!.querySelector('button')!;
const iconName = (): string | null | undefined => inner().querySelector('rorezuvu-icon')?.getAttribute('name');

beforeEach(() => {
  button = new Button();
  document.body.append(button);
});
afterEach(() => document.body.replaceChildren());

/** Waits until the page has assigned the children to the slot. */
async function slotted(text: string): Promise<void> {
  button.append(text);
  await new Promise(requestAnimationFrame);
}

describe('looks', () => {
  it('is a regular primary button from the start, and where data leave a gap', () => {
    expect(inner().className).toBe('primary');
    // Empty strings stand for a size and type that are not filled in; they must fall back just as
    // undefined does.
    button.data = {variant: 'text', size: '' as 'SMALL', type: '' as 'submit'};
    expect(inner().className).toBe('text');
    expect(button.type).toBe('button');
  });

  it.each<[ButtonData, string]>([
    [{variant: 'primary_toolbar', iconName: 'gear', size: 'SMALL'}, 'toolbar primary-toolbar only-icon small'],
    [{variant: 'icon', iconName: 'gear', size: 'MICRO', checked: true}, 'icon checked only-icon micro'],
    [
      {variant: 'icon_toggle', iconName: 'gear', toggleType: 'red-toggle', toggled: true},
      'icon red-toggle toggled only-icon',
    ],
    [{variant: 'outlined', active: true}, 'outlined active'],
  ])('%o has the classes "%s"', (data, classes) => {
    button.data = data;
    // Compared as sets, because the order of the classes has no meaning.
    expect(new Set(inner().classList)).toEqual(new Set(classes.split(' ')));
  });

  it('shows the mark, the spinner and the label after the icon', async () => {
    button.data = {variant: 'tonal', iconName: 'gear', spinner: true, longClickable: true};
    await slotted('Label');
    // Icons are told by their `name` attribute; the spinner and the slot have none and show up by
    // their tag.
    expect([...inner().children].map(child => child.getAttribute('name') ?? child.localName)).toEqual([
      'gear',
      'triangle-bottom-right',
      'span',
      'slot',
    ]);
    expect(inner().classList.contains('text-with-icon')).toBe(true);
  });

  it('annotates itself only with a context', () => {
    expect(inner().hasAttribute('jslog')).toBe(false);
    button.jslogContext = 'clear';
    expect(inner().getAttribute('jslog')).toBe('Action; track: click; context: clear');
    button.jslogContext = '';
    expect(inner().hasAttribute('jslog')).toBe(false);
  });

  it('gives a copy its whole state', () => {
    button.data = {variant: 'icon_toggle', iconName: 'filter', toggled: true, title: 'Filter'};
    const copy = button.cloneNode(true) as Button;
    expect(inner(copy).outerHTML).toBe(inner().outerHTML);
    // Changing the copy must not reach the original, which it would if both shared one state
    // object.
    copy.toggled = false;
    expect(button.toggled).toBe(true);
  });
});

it.each<[ButtonData, string]>([
  [{} as ButtonData, 'Button requires a variant to be defined'],
  [{variant: 'toolbar'}, 'Toolbar button requires an icon'],
  [{variant: 'primary_toolbar', iconName: 'gear'}, 'Toolbar button does not accept children'],
  [{variant: 'icon'}, 'Icon button requires an icon'],
  [{variant: 'icon', iconName: 'gear'}, 'Icon button does not accept children'],
])('refuses %o around a blank: %s', async (data, message) => {
  // The blank is accepted here, as the button is still a primary one. It counts as a child all the
  // same, so the data that follow are refused for it, unless the variant or icon is missing, which
  // is checked first.
  await slotted(' ');
  expect(() => (button.data = data)).toThrow(message);
});

describe('clicks', () => {
  it.each<[Partial<ButtonData>, boolean]>([
    [{}, true],
    [{toggleOnClick: false}, false],
    [{iconName: undefined}, false],
    [{variant: 'toolbar'}, false],
  ])('with %o toggles: %s, before the listeners run', (data, toggles) => {
    button.data = {variant: 'icon_toggle', iconName: 'filter', toggledIconName: 'filter-filled', ...data};
    // The data leave `toggled` undefined, and then the attribute is absent rather than "false".
    expect(inner().hasAttribute('aria-pressed')).toBe(false);
    let seen: boolean | undefined;
    // Records the state during the click, not after it, which proves that toggling comes before an
    // ordinary listener on the element.
    button.addEventListener('click', () => (seen = button.toggled));
    inner().click();
    expect(seen).toBe(toggles);
    expect(inner().getAttribute('aria-pressed')).toBe(toggles ? 'true' : null);
    // The `in` check tells the row that explicitly removes the icon, where no icon is left to
    // name, from the rows that don't mention it and keep "filter".
    expect(iconName()).toBe(
      toggles ? 'filter-filled' : data.iconName === undefined && 'iconName' in data ? undefined : 'filter',
    );
  });

  it('go no further from a disabled button', () => {
    const outside = vi.fn();
    document.body.addEventListener('click', outside);
    button.disabled = true;
    const click = new MouseEvent('click', {bubbles: true, cancelable: true});
    // Sent to the host, because a disabled inner button would not pass on a click of its own.
    button.dispatchEvent(click);
    document.body.removeEventListener('click', outside);
    expect(outside).not.toHaveBeenCalled();
    expect(click.defaultPrevented).toBe(true);
  });

  it('submit and reset the form around the button', () => {
    const form = document.createElement('form');
    form.innerHTML = '<input value="before">';
    const input = form.querySelector('input')!;
    // Returns the submitter so that the test can check it is the custom element and not the button
    // inside it.
    const submit = vi.fn((event: SubmitEvent) => event.submitter);
    form.addEventListener('submit', submit);
    form.append(button);
    document.body.append(form);

    button.type = 'submit';
    inner().click();
    expect(submit).toHaveReturnedWith(button);
    expect(submit).toHaveBeenCalledOnce();
    input.value = 'after';
    button.type = 'reset';
    inner().click();
    expect(input.value).toBe('before');
    // Still the single call from before: a reset must not submit as well.
    expect(submit).toHaveBeenCalledOnce();
  });

  it('come from Enter and Space, which containers do not see', async () => {
    const clicked = vi.fn();
    const keys = vi.fn();
    button.addEventListener('click', clicked);
    document.body.addEventListener('keydown', keys);
    button.focus();
    // The blank between the braces is itself a key press, so three keys are typed: Enter, Space
    // and ArrowDown.
    await userEvent.keyboard('{Enter} {ArrowDown}');
    document.body.removeEventListener('keydown', keys);
    expect(clicked).toHaveBeenCalledTimes(2);
    expect(keys.mock.calls.map(([event]) => event.key)).toEqual(['ArrowDown']);
  });
});

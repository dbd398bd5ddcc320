/*
 * Runs the dialog in a real browser with real key presses, and checks both the promise it returns
 * and the state of its button. Each test keeps the promise, acts on the dialog, and awaits the
 * answer only after a button was pressed.
 */
import {beforeEach, describe, expect, it} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {findFaults} from '#testing/appearance.ts';
import {setUpPage} from '#testing/page.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {TypeToAllowDialog} from './TypeToAllowDialog.ts';

beforeEach(() => setUpPage());

const press = (name: string) => page.getByRole('button', {name}).click();

describe('the dialog that wants a phrase', () => {
  const show = () =>
    TypeToAllowDialog.show({
      header: 'Do you trust this code?',
      message:
        'Don’t paste code that you don’t understand or haven’t reviewed yourself.\nType ‘allow pasting’ to allow it.',
      typePhrase: 'allow pasting',
      inputPlaceholder: 'Type ‘allow pasting’',
      jslogContext: {dialog: 'self-xss-warning', input: 'allow-pasting'},
    });

  it.each([
    ['allow pasting', true],
    ['Allow pasting', false],
    ['allow pasting ', false],
  ])('takes "%s" for %s', async (text, expected) => {
    // Awaiting here would hang, since the promise settles only once a button is pressed.
    const isAllowed = show();
    // No field is clicked first, so this also relies on the dialog focusing its input.
    await userEvent.keyboard(text);
    expect(findFaults(document.body)).toEqual([]);
    await press('Allow');
    expect(await isAllowed).toBe(expected);
    expect(Dialog.hasInstance()).toBe(false);
  });

  it('takes nothing that is pasted, and no empty text', async () => {
    const isAllowed = show();
    const allow = page.getByRole('button', {name: 'Allow'});
    await userEvent.keyboard('x');
    await expect.element(allow).toBeEnabled();
    // Selects and cuts the "x", which empties the field and leaves something on the clipboard for
    // the paste below.
    await userEvent.keyboard('{Control>}ax{/Control}');
    await expect.element(allow).toBeDisabled();
    await userEvent.keyboard('{Control>}v{/Control}');
    await expect.element(page.getByRole('textbox')).toHaveValue('');
    await press('Close');
    expect(await isAllowed).toBe(false);
  });
});

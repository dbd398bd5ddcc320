/*
 * Checks in a browser that four ways of ending the first-use dialog give the right answer, and
 * that asking to learn more doesn't end it. Each case opens the dialog, looks for faults in its
 * appearance, presses the button for learning more and only then ends it.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {findFaults} from '#testing/appearance.ts';
import {setUpPage} from '#testing/page.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {FreDialog} from './FreDialog.ts';

beforeEach(() => setUpPage());

const press = (name: string) => page.getByRole('button', {name}).click();
/**
 * Clicks near the top left corner of the body, beside the dialog.
 */
const pressOutside = () => userEvent.click(document.body, {position: {x: 1, y: 1}});

describe('the dialog before the first use', () => {
  const onLearnMoreClick = vi.fn();
  const show = () =>
    FreDialog.show({
      header: {iconName: 'info', text: 'Labels can be made for you'},
      reminderItems: [
        {iconName: 'warning', content: 'They may be wrong.'},
        {
          iconName: 'document',
          content: 'What the app does is sent to a service, and may be seen by people who improve it.',
        },
      ],
      onLearnMoreClick,
      ariaLabel: 'First use',
    });

  it.each([
    ['Got it', () => press('Got it'), true],
    ['Cancel', () => press('Cancel'), false],
    ['Escape', () => userEvent.keyboard('{Escape}'), false],
    ['a click beside it', pressOutside, false],
  ])('ends by %s', async (_name, end, expected) => {
    // Kept as a promise, since awaiting it here would wait for an answer that is given only
    // further down.
    const isAccepted = show();
    expect(findFaults(document.body)).toEqual([]);
    await press('Learn more');
    expect(onLearnMoreClick).toHaveBeenCalledOnce();
    // The mock is shared by the cases, so its calls are cleared for the next check of a single
    // call.
    onLearnMoreClick.mockClear();
    expect(Dialog.hasInstance()).toBe(true);
    await end();
    expect(await isAccepted).toBe(expected);
  });
});

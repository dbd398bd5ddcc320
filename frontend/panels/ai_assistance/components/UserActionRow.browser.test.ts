/*
 * Runs the feedback row in a real browser, since the second test depends on layout and scrolling.
 * `show` mounts a row at a fixed width and returns the mock that records feedback; the tests then
 * act through visible buttons and check the calls.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {UserActionRow} from './UserActionRow.ts';

beforeEach(() => setUpPage());
afterEach(() => document.body.replaceChildren());

function show(parameters: Partial<UserActionRow>, width = 600) {
  const row = new UserActionRow();
  const onFeedbackSubmit = vi.fn();
  // `parameters` come last and win over the defaults. The width is set before showing, so that the
  // first measurement already uses it.
  Object.assign(row, {showRateButtons: true, canShowFeedbackForm: true, onFeedbackSubmit, ...parameters});
  row.markAsRoot();
  row.element.style.width = `${width}px`;
  row.show(document.body);
  return onFeedbackSubmit;
}

const button = (name: string) => page.getByRole('button', {name});

it('reports each rating at once, and a comment when there is one', async () => {
  const onFeedbackSubmit = show({});
  await userEvent.click(button('Good response'));
  // Goes straight from one rating to the other, so no withdrawal is reported in between.
  await userEvent.click(button('Bad response'));
  await expect.element(button('Submit')).toBeDisabled();
  await userEvent.type(page.getByPlaceholder('Provide additional feedback'), 'Too short{Enter}');
  expect(button('Submit').query()).toBeNull();
  // Sending the comment closed the form but kept the rating, so this click takes it back and
  // yields the last call, SENTIMENT_UNSPECIFIED.
  await userEvent.click(button('Bad response'));
  expect(onFeedbackSubmit.mock.calls).toEqual([
    ['POSITIVE'],
    ['NEGATIVE'],
    ['NEGATIVE', 'Too short'],
    ['SENTIMENT_UNSPECIFIED'],
  ]);
});

it('scrolls to the suggestions that have no room', async () => {
  const onSuggestionClick = vi.fn();
  const suggestions = ['first', 'second', 'third', 'fourth'].map(name => `The ${name} of many questions`);
  // Four long suggestions do not fit into 500 pixels, so the row overflows to the right only.
  show({suggestions, onSuggestionClick}, 500);
  await expect.element(button('Scroll to next suggestions')).toBeVisible();
  expect(button('Scroll to previous suggestions').query()).toBeNull();
  await userEvent.click(button('Scroll to next suggestions'));
  await expect.element(button('Scroll to previous suggestions')).toBeVisible();
  await userEvent.click(button('fourth'));
  expect(onSuggestionClick).toHaveBeenCalledWith(suggestions[3]);
});

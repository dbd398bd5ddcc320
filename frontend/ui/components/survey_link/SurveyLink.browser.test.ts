/*
 * Runs the link in a real page with hosts that are plain callbacks, and follows it from the offer
 * to the outcome of the survey.
 */
import {expect, it} from 'vitest';
import {SurveyLink, type SurveyLinkData} from './SurveyLink.ts';

/**
 * Permission is answered at once, within the assignment of `data`, so the link is there when this
 * returns. The answer about the survey comes in a later task, which leaves time to see the waiting
 * state.
 */
function offer(answers: {canShow: boolean; isShown?: boolean}, link = new SurveyLink()): SurveyLink {
  document.body.append(link);
  link.data = {
    trigger: 'new-tree',
    promptText: 'Is it good?',
    canShowSurvey: (_trigger, callback) => callback({canShowSurvey: answers.canShow}),
    showSurvey: (_trigger, callback) => setTimeout(() => callback({surveyShown: Boolean(answers.isShown)})),
  };
  return link;
}

const textOf = ({shadowRoot}: SurveyLink): string => shadowRoot!.textContent!.trim();

it('is empty where no survey is allowed', () => {
  expect(textOf(offer({canShow: false}))).toBe('');
});

it.each([
  [true, 'Thank you for your feedback'],
  [false, 'An error occurred with the survey'],
])('tells whether the survey came: %s', async (isShown, text) => {
  const link = offer({canShow: true, isShown});
  // The element found here stays valid, as later renders update the same button.
  const button = link.shadowRoot!.querySelector('button')!;
  expect([textOf(link), button.disabled, button.tabIndex]).toEqual(['Is it good?', false, 0]);
  button.click();
  expect([textOf(link), button.disabled, button.className]).toEqual(['Opening survey …', true, 'link pending-link']);
  await expect.poll(() => textOf(link)).toBe(text);
  expect([button.disabled, button.tabIndex, button.ariaDisabled]).toEqual([true, -1, 'true']);
});

// Keeps the callback of the first survey and calls it after the second has taken its place. The
// second never answers, so any text could only come from the late answer.
it('does not take a late answer for one about its new survey', () => {
  const link = new SurveyLink();
  let answer: Parameters<SurveyLinkData['canShowSurvey']>[1] = () => {};
  const showSurvey = (): void => {};
  link.data = {trigger: 'a', promptText: 'First', canShowSurvey: (_, callback) => (answer = callback), showSurvey};
  link.data = {trigger: 'b', promptText: 'Second', canShowSurvey: () => {}, showSurvey};
  answer({canShowSurvey: true});
  expect(textOf(link)).toBe('');
});

/*
 * Checks that a preview toggle switches its experiment and that its links and helper text depend
 * on which addresses and texts are given. The experiment is registered once and keeps its state
 * between toggles.
 */
import {expect, it, vi} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import {setUpPage} from '#testing/page.ts';
import {PreviewToggle, type PreviewToggleData} from './PreviewToggle.ts';

setUpPage();
experiments.register('new-tree', 'New tree');

/**
 * The given data is spread last, so it overrides the defaults. Each call replaces the toggle shown
 * before.
 */
function show(data: Partial<PreviewToggleData>): ShadowRoot {
  const toggle = new PreviewToggle();
  toggle.data = {name: 'Tree', helperText: null, feedbackURL: null, experiment: 'new-tree', ...data};
  document.body.replaceChildren(toggle);
  return toggle.shadowRoot!;
}

it('turns its experiment on and off', () => {
  const onChangeCallback = vi.fn();
  for (const isOn of [true, false]) {
    const box = show({onChangeCallback}).querySelector('input')!;
    // The second round builds a new toggle, which must start checked because the first round left
    // the experiment on.
    expect(box.checked).toBe(!isOn);
    box.click();
    expect(experiments.isEnabled('new-tree')).toBe(isOn);
  }
  expect(onChangeCallback.mock.calls).toEqual([[true], [false]]);
});

// Helper text without a feedback address is not shown at all.
it.each<[Partial<PreviewToggleData>, string[], string]>([
  [{helperText: 'It is new.'}, [], ''],
  [{feedbackURL: 'https://a.test/'}, ['Send feedback'], ''],
  [
    {feedbackURL: 'https://a.test/', helperText: 'It is new.', learnMoreURL: 'https://b.test/'},
    ['Learn More', 'Send us your feedback.'],
    'It is new. Send us your feedback.',
  ],
])('%j', (data, links, helper) => {
  const root = show(data);
  expect([...root.querySelectorAll('x-link')].map(link => link.textContent)).toEqual(links);
  expect(root.querySelector('.helper')!.textContent!.trim()).toBe(helper);
});

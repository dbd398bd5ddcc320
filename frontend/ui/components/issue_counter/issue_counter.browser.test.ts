/*
 * Draws the issue counter and the issue link in a browser page and reads the result from their
 * shadow roots. The counter gets an event-sending object with fixed counts as its manager, so a
 * test can raise the update event itself. The link gets plain objects with just the methods it
 * calls, and a promise that the test settles decides when the issue is known.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Issue, IssueKind} from '#models/issues_manager/Issue.ts';
import type {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import type {EventTypes, IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {getIssueCountsEnumeration, IssueCounter, type IssueCounterData} from './IssueCounter.ts';
import {IssueLinkIcon, type IssueLinkIconData} from './IssueLinkIcon.ts';

/**
 * Inherits real event dispatch, which the test of the update pace needs. The numbers come in the
 * order page errors, breaking changes, improvements, so `managerWith(1, 0, 3)` has one page error
 * and three improvements.
 */
class Counts extends ObjectWrapper<EventTypes> {
  readonly #counts: Record<IssueKind, number>;

  constructor([PageError, BreakingChange, Improvement]: readonly number[]) {
    super();
    this.#counts = {PageError, BreakingChange, Improvement};
  }

  numberOfIssues(kind: IssueKind): number {
    return this.#counts[kind];
  }
}
const managerWith = (...counts: number[]) => new Counts(counts) as unknown as IssuesManager;

beforeEach(() => document.body.replaceChildren());

describe('the counter', () => {
  // Gives the icons first and then the count texts, each in document order. An icon is known by
  // the second part of its name: 'issue-exclamation-filled' becomes 'exclamation'.
  function show(data: IssueCounterData): string[] {
    const counter = new IssueCounter();
    counter.data = {throttlerTimeout: 0, ...data};
    document.body.append(counter);
    const root = counter.shadowRoot!.querySelector('icon-button')!.shadowRoot!;
    const icons = [...root.querySelectorAll('rorezuvu-icon')].map(icon => icon.data.iconName.split('-')[1]);
    return [...icons, ...[...root.querySelectorAll('.icon-button-title')].map(title => title.textContent!)];
  }

  // For 0, 2 and 5 the most important kind is the breaking change, since there are no page errors.
  // With three zeros that mode still shows improvements with 0, while `OmitEmpty` shows nothing.
  it.each([
    ['OmitEmpty', [0, 2, 5], ['exclamation', 'text', '2', '5']],
    ['ShowAlways', [0, 2, 5], ['cross', 'exclamation', 'text', '0', '2', '5']],
    ['OnlyMostImportant', [0, 2, 5], ['exclamation', '2']],
    ['OnlyMostImportant', [0, 0, 0], ['text', '0']],
    ['OmitEmpty', [0, 0, 0], []],
  ] as const)('shows in mode %s of %j the groups %j', (displayMode, counts, expected) => {
    expect(show({issuesManager: managerWith(...counts), displayMode})).toEqual(expected);
  });

  it('follows its manager, at once and then at its pace', async () => {
    const [first, second] = [managerWith(1, 0, 0), managerWith(2, 0, 0)];
    const tooltipCallback = vi.fn();
    const counter = new IssueCounter();
    counter.data = {issuesManager: first, tooltipCallback, throttlerTimeout: 0};
    counter.data = {issuesManager: second, tooltipCallback, throttlerTimeout: 60};
    await expect.poll(() => tooltipCallback.mock.calls.length).toBe(2);
    // One event from the replaced manager and nine from the current one lead to a single further
    // call: still 2 right after them, and 3 once the 60 ms have passed within the wait of 200 ms.
    first.dispatchEventToListeners('IssuesCountUpdated');
    for (let i = 0; i < 9; i++) {
      second.dispatchEventToListeners('IssuesCountUpdated');
    }
    expect(tooltipCallback).toHaveBeenCalledTimes(2);
    await new Promise(resolve => setTimeout(resolve, 200));
    expect(tooltipCallback).toHaveBeenCalledTimes(3);
  });

  it('is put into words', () => {
    expect(getIssueCountsEnumeration(managerWith(1, 0, 3))).toBe('1 page error, 3 possible improvements');
    expect(getIssueCountsEnumeration(managerWith(1, 0, 3), false)).toBe(
      '1 page error, 0 breaking changes, 3 possible improvements',
    );
  });
});

describe('the link', () => {
  // Without a description no title is looked up, so the tooltip stays at the general text.
  const issue = {getKind: () => 'BreakingChange', getDescription: () => null} as unknown as Issue;

  async function show(data: IssueLinkIconData): Promise<() => HTMLButtonElement> {
    const icon = new IssueLinkIcon();
    icon.data = data;
    document.body.append(icon);
    await RenderCoordinator.done({waitForWork: true});
    // A function, so that each use finds the button as it is after the latest drawing.
    return () => icon.shadowRoot!.querySelector('button')!;
  }
  const iconOf = (button: HTMLButtonElement) => button.querySelector('rorezuvu-icon')!.getAttribute('name');

  it('leads to the issue, once it is known', async () => {
    const {promise, resolve} = Promise.withResolvers<Issue>();
    const issueResolver = {waitFor: () => promise} as unknown as IssueResolver;
    const revealOverride = vi.fn(async () => {});
    const additionalOnClickAction = vi.fn();
    const button = await show({issueId: '1', issueResolver, revealOverride, additionalOnClickAction});
    // Comes before the issue is known: nothing is revealed, but the additional action runs.
    button().click();
    expect([iconOf(button()), button().title]).toEqual(['issue-questionmark-filled', 'Issue unavailable at this time']);
    resolve(issue);
    await expect.poll(() => button().className).toBe('link');
    button().click();
    // A click with a button other than the main one is ignored, so the counts end at one reveal
    // and two additional actions.
    button().dispatchEvent(new MouseEvent('click', {button: 1}));
    expect([iconOf(button()), button().title]).toEqual([
      'issue-exclamation-filled',
      'Click to show issue in the issues tab',
    ]);
    expect(revealOverride.mock.calls).toEqual([[issue]]);
    expect(additionalOnClickAction).toHaveBeenCalledTimes(2);
  });

  it('stays without an issue that never comes', async () => {
    const issueResolver = {waitFor: () => Promise.reject(new Error('never'))} as unknown as IssueResolver;
    const button = await show({issueId: '1', issueResolver});
    expect(iconOf(button())).toBe('issue-questionmark-filled');
  });

  it('has to know what to lead to', () => {
    const icon = new IssueLinkIcon();
    expect(() => (icon.data = {})).toThrow('Either `issue` or `issueId` must be provided');
    expect(() => (icon.data = {issueId: '1'})).toThrow('An `issueResolver` must be provided');
  });
});

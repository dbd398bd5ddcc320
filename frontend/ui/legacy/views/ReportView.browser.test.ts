/*
 * Runs ReportView and its sections in a real page, so that visibility is what the browser computes
 * and not just a class name. Each test begins with show(), which puts a fresh report into the
 * shared variable, and the hook detaches it afterwards.
 */
import {afterEach, beforeAll, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {ReportView, type Section} from './ReportView.ts';

beforeAll(() => setUpPage());
let report: ReportView;
afterEach(() => report.detach());

function show(title?: string): void {
  report = new ReportView(title);
  // There is no parent widget here, so the report has to be a root before it goes into the body.
  report.markAsRoot();
  report.show(document.body);
}

it('shows its header while it has a title', () => {
  show();
  const isVisible = (): boolean => report.getHeaderElement().checkVisibility();
  expect(isVisible()).toBe(false);
  report.setTitle('Title');
  report.setSubtitle('Subtitle');
  expect([isVisible(), report.getHeaderElement().textContent]).toEqual([true, 'TitleSubtitle']);
  report.setTitle('');
  expect(isVisible()).toBe(false);
});

it('has one field for a name', () => {
  show('Title');
  const section = report.appendSection('');
  const value = section.appendField('Name', 'a');
  // Without a text, the second call finds the same element and leaves its 'a' alone.
  expect([section.appendField('Name'), value.textContent]).toEqual([value, 'a']);
  section.appendFlexedField('Name', 'b');
  section.setFieldVisible('Name', false);
  expect([section.fieldValue('Name')?.textContent, value.checkVisibility()]).toEqual(['b', false]);
  section.removeField('Name');
  // The array is evaluated from left to right: the lookup finds nothing, and only then is a new
  // field made.
  expect([section.fieldValue('Name'), section.appendField('Name') === value]).toEqual([null, false]);
  expect(section.getTitleElement().checkVisibility()).toBe(false);
  section.setTitle('Section', 'tooltip');
  expect([section.title(), section.getTitleElement().title]).toEqual(['Section', 'tooltip']);
});

it('sorts its sections, and leaves sorted ones where they are', () => {
  show('Title');
  for (const title of ['b', 'c', 'a']) {
    report.appendSection(title);
  }
  const order = (): string[] => (report.children() as Section[]).map(section => section.title());
  const byTitle = (a: Section, b: Section): number => a.title().localeCompare(b.title());
  report.sortSections(byTitle);
  expect([order(), report.contentElement.textContent]).toEqual([['a', 'b', 'c'], 'Titleabc']);
  // Installed after the first sort, so it sees only the second one.
  const detach = vi.spyOn(report, 'detachChildWidgets');
  report.sortSections(byTitle);
  expect(detach).not.toHaveBeenCalled();
});

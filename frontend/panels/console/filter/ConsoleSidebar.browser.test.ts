/*
 * Checks the counting, selecting and clearing of the sidebar in a real console view. Rows are
 * created from logged messages and passed to the sidebar by hand, so the test decides what is
 * counted. The steps build on each other: the selection made halfway is what the later instances
 * restore.
 */
import {afterEach, expect, it, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {showConsole} from '#testing/consoleView.ts';
import {ConsoleSidebar, type ConsoleSidebarTreeElement} from './ConsoleSidebar.ts';

afterEach(() => document.body.replaceChildren());

const titles = ({treeElements}: ConsoleSidebar) => treeElements.map(element => element.titleAsText());

it('counts by kind and source, whatever the filter box hides', async () => {
  const {view, log, model} = await showConsole();
  const {sidebar} = view;
  const filterSelected = vi.fn();
  sidebar.addEventListener('FilterSelected', filterSelected);
  log('before it opened');
  view.filter.textFilterUI.setValue('nothing', true);
  const rows = ['error', 'log'].map(type => {
    const stackTrace = {
      callFrames: [{functionName: '', scriptId: '1', url: 'https://shop.example/a.ts', lineNumber: 0, columnNumber: 0}],
    };
    log(type, {type, stackTrace});
    return view.createViewMessage(model.messages().at(-1)!);
  });
  // Three messages are in the log by now, but a row counts only once it is passed to
  // onMessageAdded.
  expect(titles(sidebar)[0]).toBe('No messages');
  for (const row of rows) {
    sidebar.onMessageAdded(row);
  }
  // Titles are redrawn in an animation frame, so they lag behind the counts.
  await vi.waitFor(() =>
    expect(titles(sidebar)).toEqual([
      '2 messages',
      '2 user messages',
      '1 error',
      'No warnings',
      '1 info',
      'No verbose',
    ]),
  );
  const [all, , errors] = sidebar.treeElements;
  // Both rows share one URL and so one child, whose text is the name "a.ts" directly followed by
  // the count 2.
  expect(all.children().map(({listItemElement}) => listItemElement.textContent)).toEqual(['a.ts2']);
  expect(errors.isExpandable()).toBe(true);
  expect(sidebar.treeElements[3].isExpandable()).toBe(false);

  errors.select();
  expect(rows.map(row => sidebar.shouldBeVisible(row))).toEqual([true, false]);
  errors.firstChild()!.select();
  expect(filterSelected).toHaveBeenCalledTimes(2);
  // Only the selected kind is restored at the next start, not the source.
  expect(new ConsoleSidebar().selectedTreeElement?.filter.name).toBe('error');

  sidebar.clear();
  expect(titles(sidebar)[2]).toBe('No errors');
  // Clearing removed the selected child, and the selection went to its parent.
  expect(sidebar.selectedTreeElement).toBe(errors);
  // No category has this name, so the first one is selected.
  Settings.instance().createSetting('console.sidebar-selected-filter', '').set('gone');
  expect((new ConsoleSidebar().selectedTreeElement as ConsoleSidebarTreeElement).filter.name).toBe('message');
});

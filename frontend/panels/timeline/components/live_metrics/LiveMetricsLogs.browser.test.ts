/*
 * Checks which range of a long layout shift log is drawn as entries are revealed, added and paged
 * through.
 */
import {expect, it} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {LiveMetricsLogs} from './LiveMetricsLogs.ts';

it('draws the latest of many layout shifts, and others on demand', () => {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  const logs = document.body.appendChild(new LiveMetricsLogs());
  const shifts = (length: number) =>
    Array.from({length}, (_, index) => ({
      score: 0.01,
      uniqueLayoutShiftId: `shift-${index}`,
      affectedNodeRefs: [],
    }));
  logs.status = {interactions: new Map(), layoutShifts: shifts(1000)};
  logs.revealEntries('layout-shifts', ['shift-999']);
  let last: Element = document.body;
  // activeElement stops at a shadow host, so the loop goes down through nested shadow roots until
  // it reaches the focused list item.
  while (last.shadowRoot?.activeElement ?? last === document.body) {
    last = last.shadowRoot?.activeElement ?? document.activeElement!;
  }
  const list = last.parentElement!;
  const shown = () => {
    // Rows that hold a button have no id and drop out here.
    const ids = [...list.children].map(({id}) => id).filter(Boolean);
    return [ids[0], ids.length];
  };
  expect([last.id, ...shown()]).toEqual(['shift-999', 'shift-950', 50]);
  list.querySelector('button')!.click();
  expect(shown()).toEqual(['shift-900', 100]);
  logs.revealEntries('layout-shifts', ['shift-5']);
  // Entry 5 is outside 900 to 999, so the range restarts there and takes 200 entries, 5 to 204.
  expect(shown()).toEqual(['shift-5', 200]);

  logs.status = {interactions: new Map(), layoutShifts: shifts(9000)};
  expect(shown()).toEqual(['shift-5', 200]);
  const later = [...list.querySelectorAll('button')].at(-1)!;
  // Of 9000 entries, 205 come before the end of the range, which leaves 8795.
  expect(later.textContent).toBe('Show 8,795 later entries');
  later.click();
  expect(shown()).toEqual(['shift-8950', 50]);
});

import {expect, it} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {LiveMetricsLogs} from './LiveMetricsLogs.ts';

it('draws the latest of many layout shifts, and earlier ones on demand', () => {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  const logs = document.body.appendChild(new LiveMetricsLogs());
  const layoutShifts = Array.from({length: 1000}, (_, index) => ({
    score: 0.01,
    uniqueLayoutShiftId: `shift-${index}`,
    affectedNodeRefs: [],
  }));
  logs.status = {interactions: new Map(), layoutShifts};
  logs.revealEntries('layout-shifts', ['shift-999']);
  let last: Element = document.body;
  while (last.shadowRoot?.activeElement ?? last === document.body) {
    last = last.shadowRoot?.activeElement ?? document.activeElement!;
  }
  const list = last.parentElement!;
  const shown = () => [...list.children].map(({id}) => id).filter(Boolean);
  expect([last.id, shown().length]).toEqual(['shift-999', 200]);
  list.querySelector('button')!.click();
  expect([shown()[0], shown().length]).toEqual(['shift-600', 400]);
  logs.revealEntries('layout-shifts', ['shift-5']);
  expect(shown()[0]).toBe('shift-5');
});

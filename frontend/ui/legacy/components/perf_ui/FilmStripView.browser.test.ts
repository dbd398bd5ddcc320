/*
 * Leads one frame from the strip into the dialog, with a trace of three screenshots at 10, 20 and
 * 30 ms.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {fromParsedTrace} from '#models/trace/extras/FilmStrip.ts';
import {setUpPage} from '#testing/page.ts';
import {instant, pageStart, parseTrace} from '#testing/traces.ts';
import {FilmStripView} from './FilmStripView.ts';

const PIXEL = 'R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test('a frame tells its time, and opens a dialog whose keys step through the strip and stop at its ends', async () => {
  setUpPage();
  const kind = {cat: 'disabled-by-default-some.screenshot', ph: 'O', id: '0x1'} as const;
  const screenshots = [10_000, 20_000, 30_000].map(ts => instant('Screenshot', ts, {snapshot: PIXEL}, kind));
  const view = new FilmStripView();
  view.markAsRoot();
  view.show(document.body);
  onTestFinished(() => view.detach());
  // The zero time of 5000 microseconds puts the labels at 5, 15 and 25 ms, while the events keep
  // the trace's 10, 20 and 30.
  view.setModel(fromParsedTrace(await parseTrace([pageStart(), screenshots]), 5000));
  const onSelected = vi.fn();
  view.addEventListener('FrameSelected', ({data}) => onSelected(data));

  await page.getByRole('button').nth(1).dblClick();
  expect(onSelected).toHaveBeenLastCalledWith(20);
  const dialog = page.getByRole('dialog');
  // From the second frame to the third, where the next press changes nothing, and back to the
  // second.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}');
  await expect.element(dialog.getByText(/^15\sms$/)).toBeVisible();
  await userEvent.keyboard('{Home}');
  await expect.element(dialog.getByText(/^5\sms$/)).toBeVisible();
});

/*
 * Drives the notices with a box function that records its options and stays open until `close`
 * resolves its promise. So the test decides which apps arrive while a box is open.
 */
import {expect, test, vi} from 'vitest';
import type {MessageBoxOptions} from '../host/ShellHost.ts';
import {evaluateCompatibility} from '../server/compatibility.ts';
import type {Runtime} from '../server/runtimes.ts';
import {CompatibilityNotices} from './CompatibilityNotices.ts';

test('plug-ins that do not fit share a box when they connect together, or while another box is open', async () => {
  const boxes: MessageBoxOptions[] = [];
  let close = () => {};
  const notices = new CompatibilityNotices(box => {
    boxes.push(box);
    return new Promise<void>(resolve => {
      close = resolve;
    });
  });
  const connected: Runtime[] = [];
  // Passes the whole list again with every new app, so apps already told of must be skipped.
  const connect = (appName: string, packageName = '@nvra-mp/rorezuvu-web') => {
    const compatibility = evaluateCompatibility('0.1.5', {packageName, version: '0.2.0'});
    const times = {connectedAt: 0, lastSeenAt: 0};
    connected.push({runtimeId: appName, appName, compatibility, connected: true, ...times});
    notices.check(connected);
  };
  for (let i = 1; i <= 7; i++) {
    connect(`App ${i}`);
  }
  await vi.waitFor(() => expect(boxes).toHaveLength(1));
  expect(boxes[0].message).toBe('7 个应用的插件可能与桌面端不兼容。');
  // Of seven apps five are listed, and the remaining two are only counted.
  expect(boxes[0].detail).toMatch(/^App 1：桌面端.*支持的.*\n(App .*\n){4}另有 2 个应用\n桌面端：v0.1.5$/);
  connect('Late');
  connect('Later');
  // An unknown plug-in is told of once, whichever apps have it.
  connect('Own 1', 'my-reporter');
  connect('Own 2', 'my-reporter');
  expect(boxes).toHaveLength(1);
  close();
  await vi.waitFor(() => expect(boxes[1]?.detail).toMatch(/^Late：.*\nLater：.*\nOwn 1：.*\n桌面端/));
  close();
  // Both calls run before the loop resumes from `close`, so it finds `Last` waiting and goes on;
  // `Own 3` adds nothing, as its plug-in is known.
  connect('Own 3', 'my-reporter');
  connect('Last');
  await vi.waitFor(() => expect(boxes[2]?.detail).toMatch(/^应用：Last\n/));
});

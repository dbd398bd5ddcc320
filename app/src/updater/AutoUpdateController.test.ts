/*
 * Tests the update controller against a fake host and fake timers, so hours pass at once and no
 * real update is fetched. Each test sets the host's `packaged` flag and answers, drives the
 * controller, then looks at the recorded boxes, checks and installs.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {FakeHost} from '../host/FakeHost.ts';
import {CHECK_INTERVAL_MS, createAutoUpdateController} from './AutoUpdateController.ts';
import {DEFAULT_UPDATE_URL, getUpdateUrl} from './updateConfig.ts';

let host: FakeHost;
/**
 * The empty default environment keeps variables of the machine that runs the tests from switching
 * updates on.
 */
const create = (env: NodeJS.ProcessEnv = {}) => createAutoUpdateController(() => null, host, env);

beforeEach(() => {
  host = new FakeHost();
  vi.useFakeTimers();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Vitest runs the returned function after each test.
  return () => {
    vi.useRealTimers();
    warn.mockRestore();
  };
});

// Only exactly "1" switches updates on in a development run, and "0" doesn't switch them off in a
// packaged one.
test.each([
  [false, undefined, false],
  [false, 'true', false],
  [false, '1', true],
  [true, '0', true],
])('packaged %s, with the variable %s: on %s', async (packaged, NVRA_ROREZUVU_AUTO_UPDATE, isOn) => {
  host.packaged = packaged;
  const updater = create({NVRA_ROREZUVU_AUTO_UPDATE});
  updater.start();
  expect(host.updates.autoDownload).toBe(isOn);
  await updater.check();
  expect(host.boxes[0].message).toBe(isOn ? '当前已是最新版本。' : '当前版本未配置自动更新地址。');
});

test('checks run after three seconds and every four hours until the end; only those asked for show their failure', async () => {
  host.packaged = true;
  host.updates.answer = new Error('no network');
  const check = vi.spyOn(host.updates, 'check');
  const updater = create();
  updater.start();
  // The second start must set no further timers; otherwise the counts below would double.
  updater.start();
  await vi.advanceTimersByTimeAsync(3000);
  expect(check).toHaveBeenCalledTimes(1);
  // The clock now stands at 14,403,000 ms, past the interval's first tick at 14,400,000.
  await vi.advanceTimersByTimeAsync(CHECK_INTERVAL_MS);
  expect(check).toHaveBeenCalledTimes(2);
  expect(host.boxes).toEqual([]);
  await updater.check();
  expect(host.boxes).toMatchObject([
    {title: '检查更新失败', message: 'no network', type: 'warning', askedAt: Date.now()},
  ]);
  updater.stop();
  await vi.advanceTimersByTimeAsync(CHECK_INTERVAL_MS);
  // The three are the first check, one tick and the requested check; after `stop` the next tick
  // adds none.
  expect(check).toHaveBeenCalledTimes(3);
});

test('a downloaded update is installed at once when the developer says so', async () => {
  host.packaged = true;
  create().start();
  // The index of the second button, which puts the installation off until the program quits.
  host.pressed = 1;
  host.updates.emit('downloaded', {version: '0.2.0'});
  // Advancing by nothing still lets the pending promises run, so the box's answer has been
  // handled.
  await vi.advanceTimersByTimeAsync(0);
  expect(host.boxes[0]).toMatchObject({message: 'Tavrin开发助手 0.2.0 已准备完成。', cancelId: 1});
  expect(host.boxes[0]).not.toHaveProperty('askedAt');
  expect(host.updates.installs).toBe(0);
  host.pressed = 0;
  host.updates.emit('downloaded', {version: '0.2.0'});
  await vi.advanceTimersByTimeAsync(0);
  expect(host.updates.installs).toBe(1);
});

test('the address of the feed can be set', () => {
  const url = (value: string) => getUpdateUrl({NVRA_ROREZUVU_UPDATE_URL: value});
  // Just one trailing slash is removed, and an empty value counts as unset.
  expect([url(''), url('http://a/'), url('http://a//')]).toEqual([DEFAULT_UPDATE_URL, 'http://a', 'http://a/']);
});

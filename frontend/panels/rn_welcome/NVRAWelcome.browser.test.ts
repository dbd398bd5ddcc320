/*
 * Shows the welcome panel in a browser and checks its texts, fields and links against states that
 * a made-up server returns. The state comes either from a bridge object on the global scope or,
 * when a test opens the panel without one, from a mocked `fetch`. `pushState` tells the panel that
 * something has changed, whereupon it asks for the state again. Timers are faked, so tests must
 * call `settled` or advance the clock before they look at the result of anything asynchronous.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {Runtime} from '#core/root/Runtime.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {setUpPage} from '#testing/page.ts';
import {NVRAWelcome} from './NVRAWelcome.ts';
import type {DesktopBridge, PairingState} from './PairingState.ts';

/**
 * Two of the three runtimes are connected, which gives the 2 in the status. The id with a slash
 * shows whether ids are encoded in links.
 */
const listening: PairingState = {
  status: 'listening',
  reporterUrl: 'ws://10.0.0.5:17654/reporter',
  requirePairing: true,
  pairingToken: '870592',
  runtimes: [
    {runtimeId: 'shop', appName: '商城', connected: true},
    {runtimeId: 'old', appName: 'Gone', connected: false},
    {runtimeId: 'a/b', appName: 'Demo', connected: true},
  ],
  qr: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=',
};

let panel: NVRAWelcome;
/**
 * Set when the panel subscribes through `onState`, and made a no-op when it unsubscribes.
 */
let pushState: () => void;
const copied: string[] = [];

/**
 * The given functions are spread last and so win over the defaults. Without an argument the global
 * becomes undefined, which also clears the bridge of an earlier test.
 */
function offer(bridge?: DesktopBridge): void {
  (globalThis as {rorezuvuHost?: DesktopBridge}).rorezuvuHost = bridge && {
    onState: listener => {
      pushState = listener;
      return () => {
        pushState = () => {};
      };
    },
    copy: async text => void copied.push(text),
    ...bridge,
  };
}

async function open(bridge?: DesktopBridge): Promise<void> {
  offer(bridge);
  panel = new NVRAWelcome();
  panel.markAsRoot();
  panel.show(document.body);
  await settled();
}

/**
 * Advancing by 0 ms runs the timers that are due and lets pending promises continue, without
 * moving the clock.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);
const find = <T extends HTMLElement>(selector: string) => panel.contentElement.querySelector<T>(selector)!;
const text = (selector: string) => find(selector).textContent.trim();
/**
 * Takes the first button that contains the label, so a part of the text is enough.
 */
const button = (label: string) =>
  [...panel.contentElement.querySelectorAll('rorezuvu-button')].find(({textContent}) => textContent.includes(label))!;
const tokenField = () => find<HTMLInputElement>('#nvra-token');

/**
 * Setting `value` from a script fires no event, so the input event is sent by hand.
 */
function type(token: string): void {
  tokenField().focus();
  tokenField().value = token;
  tokenField().dispatchEvent(new InputEvent('input'));
}

beforeEach(() => {
  // Must come before the panel is created, so that its timers are under the test's control.
  vi.useFakeTimers();
  SDKModel.register(ReactNativeApplicationModel, {capabilities: 0, autostart: true, early: true});
  setUpPage();
});

afterEach(() => {
  panel.detach();
  // Emptied in place, because the bridge's `copy` pushes to this same array.
  copied.length = 0;
  vi.useRealTimers();
});

test('address, token, image and the number of apps come from the server', async () => {
  // The answer is held back to show the panel before any state has arrived. Copying then does
  // nothing, as there is no address yet.
  let answer: (state: PairingState) => void = () => {};
  await open({getState: () => new Promise(resolve => (answer = resolve))});
  expect([text('.nvra-status'), text('.nvra-address')]).toEqual(['等待应用连接', '正在获取服务地址…']);
  button('复制').click();
  expect(copied).toEqual([]);

  // The address for the local network takes precedence over `reporterUrl`, both on display and in
  // the copied configuration.
  answer({...listening, lanReporterUrl: 'ws://192.168.1.2:17654/reporter'});
  await settled();
  expect(text('.nvra-status')).toBe('已连接 2 个应用');
  expect(text('.nvra-address')).toBe('ws://192.168.1.2:17654/reporter');
  expect(tokenField().value).toBe('870592');
  expect(find<HTMLImageElement>('img').src).toBe(listening.qr);

  button('复制').click();
  await settled();
  expect(JSON.parse(copied[0])).toEqual({
    type: 'nvra.rorezuvu.pairing',
    version: 1,
    endpoint: 'ws://192.168.1.2:17654/reporter',
    token: '870592',
  });
  expect(button('已复制连接配置')).toBeDefined();
  await vi.advanceTimersByTimeAsync(1600);
  expect(button('复制连接配置')).toBeDefined();
});

test('without pairing there is no token to change', async () => {
  const setPairingToken = vi.fn();
  await open({getState: async () => ({...listening, requirePairing: false, pairingToken: undefined}), setPairingToken});
  expect(tokenField().value).toBe('无需 Token');
  expect([tokenField().disabled, button('更新').disabled]).toEqual([true, true]);
  button('更新').click();
  expect(setPairingToken).not.toHaveBeenCalled();
});

test('a blank token is refused; one that is being typed survives what is pushed meanwhile', async () => {
  let pairingToken = '870592';
  // Pushes before it returns, so the panel asks for the state while the answer to the update is
  // still pending.
  const setPairingToken = vi.fn(async (token: string) => {
    pairingToken = token;
    pushState();
    return {...listening, pairingToken};
  });
  await open({getState: async () => ({...listening, pairingToken}), setPairingToken});

  type('  ');
  button('更新').click();
  expect(setPairingToken).not.toHaveBeenCalled();
  expect(text('.nvra-feedback')).toBe('连接凭证不能为空。');

  type('secret');
  // The server still reports 870592 here. The field must keep the unsaved text and the focus.
  pushState();
  await settled();
  expect(tokenField().value).toBe('secret');
  expect(panel.shadowRoot!.activeElement).toBe(tokenField());

  button('更新').click();
  await settled();
  pushState();
  await settled();
  expect(setPairingToken.mock.calls).toEqual([['secret']]);
  expect([tokenField().value, pairingToken]).toEqual(['secret', 'secret']);
  expect(button('凭证已更新')).toBeDefined();
});

test('an answer that comes after a newer one is dropped', async () => {
  // Collects the resolvers in the order of the requests: index 0 is the one from opening, index 1
  // the one after the push. The newer is answered first, without apps, and the older answer with
  // two apps must not replace it.
  const answers: Array<(state: PairingState) => void> = [];
  await open({getState: () => new Promise(resolve => answers.push(resolve))});
  pushState();
  answers[1]({...listening, runtimes: []});
  await settled();
  answers[0](listening);
  await settled();
  expect(text('.nvra-status')).toBe('等待应用连接');
});

test('on another machine the token is not known, and nothing without it is copied', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Leaves out the token and the image, as a server does for a page on another machine.
  const {pairingToken: _, qr: __, ...state} = listening;
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json(state));
  await open();
  // `vi.waitFor` advances the faked timers itself between its tries.
  await vi.waitFor(() => expect(text('.nvra-status')).toBe('已连接 2 个应用'));
  button('复制').click();
  await settled();
  expect(writeText).not.toHaveBeenCalled();
  expect(text('.nvra-feedback')).toContain('仅在运行调试服务的电脑上可见');
  vi.restoreAllMocks();
});

test('a server that only this machine can reach is not said to serve the local network', async () => {
  await open({getState: async () => ({...listening, lanAvailable: false, runtimes: []})});
  expect(text('.nvra-footer')).toMatch(/^本机调试服务运行中\s*当前仅本机上的应用可以连接$/);
});

test('in a browser, the image follows when the machine joins another network', async () => {
  // Without `qr` the panel has to make the image on its own, from the address that it shows.
  let state: PairingState = {...listening, qr: undefined};
  // Creates a response per call, since a body can be read only once and the panel asks repeatedly.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(state));
  await open();
  await vi.waitFor(() => expect(text('.nvra-address')).toBe(state.reporterUrl));
  const before = find<HTMLImageElement>('img').src;
  // Two seconds with the same state must leave the image as it is; after the address changes, the
  // next second brings a new one.
  await vi.advanceTimersByTimeAsync(2000);
  expect(find<HTMLImageElement>('img').src).toBe(before);
  state = {...state, reporterUrl: 'ws://192.168.1.9:17654/reporter'};
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(text('.nvra-address')).toBe(state.reporterUrl));
  expect(find<HTMLImageElement>('img').src).not.toBe(before);
  vi.restoreAllMocks();
});

test('in a browser, which has no menu for it, links lead to the connected apps', async () => {
  // All three have the same app name, so the links need more to tell them apart. 'Pixel' is unique
  // and is enough, but two devices are called 'iPhone', so those links show the runtime ids p1 and
  // p2.
  const phones = ['Pixel', 'iPhone', 'iPhone'].map((deviceName, index) => ({
    runtimeId: `p${index}`,
    appName: 'Shop',
    deviceName,
    connected: true,
  }));
  const state = {...listening, runtimes: [...listening.runtimes!, ...phones]};
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(state));
  await open();
  await vi.waitFor(() => expect(text('.nvra-status')).toBe('已连接 5 个应用'));
  const links = [...panel.contentElement.querySelectorAll<HTMLAnchorElement>('.nvra-app')];
  // `searchParams.get` decodes once. The %2F that remains belongs to the path inside the
  // parameter, so the id 'a/b' is not taken for two segments. The runtime that is not connected
  // gets no link.
  expect(links.map(link => [link.text, new URL(link.href).searchParams.get('ws')])).toEqual([
    ['打开 商城', '/cdp/shop'],
    ['打开 Demo', '/cdp/a%2Fb'],
    ['打开 Shop（Pixel）', '/cdp/p0'],
    ['打开 Shop（p1）', '/cdp/p1'],
    ['打开 Shop（p2）', '/cdp/p2'],
  ]);
  vi.restoreAllMocks();
});

test('on another machine, the links keep the token with which the page has connected, or take the entered one', async () => {
  // The token is 'a&b' in encoded form. It must stay encoded in the new links, or the & would end
  // the parameter there.
  Runtime.setQueryParamForTesting('ws', 'dev-box:17654/cdp/shop?token=a%26b');
  const {pairingToken: _, ...state} = listening;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(state));
  await open();
  await vi.waitFor(() => expect(text('.nvra-status')).toBe('已连接 2 个应用'));
  const address = () => new URL(find<HTMLAnchorElement>('.nvra-app').href).searchParams.get('ws');
  expect(address()).toBe('/cdp/shop?token=a%26b');
  // An entered token replaces the one from the address, with its space encoded as a plus sign.
  type('new one');
  await settled();
  expect(address()).toBe('/cdp/shop?token=new+one');
  // The parameter is shared by all tests, so it is cleared for the next one.
  Runtime.setQueryParamForTesting('ws', '');
  vi.restoreAllMocks();
});

test('a server that cannot be asked is said to be unavailable, until it answers again', async () => {
  // Read on every request, so flipping it makes the server answer from the next push on.
  let works = false;
  await open({
    getState: async () => {
      if (!works) {
        throw new Error('gone');
      }
      return listening;
    },
  });
  expect([text('.nvra-status'), text('.nvra-footer strong')]).toEqual(['调试服务暂不可用', '调试服务不可用']);
  works = true;
  pushState();
  await settled();
  expect(text('.nvra-footer strong')).toBe('局域网调试服务运行中');
});

test('the website is asked for once at a time, and its address is named when that fails', async () => {
  // The promise stays pending until `fail` is called, which keeps the first request open during
  // the second click.
  let fail: (reason: Error) => void = () => {};
  const openWebsite = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
  await open({getState: async () => listening, openWebsite});
  const link = find<HTMLAnchorElement>('.nvra-website');
  link.click();
  link.click();
  expect(openWebsite).toHaveBeenCalledTimes(1);
  expect(link.getAttribute('aria-busy')).toBe('true');
  fail(new Error('no browser'));
  await settled();
  // The address is shown so that the user can open it by hand, and the link can be used again.
  expect(text('.nvra-feedback')).toContain(link.href);
  expect(link.hasAttribute('aria-busy')).toBe(false);
});

test('a failure to open the environment variables is shown until the next try', async () => {
  // Only the first call rejects; later ones use the function that succeeds, and the message must
  // then be gone.
  const openEnvironment = vi.fn(async () => {}).mockRejectedValueOnce(new Error('no window'));
  await open({getState: async () => listening, openEnvironment});
  button('环境变量').click();
  await settled();
  expect(text('.nvra-feedback')).toBe('无法打开环境变量设置，请重试。');
  button('环境变量').click();
  await settled();
  expect(text('.nvra-feedback')).toBe('');
});

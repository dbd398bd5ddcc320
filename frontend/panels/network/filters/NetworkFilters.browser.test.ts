/*
 * Checks which requests the filters of the network log let through, in both layouts of the filter
 * bar. Each test opens the log with some stored settings, issues the same three requests and
 * compares the ids that are listed. The helpers read the shared `shown`, so it has to be assigned
 * before they are called.
 */
import {afterEach, expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {experiments} from '#core/root/Runtime.ts';
import {startRequest} from '#testing/network.ts';
import {showNetworkLog} from '#testing/networkLog.ts';

const REDESIGN = 'network-panel-filter-bar-redesign';
let shown: Awaited<ReturnType<typeof showNetworkLog>>;

const setting = (name: string) => Settings.instance().createSetting<unknown>(name, false);
const bar = () => shown.filterBar.element;
const listed = () => {
  // Brings the node list up to date with settings that were changed just before.
  shown.view.refresh();
  return shown.view.flatNodesList().map(node => node.request()?.requestId());
};

/**
 * Each request answers to a different filter: `cart` is the only POST, `logo` has a `data:` URL
 * and `blocked` fails with a blocking reason.
 */
function requestAll(): void {
  startRequest(shown.peer, 'cart', {method: 'POST'});
  startRequest(shown.peer, 'logo', {url: 'data:image/png;base64,AAAA'});
  startRequest(shown.peer, 'blocked');
  shown.peer.emit('Network.loadingFailed', {
    requestId: 'blocked',
    timestamp: 101,
    type: 'Fetch',
    errorText: 'blocked',
    blockedReason: 'inspector',
  });
}

afterEach(() => {
  experiments.setEnabled(REDESIGN, true);
  shown.root.detach();
});

test('switches, types, text and its inversion filter together, and are kept', async () => {
  shown = await showNetworkLog({'network-text-filter': 'method:POST', 'network-invert-filter': true});
  requestAll();
  // The inversion turns `method:POST` around, so just `cart` is hidden.
  expect(listed()).toEqual(['logo', 'blocked']);
  setting('network-hide-data-url').set(true);
  expect(listed()).toEqual(['blocked']);
  expect(bar().querySelector('.active-filters-count')).toMatchObject({textContent: '1'});
  setting('network-resource-type-filters').set({Font: true});
  expect(listed()).toEqual([]);
  expect(shown.filterBar.hasActiveFilter()).toBe(true);

  // Setting the text from code resets the other filters. `cart` would stay hidden if the inversion
  // were still on.
  shown.view.setTextFilterValue('cart ');
  expect(listed()).toEqual(['cart']);
  expect([setting('network-hide-data-url').get(), setting('network-text-filter').get()]).toEqual([false, 'cart ']);
  expect(bar().querySelector('.filter-bitset-filter .selected')).toMatchObject({textContent: 'All'});
});

test('a switch that was left on filters though this app gets no control for it', async () => {
  shown = await showNetworkLog({'network-show-blocked-cookies-only-setting': true});
  requestAll();
  expect(listed()).toEqual([]);
  expect(bar().querySelector('.active-filters-count')).toMatchObject({textContent: '1'});
});

test('in the older layout the switches are checkboxes, and only those that are there filter', async () => {
  shown = await showNetworkLog();
  // The flag is off before the second view is built, which is the one under test. The first is
  // detached here, as `afterEach` reaches only the latest.
  experiments.setEnabled(REDESIGN, false);
  shown.root.detach();
  shown = await showNetworkLog({'network-show-blocked-cookies-only-setting': true});
  requestAll();
  expect(listed()).toHaveLength(3);
  const controls = [...bar().querySelectorAll<HTMLElement>('.filter-checkbox-filter, .filter-bitset-filter')];
  expect(controls.map(({title}) => title)).toEqual([
    'Inverts the search filter',
    "Hide 'data:' and 'blob:' URLs",
    expect.stringContaining('Click to select multiple types'),
    'Show only blocked requests',
  ]);
  // Index 3 relies on the order asserted above.
  controls[3].querySelector('dt-checkbox')!.checkboxElement.click();
  expect(listed()).toEqual(['blocked']);
});

/*
 * Tests the throttling controls together with the managers behind them, against a simulated
 * protocol peer. Before each test the page, the network manager and the CPU manager are set up
 * anew, whereas the throttling manager is replaced only where a test asks for it with `forceNew`.
 * The tests act through selects, checkboxes and actions, or change settings and conditions
 * directly as another window would. They then check that controls, conditions and protocol
 * messages agree.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {RevealerRegistry} from '#core/common/registration/Revealer.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {
  CPUThrottlingManager,
  LowTierThrottlingOption,
  NoThrottlingOption,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {
  ConditionsSerializer,
  NoThrottlingConditions,
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
} from '#core/sdk/network/NetworkConditions.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {createNetworkManager} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ActionDelegate, ThrottlingManager} from './ThrottlingManager.ts';
import {ThrottlingPresets} from './ThrottlingPresets.ts';

let peer: ProtocolPeer;
let network: MultitargetNetworkManager;
/**
 * One mock serves all tests, so the assertions look only at its last call.
 */
const setPanelWarnings = vi.fn();

beforeEach(async () => {
  setUpPage({'custom-network-conditions': []});
  ({peer} = createNetworkManager());
  // The emulation model requires these two models, which this target has no capabilities for.
  SDKModel.register(CSSModel, {capabilities: ~0, autostart: false});
  SDKModel.register(OverlayModel, {capabilities: ~0, autostart: false});
  // Zero asks for no capability of the target.
  SDKModel.register(EmulationModel, {capabilities: 0, autostart: false});
  // The answer to any script evaluation. The test of the processor number finds this 8 in its
  // input.
  peer.on('Runtime.evaluate', {result: {type: 'number', value: 8}});
  network = MultitargetNetworkManager.instance({forceNew: true});
  CPUThrottlingManager.instance({forceNew: true});
  // Resolves at once, so that nothing is opened when a select entry leads elsewhere.
  vi.spyOn(RevealerRegistry.prototype, 'reveal').mockResolvedValue();
  vi.spyOn(InspectorView, 'instance').mockReturnValue({setPanelWarnings} as unknown as InspectorView);
});

/**
 * Setting the index from a script fires no event, so the change event is sent by hand. The text
 * must match exactly: an unknown one gives -1, which selects nothing.
 */
function choose(select: HTMLSelectElement, text: string): void {
  select.selectedIndex = [...select.options].findIndex(option => option.text === text);
  select.dispatchEvent(new Event('change'));
}
const chosen = (select: HTMLSelectElement) => select.selectedOptions[0].text;

// The first test, because later ones already have a manager.
it('an action sets its conditions alone, whatever was stored, and they last when a panel opens', () => {
  const setConditions = vi.spyOn(network, 'setNetworkConditions');
  // Stored before a manager exists, so it would be there to be restored.
  Settings.instance().createSetting('preferred-network-condition', Slow3GConditions);
  new ActionDelegate().handleAction(Context.instance(), 'network-conditions.network-offline');
  ThrottlingManager.instance();
  // Exactly one call: the stored Slow 3G was not applied first, and getting the manager afterwards
  // set nothing again.
  expect(setConditions.mock.calls).toEqual([[OfflineConditions]]);
});

it('the first panel leaves conditions alone that another window has set', () => {
  // Set before the manager is created, while the stored choice differs, so the assertion shows
  // which of the two wins.
  network.setNetworkConditions(Slow3GConditions);
  Settings.instance().createSetting('preferred-network-condition', OfflineConditions);
  ThrottlingManager.instance({forceNew: true});
  expect(network.networkConditions()).toBe(Slow3GConditions);
});

it('keeps the network select and the conditions in step, and remembers them', () => {
  const select = document.createElement('select');
  const manager = ThrottlingManager.instance({forceNew: true});
  const {updateRecommendedConditions} = manager.createNetworkThrottlingSelector(select);
  expect([...select.options].map(({text}) => text)).toEqual([
    'No throttling',
    'Fast 4G',
    'Slow 4G',
    '3G',
    'Offline',
    'Add…',
  ]);
  choose(select, '3G');
  expect(network.networkConditions()).toBe(Slow3GConditions);
  choose(select, 'Add…');
  // "Add…" is a command and not a set of conditions, so the select has to return to the entry that
  // is in force.
  expect(chosen(select)).toBe('3G');
  updateRecommendedConditions(Slow4GConditions);
  expect(select.options[2].text).toBe('Slow 4G – recommended');

  // Remove the active conditions.
  const train = {title: 'Train', download: 1000, upload: 1000, latency: 900};
  // Differs from Train in its title only, so equal numbers must not be enough to take one for the
  // other.
  const plane = {...train, title: 'Plane'};
  moduleSetting('custom-network-conditions').set([train, plane]);
  choose(select, 'Train');

  // As another window edits them: once its list comes first, and once its choice.
  const bus = {...train, title: 'Bus', latency: 500};
  // Bus takes the place of Train in a list of the same length, and the conditions have to move
  // along with it.
  moduleSetting('custom-network-conditions').set([bus, plane]);
  expect([chosen(select), network.networkConditions()]).toEqual(['Bus', bus]);
  const tram = {...train, title: 'Tram', latency: 300};
  // Now the choice arrives while the list still has Bus. The next list doesn't contain Tram
  // either, and Tram has to survive it until the list that does.
  network.setNetworkConditions(tram);
  moduleSetting('custom-network-conditions').set([{...bus, latency: 400}, plane]);
  moduleSetting('custom-network-conditions').set([tram, plane]);
  expect([chosen(select), network.networkConditions()]).toEqual(['Tram', tram]);

  // This time the active profile is gone without a successor. Plane moves up to its place but must
  // not be chosen.
  moduleSetting('custom-network-conditions').set([plane]);
  expect(chosen(select)).toBe('No throttling');
  expect(network.networkConditions()).toBe(NoThrottlingConditions);

  choose(select, 'Slow 4G');
  // New managers stand for a reload, so the conditions can only come from what was stored.
  network = MultitargetNetworkManager.instance({forceNew: true});
  ThrottlingManager.instance({forceNew: true});
  // Compares by content, because restored conditions need not be the same object.
  expect(network.networkConditions()).toMatchObject({i18nTitleKey: 'Slow 4G', latency: Slow4GConditions.latency});
});

it('goes offline and back to what was before', () => {
  const checkbox = ThrottlingManager.instance({forceNew: true}).createOfflineToolbarCheckbox();
  network.setNetworkConditions(Slow4GConditions);
  checkbox.inputElement.click();
  expect(network.networkConditions()).toBe(OfflineConditions);
  checkbox.inputElement.click();
  expect(network.networkConditions()).toMatchObject({i18nTitleKey: Slow4GConditions.i18nTitleKey});

  const run = (id: string) => new ActionDelegate().handleAction(Context.instance(), `network-conditions.${id}`);
  // The second call starts from conditions that are offline already, and an unknown id is reported
  // with false.
  expect([run('network-offline'), run('network-offline'), run('other')]).toEqual([true, true, false]);
  // The checkbox has to follow conditions that it didn't set itself.
  expect(checkbox.checked()).toBe(true);
  checkbox.inputElement.click();
  // After going offline twice, unchecking ends in no throttling, neither in Offline nor in the
  // earlier Slow 4G.
  expect(network.networkConditions()).toBe(NoThrottlingConditions);
});

it('slows the processor of all pages and warns of it', async () => {
  const manager = ThrottlingManager.instance({forceNew: true});
  const {control} = manager.createCPUThrottlingSelector();
  choose(control.element, '6× slowdown');
  // The rate is sent asynchronously, so the messages are complete only after this.
  await peer.settled();
  expect(peer.sent('Emulation.setCPUThrottlingRate')).toEqual([{rate: 6}]);
  expect(setPanelWarnings).toHaveBeenLastCalledWith('timeline', ['CPU throttling is enabled']);
  choose(control.element, 'Calibrate…');
  expect(chosen(control.element)).toBe('6× slowdown');

  const calibration = Settings.instance().createSetting('calibrated-cpu-throttling', {});
  expect(control.options().at(-2)?.disabled).toBe(true);
  // One tier has a rate and the other a failure code. The code is no rate, so the low tier keeps
  // its fixed 6x.
  calibration.set({mid: 3.5, low: 'DEVICE_TOO_WEAK'});
  const [mid, low] = ThrottlingPresets.getMobilePresets();
  expect([mid.description, low.description]).toEqual(['Fast 3G & 3.5x CPU slowdown', 'Slow 3G & 6x CPU slowdown']);
  manager.setCPUThrottlingOption(ThrottlingPresets.getMidTierMobileConditions().cpuThrottlingOption);
  // Takes away the rate on which the active option depends. The CPU must then run unthrottled, and
  // the warning must go.
  calibration.set({});
  expect(CPUThrottlingManager.instance().cpuThrottlingOption()).toBe(NoThrottlingOption);
  expect(setPanelWarnings).toHaveBeenLastCalledWith('timeline', []);
});

it('names the mobile preset in force', () => {
  const button = ThrottlingManager.instance({forceNew: true}).createMobileThrottlingButton();
  const text = () => button.element.textContent;
  expect(text()).toBe('No throttling');
  network.setNetworkConditions(Slow3GConditions);
  // Slow 3G alone matches no preset, as the low tier also needs its CPU option.
  expect(text()).toBe('Custom');
  CPUThrottlingManager.instance().setCPUThrottlingOption(LowTierThrottlingOption);
  expect(text()).toBe('Low-tier mobile');
  // As it is restored after a reload.
  CPUThrottlingManager.instance().setCPUThrottlingOption(NoThrottlingOption);
  const serializer = new ConditionsSerializer();
  // The conditions go through text and back, and the button still has to name them.
  network.setNetworkConditions(serializer.parse(serializer.stringify(OfflineConditions)));
  expect(text()).toBe('Offline');
});

it('lets a page see another number of processors', async () => {
  const {numericInput, reset, warning, checkbox} = ThrottlingManager.instance({
    forceNew: true,
  }).createHardwareConcurrencySelector();
  const input = numericInput.element as HTMLInputElement;
  // A checkbox fires its change event on a click only while it is in the document.
  document.body.append(checkbox);
  expect(checkbox.checkboxElement.disabled).toBe(true);
  // The number arrives asynchronously from the peer; until then the checkbox is disabled.
  await vi.waitFor(() => expect(input.value).toBe('8'));
  checkbox.checkboxElement.click();
  // The first value is valid. The second is not and must not be sent.
  for (const value of ['16', '0']) {
    input.value = value;
    input.dispatchEvent(new Event('input'));
  }
  expect([warning.visible(), reset.visible()]).toEqual([false, true]);
  checkbox.checkboxElement.click();
  checkbox.remove();
  await peer.settled();
  const sent = peer
    .sent('Emulation.setHardwareConcurrencyOverride')
    .map(({hardwareConcurrency}) => hardwareConcurrency);
  // 8 from switching on, 16 from the input, nothing for 0, and 8 again from switching off.
  expect(sent).toEqual([8, 16, 8]);
});

// The cases lie at the edges: just below and at the minimum of 60, a tie at 105 that goes to the
// slower preset, and 600 as the last value within 200 of the 3G target.
it.each([
  [59.9, null],
  [NaN, null],
  [60, 'Fast 4G'],
  [105, 'Slow 4G'],
  [600, '3G'],
  [600.5, null],
])('recommends for a round trip of %d ms', (roundTripTime, title) => {
  // Without a preset the title is undefined, which is turned into the null of the table.
  expect(ThrottlingPresets.getRecommendedNetworkPreset(roundTripTime)?.i18nTitleKey ?? null).toBe(title);
});

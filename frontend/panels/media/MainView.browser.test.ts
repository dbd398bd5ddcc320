/*
 * Drives the media panel in a browser with made-up protocol messages and checks what appears on
 * screen. `showPanel` sets up a fresh panel and returns the peer through which a test emits
 * `Media` messages; `texts` and `clickTab` find elements through `shown`. One test follows
 * players, properties and events, the other follows messages and errors through both filters.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {MainView} from './MainView.ts';

/**
 * Registers the models before it creates the target, so that the target can get them. The panel is
 * detached at the end because `shown` searches the whole document and would also find one left by
 * an earlier test.
 */
function showPanel(): ProtocolPeer {
  setUpPage({'flamechart-selected-navigation': 'classic'});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
  const {peer} = createTarget();
  const panel = new MainView();
  panel.markAsRoot();
  panel.element.style.height = '600px';
  panel.show(document.body);
  onTestFinished(() => panel.detach());
  return peer;
}

/** Whatever is on screen, through all shadow roots. */
function shown(selector: string, root: ParentNode = document): HTMLElement[] {
  // `querySelectorAll` stops at shadow roots, hence the recursion. Matches in an element's shadow
  // tree come right after the element itself.
  return [...root.querySelectorAll<HTMLElement>('*')].flatMap(element => [
    ...(element.matches(selector) && element.checkVisibility() ? [element] : []),
    ...(element.shadowRoot ? shown(selector, element.shadowRoot) : []),
  ]);
}
const texts = (selector: string) => shown(selector).map(element => element.textContent);
async function clickTab(name: string): Promise<void> {
  // Tabs come into their strip a little later.
  const tab = await vi.waitUntil(() => shown('[role=tab]').find(({textContent}) => textContent === name));
  await userEvent.click(tab);
}

test('players are listed once under their reported names, and an unreadable value affects nothing else', async () => {
  const peer = showPanel();
  peer.emit('Media.playersCreated', {players: []});
  expect(texts('.empty-state-header')).toEqual(['No media player']);
  peer.emit('Media.playersCreated', {players: ['p1', 'p2']});
  // Announces p1 a second time; the two rows expected below prove that it is not listed twice.
  peer.emit('Media.playerCreated', {player: {playerId: 'p1'}});
  expect(texts('.empty-state-header')).toEqual(['No player selected']);
  const report = (properties: Record<string, string>) =>
    peer.emit('Media.playerPropertiesChanged', {
      playerId: 'p1',
      properties: Object.entries(properties).map(([name, value]) => ({name, value})),
    });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  report({kFrameTitle: 'A title of twenty ch'});
  report({kUnheardOf: '1', kVideoTracks: 'no JSON', kFrameUrl: 'http://a.test/', kResolution: '64x48'});
  // Sent newest first, to show that a batch is sorted by timestamp.
  peer.emit('Media.playerEventsAdded', {
    playerId: 'p1',
    events: [
      {timestamp: 3, value: 'no JSON'},
      {timestamp: 2, value: '{"event":"kPlay"}'},
      {timestamp: 1, value: '{"event":"kLoad","url":"http://a.test/song.mp3"}'},
    ],
  });
  // The title's 20 characters are cut to 17 and three dots. p2 has reported nothing and shows
  // placeholders.
  expect(texts('.player-entry-row')).toEqual(['A title of twenty...song.mp3', 'FrameTitlePlayerTitle']);
  shown('.player-entry-row')[0].click();
  expect(texts('.media-property-renderer')).toContain('Resolution64x48');
  report({kResolution: ''});
  expect(texts('.media-property-renderer')).not.toContain('Resolution64x48');
  await clickTab('Events');
  // The event at 3 gets no row, as its value is no object.
  expect(texts('td.event-column').filter(Boolean)).toEqual(['kLoad', 'kPlay']);
});

test('messages are filtered by level and text, and an error shows its first cause', async () => {
  const peer = showPanel();
  peer.emit('Media.playersCreated', {players: ['p1']});
  shown('.player-entry-row')[0].click();
  await clickTab('Messages');
  const messages = ['warning', 'info', 'debug'].map(level => ({level, message: `a ${level}`}));
  peer.emit('Media.playerMessagesLogged', {playerId: 'p1', messages});
  const error = {errorType: 'Demuxer', code: 3, stack: [{file: 'a.cc', line: 7}], cause: [], data: {}};
  const causes = ['first', 'second'].map(errorType => ({...error, errorType, stack: []}));
  peer.emit('Media.playerErrorsRaised', {playerId: 'p1', errors: [{...error, cause: causes}]});
  const lines = () => texts('.media-messages-message-container');
  // The default 7 is error 1, warning 2 and info 4, so the debug message stays hidden.
  expect(lines()).toEqual([
    'a warning',
    'a info',
    'Error Group:DemuxerError Code:3Stacktrace:a.cc:7Caused by:Error Group:firstError Code:3',
  ]);

  const button = shown('.soft-dropdown')[0];
  const title = button.querySelector('.title')!;
  const choose = async (title: string) => {
    // Enter opens the menu, the initial moves to an item, Enter picks it. Default and Debug share
    // an initial, so this does not suit them.
    button.focus();
    await userEvent.keyboard(`{Enter}${title[0]}{Enter}`);
  };
  await choose('Error');
  // 7 without the 1 of error leaves 6, which no item has, hence Custom.
  expect([title.textContent, ...lines()]).toEqual(['Custom', 'a warning', 'a info']);
  await choose('Warning');
  // 6 without the 2 of warning leaves 4, which is the value of Info itself.
  expect([title.textContent, ...lines()]).toEqual(['Info', 'a info']);
  await choose('All');
  // The three messages and the error are back: filtering had hidden them, not dropped them.
  expect(lines()).toHaveLength(4);
  shown('.toolbar-input-prompt')[0].focus();
  await userEvent.keyboard('debug');
  await expect.poll(lines).toEqual(['a debug']);
});

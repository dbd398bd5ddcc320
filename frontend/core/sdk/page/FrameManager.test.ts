/*
 * Checks how one manager follows frames across two page models. The models are driven by hand
 * through frameAttached and frameDetached, and a log of the manager's events, a plus or minus sign
 * with the frame's id, shows their order. The setup leaves a root frame and a child with a
 * creation stack in the first target, so the log starts with +root and +child.
 */
import {beforeEach, expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {FrameManager} from './FrameManager.ts';
import {ResourceTreeModel} from './ResourceTreeModel.ts';

let peer: ProtocolPeer;
let frames: FrameManager;
let page: ResourceTreeModel;
let log: string[];

async function open(parentTarget?: Target): Promise<ResourceTreeModel> {
  const {target} = createTarget(parentTarget ? {parentTarget} : {peer});
  await peer.settled();
  return target.model(ResourceTreeModel) as ResourceTreeModel;
}

beforeEach(async () => {
  createSettings();
  registerModels();
  peer = new ProtocolPeer();
  page = await open();
  // Created after the page's model, so the log also shows that models which exist already are
  // observed.
  frames = FrameManager.instance({forceNew: true});
  log = [];
  frames.addEventListener('FrameAddedToTarget', ({data}) => log.push(`+${data.frame.id}`));
  frames.addEventListener('FrameRemoved', ({data}) => log.push(`-${data.frameId}`));
  page.frameAttached('root', null);
  page.frameAttached('child', 'root', {callFrames: [], description: 'maker'});
});

test('a frame that moves to a target of its own stays one frame', async () => {
  // The child is still in the excluded target, so this waits until the frame appears in the other
  // one.
  const elsewhere = frames.getOrWaitForFrame('child', page.target());
  const child = await open(page.target());
  const moved = child.frameAttached('child', 'root');
  expect(await elsewhere).toBe(moved);
  expect(frames.getFrame('child')).toBe(moved);
  expect(moved?.parentFrame()).toBe(page.mainFrame);
  expect(moved?.getCreationStackTraceData()).toMatchObject({
    creationStackTrace: {description: 'maker'},
    creationStackTraceTarget: page.target(),
  });
  // Both models held the frame, so the count goes from 2 to 1 and no removal is logged. It drops
  // to 0 when the child target is disposed.
  page.frameDetached('child', true);
  expect(log).toEqual(['+root', '+child', '+child']);
  await peer.settled();
  child.target().dispose('');
  expect(log.at(-1)).toBe('-child');
  expect(frames.getOutermostFrame()).toBe(page.mainFrame);
});

test('a swapped frame passes its creation stack on to its replacement', () => {
  page.frameDetached('child', true);
  expect(frames.getFrame('child')).toBeNull();
  const next = page.frameAttached('child', 'root');
  expect(next?.getCreationStackTraceData().creationStackTrace?.description).toBe('maker');
  // The stack was handed over once, and a detach without a swap puts none aside, so the next frame
  // starts without one.
  page.frameDetached('child', false);
  const last = page.frameAttached('child', 'root');
  expect(last?.getCreationStackTraceData().creationStackTrace).toBeNull();
});

test('frames are removed with their target', async () => {
  await peer.settled();
  page.target().dispose('');
  expect(log).toEqual(['+root', '+child', '-root', '-child']);
  expect([frames.getAllFrames(), frames.getOutermostFrame()]).toEqual([[], null]);
});

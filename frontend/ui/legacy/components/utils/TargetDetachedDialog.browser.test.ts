/*
 * Checks in a browser page which explanation `TargetDetachedDialog` shows when a connection
 * closes, and that a crash opens a single dialog until the target is back.
 */
import {beforeEach, expect, test} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {TargetDetachedDialog} from './TargetDetachedDialog.ts';

beforeEach(() => {
  setUpPage();
  // Leaves this model as the only registered one, so that the targets made below start it and no
  // others.
  SDKModel.registeredModels.clear();
  SDKModel.register(TargetDetachedDialog, {capabilities: 0, autostart: true});
});

// Code and tag must both fit: the [CONNECTION_LOST] row with 1011 gets the general text, while the
// same tag with 1000 is recognised, even in the middle of a longer reason.
test.each([
  ['1011', 'x [UNREGISTERED_DEVICE]', /cannot be found/],
  ['1000', 'gone [CONNECTION_LOST] for good', /Connection lost to corresponding device/],
  ['1000', '[NEW_DEBUGGER_OPENED]', /second RorEzuvu window/],
  ['1008', 'Invalid pairing token', /lacks the right pairing token/],
  ['4001', 'Pairing token changed', /lacks the right pairing token/],
  ['1011', '[CONNECTION_LOST]', /WebSocket disconnected/],
  ['1000', 'bye', /WebSocket disconnected/],
])('a connection closed with %s "%s" is explained', (code, reason, text) => {
  TargetDetachedDialog.connectionLost({code, reason});
  expect(Dialog.getInstance()?.contentElement.querySelector('.vbox')?.shadowRoot?.textContent).toMatch(text);
  // The dialog is global, so it is closed before the next case looks for its own.
  Dialog.getInstance()?.hide();
});

test('a Node process is known to come back at another address', () => {
  createTarget({type: Type.NODE});
  TargetDetachedDialog.connectionLost({code: '1006', reason: ''});
  expect(Dialog.getInstance()?.contentElement.deepTextContent()).toContain('it has a new address');
  Dialog.getInstance()?.hide();
});

test('a crash is told once, until the target is back', async () => {
  const {peer} = createTarget({peer: new ProtocolPeer()});
  peer.emit('Inspector.targetCrashed');
  const dialog = Dialog.getInstance();
  expect(dialog?.isShowing()).toBe(true);
  peer.emit('Inspector.targetCrashed');
  // The second crash must leave the very same dialog open, not replace it.
  expect(Dialog.getInstance()).toBe(dialog);
  peer.emit('Inspector.targetReloadedAfterCrash');
  expect(Dialog.hasInstance()).toBe(false);
  await peer.settled();
  // One call after two crashes and one reload: for this target it is sent on the reload, not on a
  // crash.
  expect(peer.sent('Runtime.runIfWaitingForDebugger')).toHaveLength(1);
});

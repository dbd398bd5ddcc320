import {afterEach} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolPeer} from './ProtocolPeer.ts';

interface TargetOptions {
  id?: string;
  name?: string;
  type?: Type;
  url?: string;
  subtype?: string;
  /** With a parent the target is one more session of the parent's peer. */
  parentTarget?: Target;
  peer?: ProtocolPeer;
}

let lastId = 0;

/**
 * A target on a scripted peer, with the models that the test registered (`registerModels()` registers them all). Every
 * test starts without targets.
 */
export function createTarget(options: TargetOptions = {}): {target: Target; peer: ProtocolPeer} {
  const {parentTarget = null, type = Type.FRAME, url = '', subtype, name = ''} = options;
  const id = options.id ?? (parentTarget ? `target-${++lastId}` : 'main');
  const peer = options.peer ?? (parentTarget?.router()?.connection() as ProtocolPeer) ?? new ProtocolPeer();
  if (!parentTarget) {
    Connection.setFactory(() => peer);
  }
  const info: Protocol.Target.TargetInfo = {
    targetId: id,
    type: 'page',
    title: name,
    url,
    attached: true,
    canAccessOpener: false,
    subtype,
  };
  const sessionId = parentTarget ? `session-${id}` : null;
  const target = TargetManager.instance().createTarget(id, name, type, parentTarget, sessionId, false, null, info);
  return {target, peer};
}

if (!globalThis.document) {
  // Without a page nobody shows the inspected address.
  InspectorFrontendHostInstance.inspectedURLChanged = () => {};
}

afterEach(() => {
  MultitargetNetworkManager.dispose();
  TargetManager.removeInstance();
});

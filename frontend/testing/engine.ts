import {cdp} from 'vitest/browser';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import type {ProtocolPeer} from './ProtocolPeer.ts';
import {createTarget} from './targets.ts';

/** What the engine answers itself. Its debugger stays off, since it would stop the test. */
const engineMethods = [
  'Runtime.callFunctionOn',
  'Runtime.evaluate',
  'Runtime.getProperties',
  'Runtime.releaseObject',
  'Runtime.releaseObjectGroup',
] as const;

export interface Engine {
  model: RuntimeModel;
  /** Hears every request; a script given to it answers instead of the engine. */
  peer: ProtocolPeer;
  /** The value of an expression, with the preview that a logged value has. */
  value(expression: string): Promise<RemoteObject>;
}

/** A target whose values live in a real engine: that of the browser which runs the test. For browser tests. */
export function createEngine(): Engine {
  registerModels();
  const {target, peer} = createTarget();
  for (const method of engineMethods) {
    // The execution contexts of the target are the test's, not the engine's.
    peer.on(method, ({contextId, uniqueContextId, ...params}: Record<string, unknown>) =>
      cdp().send(method, params as never),
    );
  }
  const model = target.model(RuntimeModel) as RuntimeModel;
  return {
    model,
    peer,
    async value(expression) {
      const {result} = await cdp().send('Runtime.evaluate', {expression: `(${expression})`, generatePreview: true});
      return model.createRemoteObject(result as never);
    },
  };
}

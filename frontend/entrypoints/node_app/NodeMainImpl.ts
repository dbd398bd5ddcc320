/*
 * Starts the session by opening the main connection and creating a root target of the browser
 * type, without a parent. The targets for single processes are made below such a root by
 * NodeChildTargetManager.
 */
import type {Runnable} from '#core/common/registration/Runnable.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';

const UIStrings = {
  main: 'Main',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/node_app/NodeMainImpl', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let mainInstance: NodeMainImpl | undefined;

/** Connects to a browser, which finds the Node.js processes and relays their messages. */
export class NodeMainImpl implements Runnable {
  /**
   * Returns the shared object; forceNew replaces it, and later calls then get the new one.
   */
  static instance({forceNew = false}: {forceNew?: boolean} = {}): NodeMainImpl {
    if (!mainInstance || forceNew) {
      mainInstance = new NodeMainImpl();
    }
    return mainInstance;
  }

  async run(): Promise<void> {
    userMetrics.actionTaken(Action.ConnectToNodeJSFromFrontend);
    // Not awaited, so run finishes without waiting for the connection. The second argument is
    // called if the connection is lost.
    void initMainConnection(async () => {
      const target = TargetManager.instance().createTarget('main', i18nString(UIStrings.main), Type.BROWSER, null);
      target.setInspectedURL('Node.js');
    }, TargetDetachedDialog.connectionLost);
  }
}

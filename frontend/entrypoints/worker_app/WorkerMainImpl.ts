/*
 * Sets up the connection for a service worker's page. It runs as an early initialization step,
 * before which the entry point has registered everything that new targets need.
 */
import type {Runnable} from '#core/common/registration/Runnable.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkPanelIndicator} from '#panels/mobile_throttling/NetworkPanelIndicator.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';

const UIStrings = {
  main: 'Main',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/worker_app/WorkerMainImpl', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let mainInstance: WorkerMainImpl | undefined;

/** Connects to a service worker, straight or through its browser. */
export class WorkerMainImpl implements Runnable {
  static instance({forceNew = false}: {forceNew?: boolean} = {}): WorkerMainImpl {
    // Refers to the module's variable and not to "this", so the method can be handed over unbound,
    // as the entry point does.
    if (!mainInstance || forceNew) {
      mainInstance = new WorkerMainImpl();
    }
    return mainInstance;
  }

  async run(): Promise<void> {
    // Not awaited: run finishes while the connection is still being made.
    void initMainConnection(async () => {
      const targetManager = TargetManager.instance();
      // With no initial target to attach to, the connection leads straight to the worker, which
      // then becomes the main target, without a parent.
      if (!(await targetManager.maybeAttachInitialTarget())) {
        targetManager.createTarget('main', i18nString(UIStrings.main), Type.ServiceWorker, null);
      }
    }, TargetDetachedDialog.connectionLost);
    new NetworkPanelIndicator();
  }
}

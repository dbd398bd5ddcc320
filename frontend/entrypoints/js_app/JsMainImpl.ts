/*
 * Sets up the main connection for a runtime of type NODE. Running it records the action, then
 * hands over a callback that creates the target, watches for the end of its process and starts it,
 * along with a handler for a lost connection.
 */
import type {Runnable} from '#core/common/registration/Runnable.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {announceEndOfProcess} from '#core/sdk/runtime/nodeProcessEnd.ts';
import {runNodeProcess} from '#core/sdk/runtime/nodeProcessStart.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';

const UIStrings = {
  main: 'Main',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/js_app/JsMainImpl', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let mainInstance: JsMainImpl | undefined;

/** Connects straight to a JavaScript runtime, and lets it run if it waits for a debugger. */
export class JsMainImpl implements Runnable {
  static instance({forceNew = false}: {forceNew?: boolean} = {}): JsMainImpl {
    if (!mainInstance || forceNew) {
      mainInstance = new JsMainImpl();
    }
    return mainInstance;
  }

  async run(): Promise<void> {
    userMetrics.actionTaken(Action.ConnectToNodeJSDirectly);
    // Not awaited, so run() finishes without waiting for the connection or the target.
    void initMainConnection(async () => {
      // The null stands for the parent: this target is the root.
      const target = TargetManager.instance().createTarget('main', i18nString(UIStrings.main), Type.NODE, null);
      // Comes before the process is started, as a short script may end soon after.
      announceEndOfProcess(target);
      void runNodeProcess(target);
    }, TargetDetachedDialog.connectionLost);
  }
}

import type {Runnable} from '#core/common/registration/Runnable.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig, Runtime} from '#core/root/Runtime.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {runNodeProcess} from '#core/sdk/runtime/nodeProcessStart.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkPanelIndicator} from '#panels/mobile_throttling/NetworkPanelIndicator.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';
import {BackendSettingsSync} from './BackendSettingsSync.ts';
import {SourcesPanelIndicator} from './SourcesPanelIndicator.ts';

const UIStrings = {
  main: 'Main',
  tab: 'Tab',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/InspectorMain', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The page starts after this time, even if the backend hasn't answered. */
const LONGEST_WAIT = 5000;

let mainInstance: InspectorMainImpl | undefined;

/** Opens the main connection and makes the target of the page, tab or runtime behind it. */
export class InspectorMainImpl implements Runnable {
  static instance({forceNew = false}: {forceNew?: boolean} = {}): InspectorMainImpl {
    if (!mainInstance || forceNew) {
      mainInstance = new InspectorMainImpl();
    }
    return mainInstance;
  }

  async run(): Promise<void> {
    let isFirstCall = true;
    await initMainConnection(async () => {
      const type = typeOfRootTarget();
      const waitForDebuggerInPage = type === Type.FRAME && Runtime.queryParam('panel') === 'sources';
      const name = i18nString(type === Type.FRAME ? UIStrings.main : UIStrings.tab);
      const target = TargetManager.instance().createTarget('main', name, type, null, undefined, waitForDebuggerInPage);
      await atMost(LONGEST_WAIT, primaryPageTargetNamed());
      if (!isFirstCall) {
        return;
      }
      isFirstCall = false;
      if (waitForDebuggerInPage) {
        await pauseAtStart(target);
      }
      if (type === Type.NODE) {
        void runNodeProcess(target);
      } else if (type !== Type.TAB) {
        void target.runtimeAgent().invoke_runIfWaitingForDebugger();
      }
    }, TargetDetachedDialog.connectionLost);

    new SourcesPanelIndicator();
    new BackendSettingsSync();
    new NetworkPanelIndicator();
    InspectorFrontendHostInstance.events.addEventListener('reloadInspectedPage', ({data: ignoreCache}) =>
      ResourceTreeModel.reloadAllPages(ignoreCache),
    );
    if (hostConfig.rorEzuvuPrivacyUI?.enabled) {
      const {cookieControlsDifferFromBrowser, showInfobar} = await import('#panels/security/cookieControls.ts');
      if (cookieControlsDifferFromBrowser()) {
        showInfobar();
      }
    }
  }
}

function typeOfRootTarget(): Type {
  if (Runtime.queryParam('v8only')) {
    return Type.NODE;
  }
  return Runtime.queryParam('targetType') === 'tab' ? Type.TAB : Type.FRAME;
}

/** Resolves when there is a page to inspect, which then has its name, and so has every later one. */
function primaryPageTargetNamed(): Promise<void> {
  return new Promise(resolve => {
    TargetManager.instance().observeTargets({
      targetAdded(target) {
        if (target === TargetManager.instance().primaryPageTarget()) {
          target.setName(i18nString(UIStrings.main));
          resolve();
        }
      },
      targetRemoved() {},
    });
  });
}

/** Pauses a page that has yet to run its first code. A loaded one may have no more code to stop at. */
async function pauseAtStart(target: Target): Promise<void> {
  const debuggerModel = target.model(DebuggerModel);
  if (!debuggerModel) {
    return;
  }
  const isReady = debuggerModel.isReadyToPause() || debuggerModel.once('DebuggerIsReadyToPause');
  // A page that doesn't answer in time is running code.
  let isLoaded = false;
  const state = hasLoaded(target).then(answer => {
    isLoaded = answer;
  });
  await atMost(LONGEST_WAIT, Promise.all([isReady, state]));
  if (!isLoaded) {
    void debuggerModel.pause();
  }
}

async function hasLoaded(target: Target): Promise<boolean> {
  const [frames, document] = await Promise.all([
    target.pageAgent().invoke_getFrameTree(),
    target.runtimeAgent().invoke_evaluate({expression: asInspectorScript('document.readyState')}),
  ]);
  // Until it navigates for the first time, a page has an empty document without a URL.
  return frames.frameTree?.frame.url !== '' && document.result?.value !== 'loading';
}

async function atMost(milliseconds: number, wait: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise(resolve => {
    timer = setTimeout(resolve, milliseconds);
  });
  await Promise.race([wait, timeout]);
  clearTimeout(timer);
}

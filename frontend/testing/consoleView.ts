/*
 * Builds a Console for tests on top of a scripted backend. The three exported functions are
 * layers: showConsole() puts a view on the page after setUpConsole() has renewed the registrations
 * and singletons, which in turn ends with connectApp() creating the target. That order matters, as
 * the target needs the models registered and the view needs the app's surroundings. The result
 * carries the peer and a log() that sends console events through it.
 */
import {Console} from '#core/common/events/Console.ts';
import {RevealerRegistry} from '#core/common/registration/Revealer.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {ConsoleView} from '#panels/console/ConsoleView.ts';
import {register} from '#panels/console/console-meta.ts';
import {reset as resetActions} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {resetViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ProtocolPeer} from './ProtocolPeer.ts';
import {setUpPage} from './page.ts';

/**
 * Fields of the protocol event that a test may override; the type is widened to any string.
 */
interface LogOptions extends Partial<Omit<Protocol.Runtime.ConsoleAPICalledEvent, 'type'>> {
  type?: string;
}

/** An app that can log, without anyone who would show it. */
export async function connectApp() {
  TargetManager.instance({forceNew: true});
  const peer = new ProtocolPeer();
  // Set before the target is created, so that its requests go to this peer.
  Connection.setFactory(() => peer);
  const target = TargetManager.instance().createTarget('main', '', Type.FRAME, null);
  // Lets the requests made at creation be answered before the test goes on.
  await peer.settled();
  // A fixed start instead of the real clock gives the same times in every run; the first text gets
  // 1_700_000_000_001.
  let timestamp = 1_700_000_000_000;
  return {
    target,
    peer,
    model: target.model(ConsoleModel)!,
    /** As an app logs a text; each is a millisecond later than the one before, unless `event` has a time. */
    log(text: string, event: LogOptions = {}): void {
      // A given time also moves the clock: after a text at 5000, the next one without a time is at
      // 5001.
      timestamp = event.timestamp ?? timestamp + 1;
      // The timestamp comes after the spread event, so an undefined one in the options can't
      // replace the computed value.
      peer.emit('Runtime.consoleAPICalled', {
        type: 'log',
        args: [{type: 'string', value: text}],
        executionContextId: 1,
        ...event,
        timestamp,
      });
    },
  };
}

/** The page with all that the Console registers, and an app that has logged nothing yet. */
export async function setUpConsole(settings: Record<string, unknown> = {}) {
  // The caller's settings come last and so win over these defaults.
  setUpPage({
    'search-as-you-type': true,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
    ...settings,
  });
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  // Registrations outlive a test within the module, so they are cleared before register() adds the
  // Console's own again.
  RevealerRegistry.removeInstance();
  resetViewRegistration();
  resetActions();
  register();
  // Made after register(), with a new action registry for the shortcuts to refer to.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});

  // The models are registered afresh before connectApp() creates the target that is asked for
  // them.
  SDKModel.registeredModels.clear();
  registerModels();
  // Drops the instances that could carry messages, requests or issues over from an earlier test.
  Console.removeInstance();
  NetworkLog.removeInstance();
  IssuesManager.removeInstance();
  return await connectApp();
}

/**
 * Kept across calls, so that the next showConsole() can take the former view off the page.
 */
let shownRoot: VBox | undefined;

/** The Console of one app, alone on the page. */
export async function showConsole(settings: Record<string, unknown> = {}) {
  const app = await setUpConsole(settings);
  shownRoot?.detach();
  const root = new VBox();
  shownRoot = root;
  root.element.style.cssText = 'position: absolute; inset: 0';
  // It hangs directly in the body without a parent widget, so it is marked as a root before it is
  // shown.
  root.markAsRoot();
  root.show(document.body);
  const view = new ConsoleView();
  view.show(root.element);
  return {...app, root, view};
}

/*
 * Runs the startup of an inspector page as a chain of stages: host configuration and preferences,
 * settings and locale, the singletons of models and interface, the visible app, the connection,
 * and last extensions and late runnables. Each stage starts the next one itself; the steps to the
 * connection and to the late work go through timers and so lie outside the promise of `#start`.
 * Stages hand results on mostly through singletons, `hostConfig` and page globals, so whoever
 * moves a step has to check who reads what it creates. The remaining functions serve usage logging
 * and test harnesses.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {Console} from '#core/common/events/Console.ts';
import {type AppProvider, getRegisteredAppProviders} from '#core/common/registration/AppProvider.ts';
import {earlyInitializationRunnables, lateInitializationRunnables} from '#core/common/registration/Runnable.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance, isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {platform} from '#core/host/Platform.ts';
import {UserMetrics, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {test as protocolTest} from '#core/protocol_client/testHooks.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {conditions, experiments, hostConfig, Runtime} from '#core/root/Runtime.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {NetworkProjectManager} from '#models/bindings/NetworkProject.ts';
import {PresentationConsoleMessageManager} from '#models/bindings/PresentationConsoleMessageHelper.ts';
import {ResourceMapping} from '#models/bindings/ResourceMapping.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {ContrastCheckTrigger} from '#models/issues_manager/ContrastCheckTrigger.ts';
import {getShowThirdPartyIssuesSetting} from '#models/issues_manager/Issue.ts';
import {getHideIssueByCodeSetting, IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {LogManager} from '#models/logs/LogManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {AutomaticFileSystemManager} from '#models/persistence/AutomaticFileSystemManager.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {ProjectSettingsModel} from '#models/project_settings/ProjectSettingsModel.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {LinkDecorator} from '#panels/persistence/PersistenceUtils.ts';
import {SnippetFileSystem} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ForwardedInputEventHandler} from '#ui/legacy/actions/ForwardedInputEventHandler.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {installComponentRootStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {guardTyping} from '#ui/legacy/dom/typing.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {DockController} from '#ui/legacy/views/DockController.ts';
import {addPlatformClass, initializeUIUtils} from '#ui/legacy/views/documentSetup.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getRegisteredViewExtensions, isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createSettings} from './createSettings.ts';
import {addDocumentListeners} from './documentListeners.ts';
import {ExecutionContextSelector} from './ExecutionContextSelector.ts';
import {registerExperiments} from './experiments.ts';
import {LazyExtensionServer} from './LazyExtensionServer.ts';
import {PauseListener} from './PauseListener.ts';
import {revealSourceLine} from './revealSourceLine.ts';

/**
 * In milliseconds, counted from the end of the last early runnable, not from the start of the
 * page.
 */
const LATE_INITIALIZATION_DELAY = 100;
/**
 * The name is used twice, to add the binding and to recognise its calls, and has to be the same in
 * both places.
 */
const INSPECTION_BINDING = '__rorezuvu_ve_inspection_binding__';

/** A stored language that is no locale tag counts as the default: it must not keep the page from starting. */
function closestLocale(tag: string): string {
  try {
    return i18n.lookupClosestSupportedRorEzuvuLocale(tag);
  } catch {
    console.warn(`'${tag}' is no language, falling back to 'en-US'.`);
    return 'en-US';
  }
}

/**
 * Starts the inspector in its page; entry pages construct it once, last. What the page registers in the same turn still
 * counts. The interface is on screen before there is a connection, and every observer is there before the first target.
 */
export class MainImpl {
  /**
   * Set before the start begins, so a harness finds the instance at once and can then wait on
   * `readyForTest`.
   */
  static instanceForTest: MainImpl | null = null;
  /**
   * Resolved in `#initializeTarget` after the last early runnable. If one of them rejects, this
   * stays pending.
   */
  readonly #ready = withResolvers<void>();
  readonly #extensionServer = new LazyExtensionServer();

  constructor() {
    MainImpl.instanceForTest = this;
    // Runs synchronously up to the first `await`, that is, until the host has been asked for its
    // configuration and preferences. The constructor then returns and the rest follows in later
    // turns.
    void this.#start();
  }

  /**
   * Pairs with `timeEnd` through an identical label. Both keep quiet under test, so that timings
   * do not mix with test output.
   */
  static time(label: string): void {
    if (!isUnderTest()) {
      console.time(label);
    }
  }

  static timeEnd(label: string): void {
    if (!isUnderTest()) {
      console.timeEnd(label);
    }
  }

  /** For tests that drive a built page from outside. */
  static registriesForTest() {
    // The singletons are looked up when this is called, so a harness gets the instances that
    // startup has put in place by then.
    return {
      views: ViewManager.instance(),
      viewIds: getRegisteredViewExtensions().map(view => view.viewId()),
      actions: ActionRegistry.instance(),
      settings: Settings.instance(),
      targets: TargetManager.instance(),
    };
  }

  /** Resolves once every early runnable has finished, that is, once the connection is open and the target known. */
  readyForTest(): Promise<void> {
    return this.#ready.promise;
  }

  async #start(): Promise<void> {
    performance.mark('Main._loaded');
    Runtime.setPlatform(platform());
    const host = InspectorFrontendHostInstance;
    // Both host callbacks are wrapped as promises and asked side by side; nothing goes on until
    // both have answered.
    const [config, preferences] = await Promise.all([
      new Promise<HostConfig>(resolve => host.getHostConfig(resolve)),
      new Promise<Record<string, string>>(resolve => host.getPreferences(resolve)),
    ]);
    performance.mark('Main._gotPreferences');
    // Has to come before `#createAppUI`, which puts the extension server on `page.Extensions` and
    // relies on that object being there.
    publishGlobals();
    // Copies into the shared object instead of replacing it, so every module that imported
    // `hostConfig` sees the values.
    Object.assign(hostConfig, config);
    // Settings come before the locale, because the language to load is itself a setting.
    this.createSettings(preferences);
    await this.requestAndRegisterLocaleData();
    userMetrics.syncSetting(moduleSetting<boolean>('sync-preferences').get());
    startVisualLogging();
    await this.#createAppUI();
  }

  createSettings(preferences: Record<string, string>): void {
    // Experiments are registered first, then the imported function of the same name builds the
    // settings from the stored preferences.
    registerExperiments();
    createSettings(preferences);
  }

  async requestAndRegisterLocaleData(): Promise<void> {
    // Takes both the language setting and the browser's language. `closestLocale` is passed in so
    // that a malformed tag ends in `en-US` instead of an exception.
    const locale = RorEzuvuLocale.instance({
      create: true,
      data: {
        settingLanguage: moduleSetting<string>('language').get(),
        navigatorLanguage: navigator.language,
        lookupClosestRorEzuvuLocale: closestLocale,
      },
    });
    userMetrics.language(locale.locale);
    // For `de`, both `en-US` and `de` are fetched at once, so the fallback is at hand. A failure
    // of `de` is caught and becomes `{error}`, while a failure of the fallback rejects and stops
    // the start. For `en-US` the first entry is just `false` and there is a single fetch.
    const [, failure] = await Promise.all([
      locale.locale !== 'en-US' && i18n.fetchAndRegisterLocaleData('en-US'),
      i18n.fetchAndRegisterLocaleData(locale.locale).catch(error => ({error})),
    ]);
    if (failure) {
      console.warn(
        `Unable to fetch & register locale data for '${locale.locale}', falling back to 'en-US'. Cause: `,
        failure.error,
      );
      // The interface still starts, in the fallback language, whose strings have been fetched
      // alongside.
      locale.forceFallbackLocale();
    }
  }

  /** The order matters: each takes up what was made before it, and all observe targets, of which there is none yet. */
  async #createAppUI(): Promise<void> {
    MainImpl.time('Main._createAppUI');
    // The folders that the user has added.
    const fileSystemManager = IsolatedFileSystemManager.instance();

    // Theme and document.
    const themeSetting = Settings.instance().createSetting('ui-theme', 'systemPreferred');
    initializeUIUtils(document);
    guardTyping(Dialog.covers);
    // An instance that already exists is kept, together with the setting it was made with.
    if (!ThemeSupport.hasInstance()) {
      ThemeSupport.instance({forceNew: true, setting: themeSetting});
    }
    addPlatformClass(document.documentElement);
    installComponentRootStyles(document.body);
    addDocumentListeners(document);
    ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
    ContextMenu.initialize();
    ContextMenu.installHandler(document);

    // Logs and frames.
    NetworkLog.instance();
    FrameManager.instance();
    LogManager.instance();

    // Issues, and the contrast check that reports some.
    IssuesManager.instance({
      forceNew: true,
      ensureFirst: true,
      showThirdPartyIssuesSetting: getShowThirdPartyIssuesSetting(),
      hideIssueSetting: getHideIssueByCodeSetting(),
    });
    ContrastCheckTrigger.instance();

    // Docking.
    DockController.instance({forceNew: true, canDock: conditions.canDock()});

    // What holds for all targets alike: network conditions, then the breakpoints on DOM events and requests.
    MultitargetNetworkManager.instance({forceNew: true});
    DOMDebuggerManager.instance({forceNew: true});

    // Targets.
    const targetManager = TargetManager.instance();
    // The view is looked up when the event arrives, not while this listener is added, since the
    // interface is not up yet at this point.
    targetManager.addEventListener('SuspendStateChanged', () =>
      InspectorView.instance().onSuspendStateChanged(targetManager.allTargetsSuspended()),
    );

    // The workspace and its network projects.
    FileManager.instance({forceNew: true});
    // The same workspace goes to the resource mapping, the breakpoints and persistence below, so
    // that they all work on one set of files.
    const workspace = WorkspaceImpl.instance();
    NetworkProjectManager.instance();

    // Resources and console messages in the workspace.
    const resourceMapping = new ResourceMapping(targetManager, workspace);
    new PresentationConsoleMessageManager();

    // Style sheets, then scripts, in the workspace.
    CSSWorkspaceBinding.instance({forceNew: true, resourceMapping, targetManager});
    // Kept in a variable because the breakpoint manager and the ignore list below both need this
    // very instance.
    const debuggerWorkspaceBinding = DebuggerWorkspaceBinding.instance({
      forceNew: true,
      resourceMapping,
      targetManager,
    });

    // The page in scope.
    targetManager.setScopeTarget(targetManager.primaryPageTarget());
    // There is no target yet, so the call above can only set the starting state. From here on the
    // scope follows the `Target` flavor, which the selector created further down sets for the
    // first target.
    Context.instance().addFlavorChangeListener(Target, ({data}) =>
      targetManager.setScopeTarget(targetManager.scopeOf(data)),
    );

    // Breakpoints.
    BreakpointManager.instance({forceNew: true, targetManager, workspace, debuggerWorkspaceBinding});

    // The extension server.
    page.Extensions!.extensionServer = this.#extensionServer;

    // Folders and snippets in the workspace.
    new FileSystemWorkspaceBinding(fileSystemManager, WorkspaceImpl.instance());
    const snippets = new SnippetFileSystem();
    fileSystemManager.addPlatformFileSystem(snippets.path(), snippets);

    // Persistence and overrides.
    const persistence = PersistenceImpl.instance({
      forceNew: true,
      workspace: WorkspaceImpl.instance(),
      breakpointManager: BreakpointManager.instance(),
    });
    Linkifier.setLinkDecorator(new LinkDecorator(persistence));
    NetworkPersistenceManager.instance({forceNew: true, workspace: WorkspaceImpl.instance()});

    // The selected execution context.
    new ExecutionContextSelector(targetManager, Context.instance());

    // The ignore list.
    IgnoreListManager.instance({forceNew: true, debuggerWorkspaceBinding});

    // Project settings, and the folder that they name.
    AutomaticFileSystemManager.instance({
      forceNew: true,
      hostConfig,
      inspectorFrontendHost: InspectorFrontendHostInstance,
      projectSettingsModel: ProjectSettingsModel.instance({
        forceNew: true,
        hostConfig,
        pageResourceLoader: PageResourceLoader.instance(),
        targetManager,
      }),
    });

    // Autofill, where the page has the view that shows it.
    if (isViewRegistered('autofill-view')) {
      // Not awaited: the interface does not wait for this module to load.
      void import('#panels/autofill/AutofillManager.ts').then(({AutofillManager}) => AutofillManager.instance());
    }

    // Live metrics, field data and emulations.
    // The mobile runtime has no view for them.
    if (!experiments.isEnabled('react-native-specific-ui')) {
      // These three load independently of each other and of the startup, and nothing further down
      // in this method uses them.
      void import('#models/emulation/shareEmulations.ts').then(({shareEmulations}) => shareEmulations());
      void import('#models/live_metrics/LiveMetrics.ts').then(({LiveMetrics}) => LiveMetrics.instance());
      void import('#models/field_data_manager/FieldDataManager.ts').then(({FieldDataManager}) =>
        FieldDataManager.instance(),
      );
    }

    // The first pause.
    new PauseListener();

    // Actions and their keys.
    const actionRegistry = ActionRegistry.instance({forceNew: true});
    // Gets the action registry that was just made. `#showAppUI` later asks
    // `ActionRegistry.instance()` for the same one.
    ShortcutRegistry.instance({forceNew: true, actionRegistry});
    new ForwardedInputEventHandler();

    // The inspector's own messages.
    Console.instance().addEventListener('messageAdded', ({data: message}) => {
      // Messages without the `show` flag are left to other listeners and do not bring up the
      // console.
      if (message.show) {
        Console.instance().show();
      }
    });
    MainImpl.timeEnd('Main._createAppUI');

    // Only the first registered provider is used. With none registered, the list is empty, the
    // error below rejects `#start`, and nothing is shown.
    const [registration] = getRegisteredAppProviders();
    if (!registration) {
      throw new Error('Unable to boot RorEzuvu, as the appprovider is missing');
    }
    // The provider's module is loaded only now, after the singletons that its app may ask for have
    // been created.
    await this.#showAppUI(await registration.loadAppProvider());
  }

  /**
   * Puts the app on screen, then wires up host events and toolbars, and only then schedules the
   * connection.
   */
  async #showAppUI(appProvider: AppProvider): Promise<void> {
    MainImpl.time('Main._showAppUI');
    const app = appProvider.createApp();
    // Docking state and theme colors are prepared before `presentUI`, so that the app is first
    // shown with both in place.
    DockController.instance().initialize();
    ThemeSupport.instance().fetchColorsAndApplyHostTheme();
    app.presentUI(document);

    const inspectAction = 'elements.toggle-element-search';
    // Entry pages register different sets of modules, so the action may be absent; the host event
    // then gets no listener.
    if (ActionRegistry.instance().hasAction(inspectAction)) {
      InspectorFrontendHostInstance.events.addEventListener('enterInspectElementMode', () => {
        void ActionRegistry.instance().getAction(inspectAction).execute();
      });
    }
    InspectorFrontendHostInstance.events.addEventListener('revealSourceLine', ({data}) => revealSourceLine(data));
    // Some of the items load the module that opens the connection.
    await InspectorView.instance().createToolbars();
    // Told to the host only once the toolbars are complete, but still before any connection
    // exists.
    InspectorFrontendHostInstance.loadCompleted();

    // The Performance panel, where the address asks for it or for a trace.
    const traceURL = Runtime.queryParam('loadTimelineFromURL');
    // An address with a trace wins over `panel=timeline`. The trace is loaded in the background,
    // whereas for the bare panel the module is awaited, so it is there before the target is
    // initialized. Without a registered timeline view, both parameters are ignored.
    if (getRegisteredViewExtensions().some(view => view.viewId() === 'timeline')) {
      if (traceURL !== null) {
        void import('#panels/timeline/timeline.ts').then(({loadTimelineFromURL}) => loadTimelineFromURL(traceURL));
      } else if (Runtime.queryParam('panel') === 'timeline') {
        await import('#panels/timeline/timeline.ts');
      }
    }

    // Screen readers.
    ARIAUtils.getOrCreateAlertElements();
    DockController.instance().announceDockLocation();
    // A new task lets this method finish, and the browser get a chance to paint, before the
    // connection is opened. A failure in there no longer reaches the promise of `#start`.
    setTimeout(() => void this.#initializeTarget(), 0);
    MainImpl.timeEnd('Main._showAppUI');
  }

  async #initializeTarget(): Promise<void> {
    MainImpl.time('Main._initializeTarget');
    // Strictly one after another: the next runnable is not even made until the one before has
    // finished. An entry page can therefore rely on the order in which it registered them.
    for (const makeRunnable of earlyInitializationRunnables()) {
      await makeRunnable().run();
    }
    // The host and the tests are told here, after every early runnable but without waiting for the
    // late ones.
    InspectorFrontendHostInstance.readyForTest();
    this.#ready.resolve();
    // Scheduled before the binding is set up, so a slow answer from the inspected page does not
    // hold up extensions and late runnables.
    setTimeout(() => this.#lateInitialization(), LATE_INITIALIZATION_DELAY);
    await bindVisualElementInspection();
    MainImpl.timeEnd('Main._initializeTarget');
  }

  #lateInitialization(): void {
    MainImpl.time('Main._lateInitialization');
    // Extensions.
    this.#extensionServer.initializeExtensions();

    // Late runnables, all at once.
    for (const loadRunnable of lateInitializationRunnables()) {
      // Unlike the early ones, these are neither awaited nor ordered, so one must not count on
      // another having run.
      void loadRunnable().then(runnable => runnable.run());
    }

    MainImpl.timeEnd('Main._lateInitialization');
  }
}

/** What consoles and test harnesses reach from outside. */
interface PageGlobals {
  Main?: {Main?: typeof MainImpl};
  Extensions?: {extensionServer?: LazyExtensionServer};
  Host?: {userMetrics?: UserMetrics; UserMetrics?: typeof UserMetrics};
  ProtocolClient?: {test?: typeof protocolTest};
}
/**
 * Only a typed view of the global object. The members are optional because a harness may or may
 * not have set them beforehand.
 */
const page = globalThis as PageGlobals;

function publishGlobals(): void {
  page.Main ??= {};
  // Assigned outright, while the `??=` lines keep what is already there, so that a harness can put
  // its own objects in place before the start. `Extensions` stays without a server until
  // `#createAppUI` sets it.
  page.Main.Main = MainImpl;
  page.Extensions ??= {};
  page.Host ??= {};
  page.Host.userMetrics ??= userMetrics;
  page.Host.UserMetrics ??= UserMetrics;
  page.ProtocolClient ??= {};
  page.ProtocolClient.test ??= protocolTest;
}

function startVisualLogging(): void {
  // Three cases: without `enabled` nothing is logged; with `enabled` alone logging runs with its
  // default throttling; with `testing` as well, debug logging is on and the throttlers below are
  // used.
  const {enabled, testing} = hostConfig.rorEzuvuVeLogging ?? {};
  if (!enabled) {
    return;
  }
  if (!testing) {
    VisualLogging.startLogging();
    return;
  }
  VisualLogging.setVeDebugLoggingEnabled(true, 'Test');
  // Each kind of event gets its own throttler, so that a burst of one kind does not delay another.
  VisualLogging.startLogging({
    processingThrottler: new Throttler(0),
    keyboardLogThrottler: new Throttler(10),
    hoverLogThrottler: new Throttler(50),
    dragLogThrottler: new Throttler(50),
    clickLogThrottler: new Throttler(10),
    resizeLogThrottler: new Throttler(10),
  });
}

/** Where the inspected page is an inspector itself, it can point at its own elements as usage records name them. */
async function bindVisualElementInspection(): Promise<void> {
  // There is a primary page target only once the early runnables have connected, which is why this
  // runs after them.
  const target = TargetManager.instance().primaryPageTarget();
  const runtimeModel = target?.model(RuntimeModel);
  // `URL.parse` gives null for an empty or malformed address instead of throwing. The origin is
  // then undefined and the function returns early.
  const origin = URL.parse(target?.inspectedURL() ?? '')?.origin;
  // The checks go from cheap to costly: the asynchronous question is asked only if there is both a
  // runtime model and an origin.
  if (!runtimeModel || !origin || !(await VisualLogging.isUnderInspection(origin))) {
    return;
  }
  // The listener is added before the binding, so that not even the first call from the page can be
  // missed.
  runtimeModel.addEventListener('BindingCalled', ({data}) => {
    // The event reports calls of any binding in this runtime, so those with other names have to be
    // passed over.
    if (data.name !== INSPECTION_BINDING) {
      return;
    }
    // The payload is text: exactly `true` turns pointing on, anything else turns it off.
    VisualLogging.setVeDebuggingEnabled(data.payload === 'true', query => {
      // One pick ends the mode; the page has to call the binding again for another.
      VisualLogging.setVeDebuggingEnabled(false);
      // `JSON.stringify` turns the query into a complete string literal, so quotes in it cannot
      // end the expression early: `a"b` arrives as `"a\"b"`. Without a default context nothing is
      // evaluated, and the result is not waited for.
      void runtimeModel.defaultExecutionContext()?.evaluate(
        {
          expression: `window.inspect(${JSON.stringify(query)})`,
          includeCommandLineAPI: false,
          silent: true,
          returnByValue: false,
          generatePreview: false,
        },
        false,
        false,
      );
    });
  });
  await runtimeModel.addBinding({name: INSPECTION_BINDING});
}

/** For test harnesses: sends one command as it stands and gives what came back. */
export function sendOverProtocol(method: string, params: object | null): Promise<unknown[]> {
  return new Promise((resolve, reject) => {
    // Read afresh on every call, because the hook may not have been installed yet. In that case
    // the promise rejects instead of waiting forever.
    const {sendRawMessage} = protocolTest;
    if (!sendRawMessage) {
      reject(new Error('Unable to send message to test client'));
      return;
    }
    // The callback takes the error first. A call with `(null, result)` resolves to `[result]`, so
    // the caller gets an array even for a single value.
    sendRawMessage(method, params, (error, ...results) => (error ? reject(error) : resolve(results)));
  });
}

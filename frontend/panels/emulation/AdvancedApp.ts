import {Console} from '#core/common/events/Console.ts';
import type {App} from '#core/common/registration/App.ts';
import type {AppProvider} from '#core/common/registration/AppProvider.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import {installComponentRootStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {DockController, type DockSideChange, type DockState} from '#ui/legacy/views/DockController.ts';
import {addPlatformClass, initializeUIUtils} from '#ui/legacy/views/documentSetup.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';
import {DeviceModeWrapper} from './DeviceModeWrapper.ts';
import {InspectedPagePlaceholder, type PageBounds} from './InspectedPagePlaceholder.ts';

const UIStrings = {
  windowNotOpened: 'The window for device mode could not be opened. Allow pop-ups for this page, and try again.',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/AdvancedApp', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The open window for the page's side. It has a root view while its document is loaded. */
interface Toolbox {
  window: Window;
  rootView?: RootView;
  /** Device mode was on when the document was unloaded, and goes on if the window was only reloaded. */
  isInterrupted?: boolean;
}

const RESIZER_SHIFTS: Partial<Record<DockState, string>> = {right: 'translateX(2px)', left: 'translateX(-2px)'};

let instance: AdvancedApp | undefined;

/** The main view docked beside the inspected page. While it is undocked, the page's side is a window of its own. */
export class AdvancedApp implements App {
  readonly #split = new SplitWidget(false, true, 'inspector-view.split-view-state', 555, 300, true);
  readonly #placeholder = InspectedPagePlaceholder.instance();
  readonly #enabledSetting = DeviceModeModel.instance().enabledSetting();
  #wrapper?: DeviceModeWrapper;
  #toolbox: Toolbox | null = null;
  /** While set, the page's bounds are not sent: the embedder has not confirmed the new side yet. */
  #isChangingDockSide = false;

  private constructor() {
    // The toolbox page finds the application through its opener.
    Object.assign(globalThis, {Emulation: {...(globalThis as {Emulation?: object}).Emulation, AdvancedApp}});
    DockController.instance().addEventListener('BeforeDockSideChanged', ({data}) => {
      if (data.to === 'undocked') {
        this.#openToolbox();
      }
    });
  }

  static instance(): AdvancedApp {
    instance ??= new AdvancedApp();
    return instance;
  }

  presentUI(document: Document): void {
    const rootView = new RootView();
    const inspectorView = InspectorView.instance();
    this.#split.show(rootView.element);
    this.#split.setSidebarWidget(inspectorView);
    this.#split.setDefaultFocusedChild(inspectorView);
    inspectorView.setOwnerSplit(this.#split);
    this.#placeholder.addEventListener('Update', ({data}) => this.#onSetInspectedPageBounds(data));
    this.#wrapper = DeviceModeWrapper.instance({inspectedPagePlaceholder: this.#placeholder});
    this.#enabledSetting.addChangeListener(() => {
      // Another inspector of the page may have switched it on, and has its own window for it. Browsers only open one for a
      // user's click or key.
      const isChosenHere = navigator.userActivation?.isActive ?? true;
      if (this.#enabledSetting.get() && isChosenHere && DockController.instance().dockSide() === 'undocked') {
        this.#openToolbox();
      }
    });

    const dock = DockController.instance();
    dock.addEventListener('BeforeDockSideChanged', ({data}) => this.#onBeforeDockSideChange(data));
    dock.addEventListener('DockSideChanged', ({data}) => this.#onDockSideChange(data));
    dock.addEventListener('AfterDockSideChanged', ({data}) => this.#onAfterDockSideChange(data));
    this.#onDockSideChange();

    console.timeStamp('AdvancedApp.attachToBody');
    rootView.attachToDocument(document);
    rootView.focus();
    this.#placeholder.update();
  }

  /** Without the window there is no device mode, so that is switched off if the browser blocks the window. */
  #openToolbox(): void {
    if (this.#toolbox && !this.#toolbox.window.closed) {
      return;
    }
    const url = new URL(location.href);
    url.pathname = url.pathname.replace(/[^/]*$/, 'device_mode_emulation_frame.html');
    // After a reload, the name finds the window that this inspector has opened before.
    const opened = window.open(url, `device-mode${url.search}`);
    this.#toolbox = opened && {window: opened};
    if (!opened) {
      Console.instance().error(i18nString(UIStrings.windowNotOpened), this.#enabledSetting.get());
      this.#enabledSetting.set(false);
    }
  }

  deviceModeEmulationFrameLoaded(toolboxDocument: Document): void {
    ThemeSupport.instance().addDocumentToTheme(toolboxDocument);
    initializeUIUtils(toolboxDocument);
    addPlatformClass(toolboxDocument.documentElement);
    installComponentRootStyles(toolboxDocument.body);
    ContextMenu.installHandler(toolboxDocument);
    const rootView = new RootView();
    rootView.attachToDocument(toolboxDocument);
    const toolboxWindow = toolboxDocument.defaultView as Window;
    toolboxWindow.addEventListener('pagehide', () => this.#toolboxUnloaded(toolboxWindow));
    const isInterrupted = this.#toolbox?.isInterrupted;
    this.#toolbox = {window: toolboxWindow, rootView};
    this.#updateDeviceModeView();
    if (isInterrupted) {
      this.#enabledSetting.set(true);
    }
  }

  /** The window is being closed or reloaded. */
  #toolboxUnloaded(toolboxWindow: Window): void {
    const isInUse = DockController.instance().dockSide() === 'undocked';
    this.#toolbox = {window: toolboxWindow, isInterrupted: isInUse && this.#enabledSetting.get()};
    if (isInUse && this.#wrapper) {
      this.#enabledSetting.set(false);
      this.#wrapper.detach();
      // Widgets ask their document for its window.
      document.adoptNode(this.#wrapper.element);
    }
  }

  #updateDeviceModeView(): void {
    if (DockController.instance().dockSide() !== 'undocked') {
      this.#split.setMainWidget(this.#wrapper ?? null);
    } else if (this.#toolbox?.rootView) {
      this.#wrapper?.show(this.#toolbox.rootView.element);
    }
  }

  #onBeforeDockSideChange({to}: DockSideChange): void {
    if (to === 'undocked' && this.#toolbox?.rootView) {
      this.#split.hideSidebar();
      this.#placeholder.update();
    }
    this.#isChangingDockSide = true;
  }

  #onDockSideChange(change?: DockSideChange): void {
    this.#updateDeviceModeView();
    const side = change ? change.to : DockController.instance().dockSide();
    if (!side) {
      throw new Error('Got onDockSideChange event with unexpected undefined for dockSide()');
    }
    if (side === 'undocked') {
      this.#updateForUndocked();
    } else if (this.#toolbox?.rootView && change?.from === 'undocked') {
      // The inspector would flash in the old window until the embedder has moved it.
      this.#split.hideSidebar();
    } else {
      this.#updateForDocked(side);
    }
  }

  #onAfterDockSideChange({from, to}: DockSideChange): void {
    if (!this.#isChangingDockSide) {
      return;
    }
    if (from === 'undocked') {
      this.#updateForDocked(to);
    }
    this.#isChangingDockSide = false;
    this.#placeholder.update();
  }

  #updateForDocked(side: DockState): void {
    const split = this.#split;
    split.resizerElement().style.transform = RESIZER_SHIFTS[side] ?? '';
    split.setVertical(side !== 'bottom');
    split.setSecondIsSidebar(side !== 'left');
    split.toggleResizer(split.resizerElement(), true);
    split.toggleResizer(InspectorView.instance().topResizerElement(), side === 'bottom');
    split.showBoth();
  }

  #updateForUndocked(): void {
    this.#split.toggleResizer(this.#split.resizerElement(), false);
    this.#split.toggleResizer(InspectorView.instance().topResizerElement(), false);
    this.#split.hideMain();
  }

  #onSetInspectedPageBounds(bounds: PageBounds): void {
    const {innerWidth, innerHeight} = this.#placeholder.element.window();
    if (!this.#isChangingDockSide && innerWidth && innerHeight && this.#placeholder.isShowing()) {
      console.timeStamp('AdvancedApp.setInspectedPageBounds');
      InspectorFrontendHostInstance.setInspectedPageBounds(bounds);
    }
  }
}

let providerInstance: AdvancedAppProvider | undefined;

export class AdvancedAppProvider implements AppProvider {
  static instance({forceNew = false} = {}): AdvancedAppProvider {
    if (!providerInstance || forceNew) {
      providerInstance = new AdvancedAppProvider();
    }
    return providerInstance;
  }

  createApp(): App {
    return AdvancedApp.instance();
  }
}

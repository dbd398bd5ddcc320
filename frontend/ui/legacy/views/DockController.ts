/*
 * Keeps the docking side in step between a stored setting, a class on the body, the host window
 * and the listeners. A change can come from a caller, from toggling or from the setting itself,
 * and each way ends in setDockSide, which writes the setting back. One shared controller serves
 * both the toggle action and the provider of the close button. Building it is not enough to apply
 * a valid stored side: initialize has to follow.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  close: 'Close',
  dockToRight: 'Dock to right',
  dockToBottom: 'Dock to bottom',
  dockToLeft: 'Dock to left',
  undockIntoSeparateWindow: 'Undock into separate window',
  rorEzuvuUndocked: 'RorEzuvu is undocked',
  rorEzuvuDockedTo: 'RorEzuvu is docked to {PH1}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/DockController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The order in which toggling goes through them. */
const SIDES = ['right', 'bottom', 'left', 'undocked'] as const;
export type DockState = (typeof SIDES)[number];

/**
 * In milliseconds, counted from a change of the setting or from initialize.
 */
const ANNOUNCEMENT_DELAY = 2000;

export interface DockSideChange {
  /** Absent at the first change. */
  from?: DockState;
  to: DockState;
}

export interface DockControllerEvents {
  BeforeDockSideChanged: DockSideChange;
  DockSideChanged: DockSideChange;
  /** Once the host has moved the window. */
  AfterDockSideChanged: DockSideChange;
}

let controllerInstance: DockController | null = null;

/** Where the inspector sits beside the inspected page, when the host lets it. */
export class DockController extends ObjectWrapper<DockControllerEvents> {
  readonly #canDock: boolean;
  readonly closeButton: ToolbarButton;
  readonly #currentSetting: Setting<string>;
  readonly #lastSetting: Setting<string>;
  #dockSide?: DockState;

  constructor(canDock: boolean) {
    super();
    this.#canDock = canDock;
    this.closeButton = new ToolbarButton(i18nString(UIStrings.close), 'cross');
    this.closeButton.element.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    this.closeButton.element.classList.add('close-rorezuvu');
    this.closeButton.addEventListener('Click', () => InspectorFrontendHostInstance.closeWindow());
    this.#currentSetting = Settings.instance().moduleSetting('currentDockState') as Setting<string>;
    this.#lastSetting = Settings.instance().createSetting<string>('last-dock-state', 'bottom');
    // Returns before the settings are repaired or listened to, so building a controller that
    // cannot dock leaves the stored side as it is.
    if (!canDock) {
      this.#dockSide = 'undocked';
      this.closeButton.setVisible(false);
      return;
    }
    // Attached before the repair below, so replacing an unknown stored side such as 'top' already
    // docks at 'right', without waiting for initialize.
    this.#currentSetting.addChangeListener(this.#sideSettingChanged, this);
    if (!isSide(this.#currentSetting.get())) {
      this.#currentSetting.set('right');
    }
    if (!isSide(this.#lastSetting.get())) {
      this.#lastSetting.set('bottom');
    }
  }

  static instance({forceNew, canDock = false}: {forceNew?: boolean | null; canDock?: boolean} = {}): DockController {
    // The value of canDock counts when a controller is built. A later call without forceNew gets
    // the existing one, whatever it passes.
    if (!controllerInstance || forceNew) {
      controllerInstance = new DockController(canDock);
    }
    return controllerInstance;
  }

  static removeInstance(): void {
    controllerInstance = null;
  }

  /** Applies the side of the last run. */
  initialize(): void {
    if (this.#canDock) {
      this.#sideSettingChanged();
    }
  }

  #sideSettingChanged(): void {
    this.setDockSide(this.#currentSetting.get());
    window.setTimeout(() => this.announceDockLocation(), ANNOUNCEMENT_DELAY);
  }

  dockSide(): DockState | undefined {
    return this.#dockSide;
  }

  canDock(): boolean {
    return this.#canDock;
  }

  isVertical(): boolean {
    return this.#dockSide === 'right' || this.#dockSide === 'left';
  }

  setDockSide(side: string): void {
    const to = isSide(side) ? side : 'right';
    const from = this.#dockSide;
    if (to === from) {
      return;
    }
    if (from) {
      document.body.classList.remove(from);
    }
    document.body.classList.add(to);
    // The first change has no side before it, so the last side stored by an earlier run is kept
    // for toggling.
    if (from) {
      this.#lastSetting.set(from);
    }
    const change: DockSideChange = {from, to};
    this.dispatchEventToListeners('BeforeDockSideChanged', change);
    // Must precede the write to the setting, whose listener calls this method again. That inner
    // call then finds the side unchanged and returns, instead of dispatching the events a second
    // time.
    this.#dockSide = to;
    this.#currentSetting.set(to);
    // The host learns just whether the window is docked, so a move from 'right' to 'left' sends
    // true again.
    InspectorFrontendHostInstance.setIsDocked(to !== 'undocked', () =>
      this.dispatchEventToListeners('AfterDockSideChanged', change),
    );
    this.closeButton.setVisible(to !== 'undocked');
    this.dispatchEventToListeners('DockSideChanged', change);
  }

  /** Goes back to the side before. */
  toggleDockSide(): void {
    const current = this.#currentSetting.get();
    // With both stored sides equal there is none to go back to, so the next of SIDES is taken:
    // 'right' has index 0 and gives 'bottom', while 'undocked' wraps round by (3 + 1) % 4 = 0 to
    // 'right'.
    if (this.#lastSetting.get() === current) {
      this.#lastSetting.set(SIDES[(SIDES.indexOf(current as DockState) + 1) % SIDES.length]);
    }
    // The side being left becomes the last one in there, so toggling again returns to it: from
    // 'right' with 'bottom' stored it goes to 'bottom', then 'right', then 'bottom'.
    this.setDockSide(this.#lastSetting.get());
  }

  /**
   * Reads the side at the time of the call, so after several quick changes a delayed announcement
   * tells the final one.
   */
  announceDockLocation(): void {
    ARIAUtils.alert(
      this.#dockSide === 'undocked'
        ? i18nString(UIStrings.rorEzuvuUndocked)
        : i18nString(UIStrings.rorEzuvuDockedTo, {PH1: this.#dockSide ?? ''}),
    );
  }
}

function isSide(side: string): side is DockState {
  return (SIDES as readonly string[]).includes(side);
}

export class ToggleDockActionDelegate implements ActionDelegate {
  handleAction(): boolean {
    DockController.instance().toggleDockSide();
    return true;
  }
}

let closeButtonProviderInstance: CloseButtonProvider | null = null;

/** Puts the close button into the main toolbar. */
export class CloseButtonProvider implements ToolbarItemProvider {
  static instance({forceNew}: {forceNew?: boolean | null} = {}): CloseButtonProvider {
    if (!closeButtonProviderInstance || forceNew) {
      closeButtonProviderInstance = new CloseButtonProvider();
    }
    return closeButtonProviderInstance;
  }

  item(): ToolbarItem | null {
    // This is the controller's own button, so it shows and hides with the dock side without any
    // work here.
    return DockController.instance().closeButton;
  }
}

/*
 * Moves the placeholder of the inspected page in and out of the device mode view as the enabled
 * setting changes, and starts screenshots. Toggling only writes the setting; its change listener
 * then calls `#update`, which does the moving. The view is created on first need and kept
 * afterwards, so it can exist without being attached. `ActionDelegate` reaches the single wrapper
 * through `instance()` without a placeholder, so the wrapper must have been created before an
 * action runs.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {DeviceModeView} from './DeviceModeView.ts';
import type {InspectedPagePlaceholder} from './InspectedPagePlaceholder.ts';
import {captureScreenshot, clipOfNode} from './screenshots.ts';

let instance: DeviceModeWrapper | undefined;

/** Holds the place of the inspected page: inside the emulated screen while device mode is on, bare otherwise. */
export class DeviceModeWrapper extends VBox {
  readonly #placeholder: InspectedPagePlaceholder;
  readonly #toggleAction = ActionRegistry.instance().getAction('emulation.toggle-device-mode');
  readonly #enabledSetting = DeviceModeModel.instance().enabledSetting();
  #view?: DeviceModeView;

  private constructor(placeholder: InspectedPagePlaceholder) {
    super();
    this.#placeholder = placeholder;
    // Another client may be emulating a device of its own.
    this.#enabledSetting.setRequiresUserAction(Boolean(Runtime.queryParam('hasOtherClients')));
    this.#enabledSetting.addChangeListener(() => this.#update(false));
    TargetManager.instance().addModelListener(
      OverlayModel,
      'ScreenshotRequested',
      ({data}) => this.captureScreenshot(false, data),
      this,
    );
    // Forced because the placeholder has no parent yet. With device mode off, the check in
    // `#update` would find nothing to change and leave the page unshown.
    this.#update(true);
  }

  static instance({
    forceNew,
    inspectedPagePlaceholder,
  }: {
    forceNew?: boolean;
    inspectedPagePlaceholder?: InspectedPagePlaceholder;
  } = {}): DeviceModeWrapper {
    // The placeholder is needed only when a wrapper is created; otherwise the existing one is
    // returned and the argument is ignored.
    if (!instance || forceNew) {
      if (!inspectedPagePlaceholder) {
        throw new Error(
          `Unable to create DeviceModeWrapper: inspectedPagePlaceholder must be provided: ${new Error().stack}`,
        );
      }
      instance = new DeviceModeWrapper(inspectedPagePlaceholder);
    }
    return instance;
  }

  toggleDeviceMode(): void {
    this.#enabledSetting.set(!this.isDeviceModeOn());
  }

  isDeviceModeOn(): boolean {
    return this.#enabledSetting.get();
  }

  /** Only starts the capture. */
  captureScreenshot(fullSize = false, clip?: Protocol.Page.Viewport): boolean {
    // Needed even with device mode off: the view measures the bare placeholder so that the model
    // knows the size of the page. While a device is emulated, that measuring step does nothing.
    this.#view ??= new DeviceModeView();
    this.#view.setNonEmulatedAvailableSize(this.#placeholder.element);
    // A full-size capture ignores the clip. The promise isn't awaited, so the returned `true` says
    // nothing about the outcome.
    void captureScreenshot(DeviceModeModel.instance(), fullSize, fullSize ? undefined : clip);
    return true;
  }

  #update(force: boolean): void {
    const isOn = this.isDeviceModeOn();
    this.#toggleAction.setToggled(isOn);
    // Compares with whether the view is attached, not whether it exists, since `captureScreenshot`
    // may have created it without showing it.
    if (!force && isOn === Boolean(this.#view?.parentWidget())) {
      return;
    }
    if (isOn) {
      this.#view ??= new DeviceModeView();
      this.#view.show(this.element);
      this.#placeholder.clearMinimumSize();
      // Goes into the view's outer element, whose slot puts it in the page area of the emulated
      // screen.
      this.#placeholder.show(this.#view.element);
    } else {
      // Hinge mode is left while the view is still attached; detaching then ends emulation through
      // `willHide`.
      this.#view?.exitHingeMode();
      this.#view?.detach();
      this.#placeholder.restoreMinimumSize();
      this.#placeholder.show(this.element);
    }
  }
}

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean {
    switch (actionId) {
      case 'emulation.toggle-device-mode':
        DeviceModeWrapper.instance().toggleDeviceMode();
        return true;
      case 'emulation.capture-screenshot':
        return DeviceModeWrapper.instance().captureScreenshot();
      case 'emulation.capture-full-height-screenshot':
        return DeviceModeWrapper.instance().captureScreenshot(true);
      case 'emulation.capture-node-screenshot': {
        const node = context.flavor(DOMNode);
        if (node) {
          // The clip is computed asynchronously, and no capture starts if there is none. The
          // action counts as handled either way, even without a selected node.
          void clipOfNode(node).then(clip => clip && DeviceModeWrapper.instance().captureScreenshot(false, clip));
        }
        return true;
      }
      default:
        return false;
    }
  }
}

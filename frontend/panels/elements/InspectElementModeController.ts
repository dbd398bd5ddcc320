/*
 * Holds one inspect mode for the whole frontend and sends it to the overlay model of each target
 * in scope. The toolbar action, the Escape key, a page that leaves the mode and a changed tooltip
 * setting all end up in `setMode`, which stores the mode, tells the models and updates the toggle.
 * Nodes picked in a page are revealed in the elements panel. The delegate at the end maps action
 * ids to the shared controller.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ElementsPanel} from './ElementsPanel.ts';

let instance: InspectElementModeController | undefined;

/** Lets the user pick an element, or an area for a screenshot, in the pages of all targets at once. */
export class InspectElementModeController {
  readonly #toggleAction = ActionRegistry.instance().getAction('elements.toggle-element-search');
  readonly #detailedTooltip = moduleSetting<boolean>('show-detailed-inspect-tooltip');
  /**
   * The mode last sent to the models; 'none' means that no picking is going on.
   */
  #mode: Protocol.Overlay.InspectMode = 'none';

  constructor() {
    const targets = TargetManager.instance();
    targets.addEventListener('SuspendStateChanged', () => {
      if (targets.allTargetsSuspended()) {
        // Reset by hand, because `setMode` returns early while all targets are suspended.
        this.#mode = 'none';
        this.#toggleAction.setToggled(false);
      }
    });
    // When one page ends the mode, for example after a pick, this ends it in the other targets
    // too.
    targets.addModelListener(OverlayModel, 'InspectModeExited', () => this.setMode('none'), undefined, {scoped: true});
    OverlayModel.setInspectNodeHandler(node => ElementsPanel.instance().revealAndSelectNode(node, true, true));
    targets.observeModels(OverlayModel, this, {scoped: true});
    // Sends the unchanged mode again so that the overlays receive the new tooltip value.
    this.#detailedTooltip.addChangeListener(() => this.setMode(this.#mode));
    // Listens in the capture phase, so Escape ends the mode before the focused element's own
    // handlers see the key.
    document.addEventListener('keydown', event => this.#onKeyDown(event), true);
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): InspectElementModeController {
    if (!instance || forceNew) {
      instance = new InspectElementModeController();
    }
    return instance;
  }

  /**
   * A target that turns up while picking is on joins in the current mode.
   */
  modelAdded(model: OverlayModel): void {
    if (this.isInInspectElementMode()) {
      void model.setInspectMode(this.#mode, this.#detailedTooltip.get());
    }
  }

  modelRemoved(): void {}

  isInInspectElementMode(): boolean {
    return this.#mode !== 'none';
  }

  toggleInspectMode(): void {
    const searchMode = moduleSetting<boolean>('show-ua-shadow-dom').get() ? 'searchForUAShadowDOM' : 'searchForNode';
    // Any active mode is switched off, so toggling during 'captureAreaScreenshot' gives 'none' and
    // not a node search.
    this.setMode(this.isInInspectElementMode() ? 'none' : searchMode);
  }

  captureScreenshotMode(): void {
    this.setMode('captureAreaScreenshot');
  }

  setMode(mode: Protocol.Overlay.InspectMode): void {
    const targets = TargetManager.instance();
    if (targets.allTargetsSuspended()) {
      return;
    }
    // Stored before the toggle is updated, since `isInInspectElementMode` reads it. The screenshot
    // mode counts as active too, so it also lights up the toggle.
    this.#mode = mode;
    for (const model of targets.models(OverlayModel, {scoped: true})) {
      void model.setInspectMode(mode, this.#detailedTooltip.get());
    }
    this.#toggleAction.setToggled(this.isInInspectElementMode());
  }

  #onKeyDown(event: KeyboardEvent): void {
    // Outside the mode the key is left alone, so Escape keeps its other uses.
    if (isEscKey(event) && this.isInInspectElementMode()) {
      this.setMode('none');
      event.consume(true);
      void VisualLogging.logKeyDown(null, event, 'cancel-inspect-mode');
    }
  }
}

export class ToggleSearchActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    // Declines before asking for the controller, so this path does not create one.
    if (Runtime.queryParam('isSharedWorker')) {
      return false;
    }
    const controller = InspectElementModeController.instance();
    if (actionId === 'elements.toggle-element-search') {
      controller.toggleInspectMode();
    } else if (actionId === 'elements.capture-area-screenshot') {
      controller.captureScreenshotMode();
    }
    return true;
  }
}

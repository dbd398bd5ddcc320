/*
 * Sends three settings onward: one to the host of the frontend, two to the page targets. A change
 * of either page setting goes through targetAdded again for the known targets, so new and existing
 * pages are treated alike.
 */
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';

/** Keeps the switches that belong to a whole page in step with its backend. */
export class BackendSettingsSync implements Observer {
  readonly #autoAttach: Setting<boolean> = moduleSetting('auto-attach-to-created-pages');
  readonly #adBlocking: Setting<boolean> = moduleSetting('network.ad-blocking-enabled');
  readonly #pageFocus: Setting<boolean> = moduleSetting('emulate-page-focus');

  constructor() {
    this.#autoAttach.addChangeListener(this.#updateAutoAttach, this);
    // The listener reports changes alone, so the current value is sent once by hand.
    this.#updateAutoAttach();
    this.#adBlocking.addChangeListener(this.#updateAll, this);
    this.#pageFocus.addChangeListener(this.#updateAll, this);
    TargetManager.instance().observeTargets(this);
  }

  targetAdded(target: Target): void {
    // Frames inside another frame are skipped; one whose parent is a tab, or that has no parent,
    // passes.
    if (target.type() === Type.FRAME && target.parentTarget()?.type() !== Type.FRAME) {
      void target.pageAgent().invoke_setAdBlockingEnabled({enabled: this.#adBlocking.get()});
      void target.emulationAgent().invoke_setFocusEmulationEnabled({enabled: this.#pageFocus.get()});
    }
  }

  targetRemoved(): void {}

  #updateAutoAttach(): void {
    InspectorFrontendHostInstance.setOpenNewWindowForPopups(this.#autoAttach.get());
  }

  #updateAll(): void {
    for (const target of TargetManager.instance().targets()) {
      this.targetAdded(target);
    }
  }
}

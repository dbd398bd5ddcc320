/*
 * Picks a colour from the screen through the browser's eye dropper or the host's own mode, and
 * reports to its owner through two callbacks. A call to toggle announces the new state, ends the
 * run before it and then starts the kind that exists. Both kinds hang on one abort signal per run,
 * so the next toggle stops either in the same way.
 */
import * as Color from '#core/common/color/Color.ts';
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import {Legacy} from '#core/common/color/ColorValues.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events as HostEvents} from '#core/host/InspectorFrontendHostAPI.ts';

type EyeDropperClass = new () => {open(options: {signal: AbortSignal}): Promise<{sRGBHex: string}>};

function eyeDropperClass(): EyeDropperClass | undefined {
  return (window as {EyeDropper?: EyeDropperClass}).EyeDropper;
}

/**
 * Picks colours from the screen. The browser's eye dropper picks one and turns itself off; where there is none, the
 * host's eye-dropper mode is used, which stays on.
 */
export class ScreenColorPicker {
  readonly #onPicked: (color: ColorValue) => void;
  readonly #onToggled: (on: boolean) => void;
  #running: AbortController | null = null;

  constructor(onPicked: (color: ColorValue) => void, onToggled: (on: boolean) => void) {
    this.#onPicked = onPicked;
    this.#onToggled = onToggled;
  }

  /** Browsers offer no eye dropper to pages that come from another machine over plain HTTP. */
  static isAvailable(): boolean {
    return Boolean(eyeDropperClass()) || !InspectorFrontendHostInstance.isHostedMode();
  }

  static usesHost(): boolean {
    return ScreenColorPicker.isAvailable() && !eyeDropperClass();
  }

  async toggle(wanted: boolean): Promise<void> {
    // A wish that cannot be met is reported as off, so the owner's button does not stay on with
    // nothing running.
    const on = wanted && ScreenColorPicker.isAvailable();
    this.#onToggled(on);
    this.#running?.abort();
    this.#running = on ? new AbortController() : null;
    if (!this.#running) {
      return;
    }
    const {signal} = this.#running;
    const EyeDropper = eyeDropperClass();
    if (!EyeDropper) {
      this.#listenToHost(signal);
      return;
    }
    try {
      const color = Color.parse((await new EyeDropper().open({signal})).sRGBHex);
      if (color) {
        this.#onPicked(color);
      }
    } catch (error) {
      if ((error as Error).name !== 'AbortError') {
        console.error(error);
      }
    }
    // An aborted signal means that a later toggle has already taken over, and turning off here
    // would end that newer run. Otherwise a pick, a cancel by the user or an error all end in the
    // off state.
    if (!signal.aborted) {
      await this.toggle(false);
    }
  }

  #listenToHost(signal: AbortSignal): void {
    const host = InspectorFrontendHostInstance;
    const listener = host.events.addEventListener(HostEvents.EyeDropperPickedColor, ({data: {r, g, b, a}}) => {
      // The host's alpha runs up to 255 and is cut to whole hundredths: 128 / 2.55 is 50.19, which
      // becomes 0.5.
      this.#onPicked(Legacy.fromRGBA([r, g, b, Math.trunc(a / 2.55) / 100]));
      host.bringToFront();
    });
    host.setEyeDropperActive(true);
    signal.addEventListener('abort', () => {
      removeEventListeners([listener]);
      host.setEyeDropperActive(false);
    });
  }
}

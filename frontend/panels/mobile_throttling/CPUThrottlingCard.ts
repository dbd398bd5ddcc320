/*
 * Runs the CPU calibration from a card and shows the slowdown rates that it found. #state leads
 * from 'cta' through 'prompting' to 'calibrating' and back, and #enter redraws what depends on it.
 * The first click on the primary button gathers warnings about CPU load and battery; the second
 * starts a CalibrationController, whose progress moves the bar and whose result goes into the
 * setting. wasShown has to run before the card is used, as it starts the pressure watch and fills
 * in the texts.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {
  type CalibratedCPUThrottling,
  type CalibrationError,
  calibratedThrottlingSetting,
  calibrationErrorToString,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {Card} from '#ui/components/cards/Card.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {CalibrationController} from './CalibrationController.ts';

const UIStrings = {
  lowTierMobileDevice: 'Low-tier mobile device',
  midTierMobileDevice: 'Mid-tier mobile device',
  cpuThrottlingPresets: 'CPU throttling presets',
  description:
    'These presets throttle your CPU to approximate the performance of typical low or mid-tier mobile devices.',
  needsCalibration: 'Needs calibration',
  dSlowdown: '{PH1}× slowdown',
  calibrate: 'Calibrate',
  recalibrate: 'Recalibrate',
  continue: 'Continue',
  cancel: 'Cancel',
  callToAction:
    'To use the CPU throttling presets, run the calibration process to determine the ideal throttling rate for your device.',
  confirmation:
    'Calibration will take ~5 seconds, and temporarily navigate away from your current page. Do you wish to continue?',
  highCPU: 'CPU utilization is too high',
  onBattery: 'Device is running on battery, please plug in charger for best results',
  lowBattery: 'Device battery is low (<20%), results may be impacted by CPU throttling',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/CPUThrottlingCard', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Not every browser has these. */
interface Sensors {
  PressureObserver?: new (
    callback: (records: Array<{state: string}>) => void,
  ) => {
    observe(source: 'cpu', options: {sampleInterval: number}): Promise<void>;
    disconnect(): void;
  };
  /**
   * The level runs from 0 for empty to 1 for full.
   */
  navigator: {getBattery?(): Promise<{charging: boolean; level: number}>};
}
/**
 * The cast changes only the type, so the optional members still have to be tested wherever they
 * are used.
 */
const sensors = globalThis as Sensors;

/** Without the focus, a window gets no pressure report. */
const PRESSURE_TIMEOUT = 1500;

/**
 * Starts observing at once. The promise from state() waits for the first report, a refused
 * observation or the timeout, whichever comes first, and then gives the latest state known at that
 * moment, or undefined if there is none.
 */
function watchPressure(): {state(): Promise<string | undefined>; stop(): void} {
  const {promise: isReady, resolve} = Promise.withResolvers<void>();
  let state: string | undefined;
  const observer =
    sensors.PressureObserver &&
    new sensors.PressureObserver(records => {
      state = records.at(-1)?.state;
      resolve();
    });
  observer?.observe('cpu', {sampleInterval: 1000}).catch(() => resolve());
  // Without an observer no report can come, so the wait ends as soon as the timer can fire.
  // Resolving again after a report has no effect.
  setTimeout(resolve, observer ? PRESSURE_TIMEOUT : 0);
  return {state: () => isReady.then(() => state), stop: () => observer?.disconnect()};
}

/** Shows the calibrated rates and runs the calibration. Its tab calls it when it is shown and hidden. */
export class CPUThrottlingCard {
  readonly element = new Card();
  readonly #setting = calibratedThrottlingSetting();
  readonly #results = new Map<keyof CalibratedCPUThrottling, HTMLElement>();
  /**
   * The label is empty here because it depends on the state; #enter sets it.
   */
  readonly #primaryButton = createTextButton('', () => void this.#primaryClicked(), {
    variant: 'primary',
    jslogContext: 'throttling.calibrate',
  });
  readonly #cancelButton = createTextButton(i18nString(UIStrings.cancel), () => this.#cancelClicked(), {
    jslogContext: 'throttling.calibrate-cancel',
  });
  readonly #notes: HTMLElement;
  readonly #progress = new ProgressIndicator({showStopButton: false});
  #state: 'cta' | 'prompting' | 'calibrating' = 'cta';
  #warnings: string[] = [];
  #pressure?: ReturnType<typeof watchPressure>;
  /**
   * Set only while a calibration runs, which is how #cancelClicked tells a running calibration
   * from an open prompt.
   */
  #controller?: CalibrationController;

  constructor() {
    this.element.heading = i18nString(UIStrings.cpuThrottlingPresets);
    this.element.createChild('div').textContent = i18nString(UIStrings.description);
    for (const [tier, label] of [
      ['low', i18nString(UIStrings.lowTierMobileDevice)],
      ['mid', i18nString(UIStrings.midTierMobileDevice)],
    ] as const) {
      const row = this.element.createChild('div', 'cpu-preset');
      row.append(label);
      this.#results.set(tier, row.createChild('span', 'cpu-preset-result'));
    }
    const section = this.element.createChild('div', 'cpu-calibration');
    section.append(this.#primaryButton, this.#cancelButton);
    this.#notes = section.createChild('div', 'cpu-calibration-notes');
    this.#progress.show(section);
  }

  wasShown(): void {
    // Watching begins when the card appears and not at the click, so the state is often known by
    // the time the warnings are gathered.
    this.#pressure = watchPressure();
    this.#enter('cta');
  }

  willHide(): void {
    this.#pressure?.stop();
    this.#pressure = undefined;
    this.#controller?.abort();
  }

  #enter(state: 'cta' | 'prompting' | 'calibrating'): void {
    this.#state = state;
    if (state !== 'calibrating') {
      this.#controller = undefined;
    }
    // The rates are read again on each change of state, so a result must be stored before 'cta' is
    // entered in order to be shown.
    const stored = this.#setting.get();
    for (const [tier, element] of this.#results) {
      element.textContent = describe(stored[tier]);
      element.classList.toggle('not-calibrated', stored[tier] === undefined);
    }
    // An error that was stored for a tier counts as well, so the button then offers to
    // recalibrate.
    const isCalibrated = Boolean(stored.low || stored.mid);
    const start = isCalibrated ? UIStrings.recalibrate : UIStrings.calibrate;
    this.#primaryButton.textContent = i18nString(state === 'cta' ? start : UIStrings.continue);
    this.#primaryButton.classList.toggle('hidden', state === 'calibrating');
    this.#cancelButton.classList.toggle('hidden', state === 'cta');
    this.#progress.element.classList.toggle('hidden', state !== 'calibrating');
    this.#notes.replaceChildren();
    if (state === 'prompting') {
      for (const warning of this.#warnings) {
        this.#addNote('warning', warning);
      }
      this.#addNote('info', UIStrings.confirmation);
    } else if (state === 'cta' && !isCalibrated) {
      this.#addNote('info', UIStrings.callToAction);
    }
  }

  #addNote(icon: string, text: string): void {
    this.#notes.createChild('div', 'cpu-calibration-note').append(Icon.create(icon, icon), i18nString(text));
  }

  async #primaryClicked(): Promise<void> {
    if (this.#state === 'prompting') {
      await this.#calibrate();
    } else if (this.#state === 'cta') {
      this.#warnings = await this.#gatherWarnings();
      // Gathering can take as long as the pressure timeout, and the button stays active meanwhile.
      // After a double click the first call to finish opens the prompt, and the other finds the
      // state changed and does nothing.
      if (this.#state === 'cta') {
        this.#enter('prompting');
      }
    }
  }

  #cancelClicked(): void {
    if (this.#controller) {
      // The state isn't changed here: #calibrate still has to end the controller and enters 'cta'
      // itself.
      this.#controller.abort();
    } else {
      this.#enter('cta');
    }
  }

  async #gatherWarnings(): Promise<string[]> {
    const [pressure, battery] = await Promise.all([
      this.#pressure?.state(),
      sensors.navigator.getBattery?.().catch(() => undefined),
    ]);
    const warnings: string[] = pressure === 'critical' || pressure === 'serious' ? [UIStrings.highCPU] : [];
    // At most one battery warning is given. A device that isn't charging gets onBattery at any
    // level; one that is charging gets lowBattery below 0.2, so 0.15 warns and 0.2 doesn't.
    if (battery && (!battery.charging || battery.level < 0.2)) {
      warnings.push(battery.charging ? UIStrings.lowBattery : UIStrings.onBattery);
    }
    return warnings;
  }

  async #calibrate(): Promise<void> {
    const controller = new CalibrationController();
    this.#controller = controller;
    this.#enter('calibrating');
    // With a total of 1, the progress values are fractions of the whole bar.
    this.#progress.setTotalWork(1);
    this.#progress.setWorked(0);
    try {
      if (!(await controller.start())) {
        // Thrown into the catch below, so that a failed start is logged and cleaned up like any
        // other error.
        throw new Error('Calibration failed to start');
      }
      for await (const {progress} of controller.iterator()) {
        this.#progress.setWorked(progress);
      }
    } catch (error) {
      console.error((error as Error).message);
    } finally {
      // Runs after success, failure and abort alike, and is awaited before the result is read.
      await controller.end();
    }
    const result = controller.result();
    // Without a value for either tier the setting is left alone, so an aborted first step doesn't
    // erase an earlier calibration.
    if (result?.low || result?.mid) {
      this.#setting.set(result);
      this.#progress.setWorked(1);
      // Shows the full bar for a moment.
      await new Promise(resolve => setTimeout(resolve, 200));
    }
    this.#enter('cta');
  }
}

/**
 * The type of the stored value decides: undefined means never calibrated, a string is an error
 * code, and a number is a rate, shown with one decimal, so 3.46 becomes '3.5× slowdown'.
 */
function describe(result: unknown): string {
  switch (typeof result) {
    case 'undefined':
      return i18nString(UIStrings.needsCalibration);
    case 'string':
      return calibrationErrorToString(result as CalibrationError);
    case 'number':
      return i18nString(UIStrings.dSlowdown, {PH1: result.toFixed(1)});
    default:
      return `Invalid: ${result}`;
  }
}

import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {parseFields, plainDecimal, type Validation} from './validators.ts';

/** The emulated orientation of a page's device, in degrees. */
export class DeviceOrientation {
  alpha: number;
  beta: number;
  gamma: number;

  constructor(alpha: number, beta: number, gamma: number) {
    this.alpha = alpha;
    this.beta = beta;
    this.gamma = gamma;
  }

  /** The orientation that is emulated for the inspected page, as `toSetting` writes it. Empty for its own one. */
  static settingInForce(): Setting<string> {
    return Settings.instance().createSetting<string>('emulation.device-orientation-in-force', '', 'Session');
  }

  static inForce(): DeviceOrientation | null {
    const text = DeviceOrientation.settingInForce().get();
    return text ? DeviceOrientation.parseSetting(text) : null;
  }

  /** Reads a text written by `toSetting`. Any other text counts as an empty one. */
  static parseSetting(text: string): DeviceOrientation {
    try {
      const {alpha, beta, gamma} = JSON.parse(text);
      if ([alpha, beta, gamma].every(Number.isFinite)) {
        return new DeviceOrientation(alpha, beta, gamma);
      }
    } catch {
      // Treated as an empty text.
    }
    return new DeviceOrientation(0, 0, 0);
  }

  static parseUserInput(alpha: string, beta: string, gamma: string): DeviceOrientation | null {
    const angles = parseFields(
      [alpha, DeviceOrientation.alphaAngleValidator],
      [beta, DeviceOrientation.betaAngleValidator],
      [gamma, DeviceOrientation.gammaAngleValidator],
    );
    return angles && new DeviceOrientation(angles[0], angles[1], angles[2]);
  }

  /** The maximum is exclusive. */
  static angleRangeValidator(text: string, {minimum, maximum}: {minimum: number; maximum: number}): Validation {
    const angle = plainDecimal(text);
    return {valid: minimum <= angle && angle < maximum};
  }

  static alphaAngleValidator(text: string): Validation {
    return DeviceOrientation.angleRangeValidator(text, {minimum: 0, maximum: 360});
  }

  static betaAngleValidator(text: string): Validation {
    return DeviceOrientation.angleRangeValidator(text, {minimum: -180, maximum: 180});
  }

  static gammaAngleValidator(text: string): Validation {
    return DeviceOrientation.angleRangeValidator(text, {minimum: -90, maximum: 90});
  }

  toSetting(): string {
    return JSON.stringify(this);
  }
}

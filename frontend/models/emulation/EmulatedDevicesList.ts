import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {EmulatedDevice, Horizontal, plainMode, Vertical} from './EmulatedDevice.ts';
import {standardDevices} from './standardDevices.ts';

export interface EventTypes {
  CustomDevicesUpdated: undefined;
  StandardDevicesUpdated: undefined;
}

let instance: EmulatedDevicesList | undefined;

/** The built-in devices and the user's own. After changing a device, save its list. */
export class EmulatedDevicesList extends ObjectWrapper<EventTypes> {
  /** Used only to find out which devices the user has shown or hidden. */
  readonly #standardSetting = Settings.instance().createSetting<unknown>('standard-emulated-device-list', []);
  readonly #customSetting = Settings.instance().createListSetting<unknown>('custom-emulated-device-list', 'object');
  #standard = new Set<EmulatedDevice>();
  readonly #custom = new Set<EmulatedDevice>();

  private constructor() {
    super();
    this.listFromJSONV1(this.#standardSetting.get(), this.#standard);
    this.updateStandardDevices();
    if (!this.listFromJSONV1(this.#customSetting.get(), this.#custom)) {
      this.saveCustomDevices();
    }
  }

  static instance({forceNew = false} = {}): EmulatedDevicesList {
    if (!instance || forceNew) {
      instance = new EmulatedDevicesList();
    }
    return instance;
  }

  static rawEmulatedDevicesForTest(): unknown[] {
    return standardDevices();
  }

  updateStandardDevices(): void {
    const devices = new Set<EmulatedDevice>();
    this.listFromJSONV1(standardDevices(), devices);
    this.copyShowValues(this.#standard, devices);
    this.#standard = devices;
    this.saveStandardDevices();
  }

  /** Adds all valid records. Returns whether every record was valid. */
  listFromJSONV1(json: unknown, devices: Set<EmulatedDevice>): boolean {
    if (!Array.isArray(json)) {
      return false;
    }
    const read = json.map(EmulatedDevice.fromJSONV1).filter(device => device !== null);
    for (const device of read) {
      if (!device.modes.length) {
        device.modes.push(plainMode(Horizontal), plainMode(Vertical));
      }
      devices.add(device);
    }
    return read.length === json.length;
  }

  copyShowValues(from: Set<EmulatedDevice>, to: Set<EmulatedDevice>): void {
    const byTitle = new Map([...from].map(device => [device.title, device]));
    for (const device of to) {
      device.copyShowFrom(byTitle.get(device.title) ?? device);
    }
  }

  standard(): EmulatedDevice[] {
    return [...this.#standard];
  }

  custom(): EmulatedDevice[] {
    return [...this.#custom];
  }

  revealCustomSetting(): void {
    void reveal(this.#customSetting);
  }

  addCustomDevice(device: EmulatedDevice): void {
    this.#custom.add(device);
    this.saveCustomDevices();
  }

  removeCustomDevice(device: EmulatedDevice): void {
    this.#custom.delete(device);
    this.saveCustomDevices();
  }

  saveCustomDevices(): void {
    this.#customSetting.set(this.custom().map(device => device.toJSON()));
    this.dispatchEventToListeners('CustomDevicesUpdated');
  }

  saveStandardDevices(): void {
    this.#standardSetting.set(this.standard().map(device => device.toJSON()));
    this.dispatchEventToListeners('StandardDevicesUpdated');
  }
}

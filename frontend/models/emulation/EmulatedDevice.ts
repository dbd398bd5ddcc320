import {compare} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {Hinge} from '#core/sdk/overlay/OverlayModel.ts';
import {Insets, MaxDeviceSize, MinDeviceSize, NO_INSETS} from './geometry.ts';

export const Vertical = 'vertical';
export const Horizontal = 'horizontal';
export const VerticalSpanned = 'vertical-spanned';
export const HorizontalSpanned = 'horizontal-spanned';

const ORIENTATIONS = [Vertical, Horizontal, VerticalSpanned, HorizontalSpanned] as const;
const DEVICE_TYPES = ['phone', 'tablet', 'notebook', 'desktop', 'unknown'] as const;
const SHOW_MODES = ['Always', 'Default', 'Never'] as const;

export type OrientationName = (typeof ORIENTATIONS)[number];

export interface Orientation {
  width: number;
  height: number;
  outlineInsets: Insets | null;
  outlineImage: string | null;
  hinge: Hinge | null;
}

export interface Mode {
  title: string;
  orientation: OrientationName;
  /** The parts of the screen that the page doesn't cover. */
  insets: Insets;
  image: string | null;
}

export const plainMode = (orientation: OrientationName, title = ''): Mode => ({
  title,
  orientation,
  insets: NO_INSETS,
  image: null,
});

export const plainOrientation = (width: number, height: number): Orientation => ({
  width,
  height,
  outlineInsets: null,
  outlineImage: null,
  hinge: null,
});

export const isSpanned = ({orientation}: Mode): boolean =>
  orientation === VerticalSpanned || orientation === HorizontalSpanned;

/** Replaces each "@url(file)" with the URL of that file in the folder of device images. */
export function computeRelativeImageURL(reference: string): string {
  return reference.replace(
    /@url\(([^)]*)\)/g,
    (_, file) => new URL(`emulated_devices/${file}`, globalThis.document?.baseURI).href,
  );
}

/** A device whose screen and user agent can be emulated. */
export class EmulatedDevice {
  title = '';
  type: (typeof DEVICE_TYPES)[number] = 'unknown';
  order?: number;
  vertical = plainOrientation(0, 0);
  horizontal = plainOrientation(0, 0);
  verticalSpanned = plainOrientation(0, 0);
  horizontalSpanned = plainOrientation(0, 0);
  /** 0 means the factor of the real screen. */
  deviceScaleFactor = 1;
  capabilities = ['touch', 'mobile'];
  userAgent = '';
  userAgentMetadata: Protocol.Emulation.UserAgentMetadata | null = null;
  modes: Mode[] = [];
  isDualScreen = false;
  isFoldableScreen = false;
  #show: (typeof SHOW_MODES)[number] = 'Default';
  #showByDefault: boolean | undefined = true;

  /** Null if the record isn't valid. */
  static fromJSONV1(json: unknown): EmulatedDevice | null {
    try {
      const device = new EmulatedDevice();
      device.#read(asRecord(json));
      return device;
    } catch {
      return null;
    }
  }

  static deviceComparator(a: EmulatedDevice, b: EmulatedDevice): number {
    return (a.order ?? 0) - (b.order ?? 0) || compare(a.title, b.title);
  }

  #read(json: JSONRecord): void {
    this.title = asText(json['title']);
    this.type = oneOf(DEVICE_TYPES, json['type']);
    this.order = optional(json['order'], value => asNumber(value, Infinity, -Infinity)) ?? 0;
    this.userAgent = MultitargetNetworkManager.patchUserAgentWithVavezoVersion(asText(json['user-agent']));
    this.userAgentMetadata = (optional(json['user-agent-metadata'], asRecord) ??
      null) as Protocol.Emulation.UserAgentMetadata | null;
    this.capabilities = optional(json['capabilities'], asList)?.map(asText) ?? [];
    this.isDualScreen = optional(json['dual-screen'], asBoolean) ?? false;
    this.isFoldableScreen = optional(json['foldable-screen'], asBoolean) ?? false;
    const screen = asRecord(json['screen']);
    this.deviceScaleFactor = asNumber(screen['device-pixel-ratio'], 100);
    this.vertical = readOrientation(screen[Vertical]);
    this.horizontal = readOrientation(screen[Horizontal]);
    if (this.canSpan()) {
      this.verticalSpanned = readOrientation(screen[VerticalSpanned]);
      this.horizontalSpanned = readOrientation(screen[HorizontalSpanned]);
    }
    this.modes = optional(json['modes'], asList)?.map(mode => this.#readMode(asRecord(mode))) ?? [
      plainMode(Vertical, 'default'),
      plainMode(Horizontal, 'default'),
    ];
    this.#showByDefault = optional(json['show-by-default'], asBoolean);
    this.#show = optional(json['show'], value => oneOf(SHOW_MODES, value)) ?? 'Default';
  }

  #readMode(json: JSONRecord): Mode {
    const orientation = oneOf(ORIENTATIONS, json['orientation']);
    const insets = optional(json['insets'], readInsets) ?? NO_INSETS;
    const {width, height} = this.orientationByName(orientation);
    check(insets.top + insets.bottom <= height && insets.left + insets.right <= width);
    return {title: asText(json['title']), orientation, insets, image: optional(json['image'], asText) ?? null};
  }

  toJSON(): JSONRecord {
    return {
      title: this.title,
      type: this.type,
      'user-agent': this.userAgent,
      capabilities: [...this.capabilities],
      screen: {
        'device-pixel-ratio': this.deviceScaleFactor,
        ...Object.fromEntries(
          ORIENTATIONS.slice(0, this.canSpan() ? 4 : 2).map(name => [
            name,
            this.orientationToJSON(this.orientationByName(name)),
          ]),
        ),
      },
      modes: this.modes.map(({title, orientation, insets, image}) => ({
        title,
        orientation,
        insets: {...insets},
        ...(image && {image}),
      })),
      ...(this.#showByDefault !== undefined && {'show-by-default': this.#showByDefault}),
      'dual-screen': this.isDualScreen,
      'foldable-screen': this.isFoldableScreen,
      show: this.#show,
      ...(this.userAgentMetadata && {'user-agent-metadata': this.userAgentMetadata}),
    };
  }

  orientationToJSON({width, height, outlineInsets, outlineImage, hinge}: Orientation): JSONRecord {
    return {
      width,
      height,
      ...(outlineInsets && {outline: {insets: {...outlineInsets}, image: outlineImage}}),
      ...(hinge && {hinge: {...hinge}}),
    };
  }

  /** Whether it is foldable. */
  canSpan(): boolean {
    return this.isDualScreen || this.isFoldableScreen;
  }

  modesForOrientation(orientation: OrientationName): Mode[] {
    return this.modes.filter(mode => mode.orientation === orientation);
  }

  getSpanPartner({orientation}: Mode): Mode | null {
    const partners = {
      [Vertical]: VerticalSpanned,
      [Horizontal]: HorizontalSpanned,
      [VerticalSpanned]: Vertical,
      [HorizontalSpanned]: Horizontal,
    } as const;
    return this.modesForOrientation(partners[orientation])[0] ?? null;
  }

  getRotationPartner({orientation}: Mode): Mode | null {
    const partners = {
      [Vertical]: Horizontal,
      [Horizontal]: Vertical,
      [VerticalSpanned]: HorizontalSpanned,
      [HorizontalSpanned]: VerticalSpanned,
    } as const;
    return this.modesForOrientation(partners[orientation])[0] ?? null;
  }

  orientationByName(name: string): Orientation {
    switch (name) {
      case VerticalSpanned:
        return this.verticalSpanned;
      case HorizontalSpanned:
        return this.horizontalSpanned;
      case Vertical:
        return this.vertical;
      default:
        return this.horizontal;
    }
  }

  modeImage(mode: Mode): string {
    return computeRelativeImageURL(mode.image ?? '');
  }

  outlineImage(mode: Mode): string {
    return computeRelativeImageURL(this.orientationByName(mode.orientation).outlineImage ?? '');
  }

  /** Whether the device is in the device menu. */
  show(): boolean {
    return this.#show === 'Default' ? Boolean(this.#showByDefault) : this.#show === 'Always';
  }

  setShow(show: boolean): void {
    this.#show = show ? 'Always' : 'Never';
  }

  copyShowFrom(other: EmulatedDevice): void {
    this.#show = other.#show;
  }

  touch(): boolean {
    return this.capabilities.includes('touch');
  }

  mobile(): boolean {
    return this.capabilities.includes('mobile');
  }
}

// The functions below throw if a value isn't valid.

type JSONRecord = Record<string, unknown>;

function check(condition: boolean): asserts condition {
  if (!condition) {
    throw new Error('Invalid device record');
  }
}

function optional<T>(value: unknown, read: (value: unknown) => T): T | undefined {
  return value === undefined ? undefined : read(value);
}

function asRecord(value: unknown): JSONRecord {
  check(typeof value === 'object' && value !== null && !Array.isArray(value));
  return value as JSONRecord;
}

function asList(value: unknown): unknown[] {
  check(Array.isArray(value));
  return value;
}

function asText(value: unknown): string {
  check(typeof value === 'string');
  return value;
}

function asBoolean(value: unknown): boolean {
  check(typeof value === 'boolean');
  return value;
}

function asNumber(value: unknown, max = Infinity, min = 0): number {
  check(typeof value === 'number' && min <= value && value <= max);
  return value;
}

function oneOf<T>(choices: readonly T[], value: unknown): T {
  check(choices.includes(value as T));
  return value as T;
}

function readInsets(value: unknown): Insets {
  const {left, top, right, bottom} = asRecord(value);
  return new Insets(asNumber(left), asNumber(top), asNumber(right), asNumber(bottom));
}

function readColor(value: unknown): Protocol.DOM.RGBA {
  const {r, g, b, a} = asRecord(value);
  return {r: asNumber(r, 255), g: asNumber(g, 255), b: asNumber(b, 255), a: asNumber(a, 1)};
}

function readHinge(value: unknown): Hinge {
  const json = asRecord(value);
  const [width, height, x, y] = ['width', 'height', 'x', 'y'].map(name => asNumber(json[name], MaxDeviceSize));
  const contentColor = optional(json['contentColor'], readColor);
  const outlineColor = optional(json['outlineColor'], readColor);
  return {width, height, x, y, ...(contentColor && {contentColor}), ...(outlineColor && {outlineColor})};
}

function readOrientation(value: unknown): Orientation {
  const {width, height, outline, hinge} = asRecord(value);
  const {insets, image} = optional(outline, asRecord) ?? {};
  const outlineInsets = optional(insets, readInsets) ?? null;
  return {
    width: asNumber(width, MaxDeviceSize, MinDeviceSize),
    height: asNumber(height, MaxDeviceSize, MinDeviceSize),
    outlineInsets,
    outlineImage: outlineInsets && asText(image),
    hinge: optional(hinge, readHinge) ?? null,
  };
}

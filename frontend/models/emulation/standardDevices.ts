import * as i18n from '#core/i18n/i18n.ts';
import {android, type Identity, IPAD, IPHONE, MAC_SAFARI, WINDOWS} from './userAgents.ts';

const UIStrings = {
  laptopWithTouch: 'Laptop with touch',
  laptopWithHiDPIScreen: 'Laptop with HiDPI screen',
  laptopWithMDPIScreen: 'Laptop with MDPI screen',
} as const;
const str_ = i18n.registerUIStrings('models/emulation/standardDevices', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In portrait orientation, in CSS pixels. */
type Screen = [width: number, height: number, pixelRatio: number];

function handheld(type: string, title: string, [width, height, ratio]: Screen, identity: Identity, shown: boolean) {
  return {
    title,
    type,
    'user-agent': identity.userAgent,
    'user-agent-metadata': identity.metadata,
    capabilities: ['touch', 'mobile'],
    screen: {'device-pixel-ratio': ratio, vertical: {width, height}, horizontal: {width: height, height: width}},
    'show-by-default': shown,
  };
}

const phone = (title: string, screen: Screen, identity: Identity, shown = true) =>
  handheld('phone', title, screen, identity, shown);
const tablet = (title: string, screen: Screen, identity: Identity, shown = true) =>
  handheld('tablet', title, screen, identity, shown);

/** Adds the unfolded screen, which has a hinge of this width in the middle. */
function spanning(
  kind: 'dual-screen' | 'foldable-screen',
  device: ReturnType<typeof handheld>,
  width: number,
  height: number,
  gap: number,
) {
  const offset = (width - gap) / 2;
  const contentColor = {r: 40, g: 40, b: 40, a: 1};
  return {
    ...device,
    [kind]: true,
    screen: {
      ...device.screen,
      'vertical-spanned': {width, height, hinge: {x: offset, y: 0, width: gap, height, contentColor}},
      'horizontal-spanned': {
        width: height,
        height: width,
        hinge: {x: 0, y: offset, width: height, height: gap, contentColor},
      },
    },
    modes: ['vertical', 'horizontal', 'vertical-spanned', 'horizontal-spanned'].map(orientation => ({
      title: 'default',
      orientation,
    })),
  };
}

function laptop(title: string, screen: Screen, capabilities: string[] = []) {
  return {
    ...handheld('notebook', i18nString(title), screen, {userAgent: ''}, false),
    capabilities,
    modes: [{title: 'default', orientation: 'horizontal'}],
  };
}

/** The records of the built-in devices, in the order of the menu. */
export function standardDevices(): unknown[] {
  return [
    phone('iPhone SE', [375, 667, 2], IPHONE),
    phone('iPhone 13 mini', [375, 812, 3], IPHONE, false),
    phone('iPhone 14', [390, 844, 3], IPHONE, false),
    phone('iPhone 16', [393, 852, 3], IPHONE),
    phone('iPhone 16 Pro', [402, 874, 3], IPHONE, false),
    phone('iPhone 16 Pro Max', [440, 956, 3], IPHONE),
    phone('Pixel 5', [393, 851, 2.75], android('14', 'Pixel 5'), false),
    phone('Pixel 8', [412, 915, 2.625], android('15', 'Pixel 8')),
    phone('Pixel 9 Pro XL', [448, 997, 3], android('15', 'Pixel 9 Pro XL'), false),
    phone('Galaxy A55', [384, 832, 2.8125], android('14', 'SM-A556B'), false),
    phone('Galaxy S24', [360, 780, 3], android('14', 'SM-S921B')),
    phone('Galaxy S24 Ultra', [384, 832, 3.75], android('14', 'SM-S928B'), false),
    phone('Redmi Note 13', [393, 873, 2.75], android('14', '23129RAA4G'), false),
    phone('Moto G Power', [412, 823, 1.75], android('11', 'moto g power (2022)')),
    spanning('foldable-screen', phone('Galaxy Z Fold 5', [344, 882, 2.625], android('14', 'SM-F946B')), 690, 829, 0),
    spanning('dual-screen', phone('Surface Duo', [540, 720, 2.5], android('12', 'Surface Duo')), 1114, 720, 34),
    tablet('iPad mini', [744, 1133, 2], IPAD),
    tablet('iPad Air', [820, 1180, 2], MAC_SAFARI),
    tablet('iPad Pro 13', [1032, 1376, 2], MAC_SAFARI, false),
    tablet('Galaxy Tab S9', [800, 1280, 2], android('14', 'SM-X710', false)),
    tablet('Pixel Tablet', [800, 1280, 2], android('15', 'Pixel Tablet', false), false),
    {...tablet('Surface Pro 9', [960, 1440, 2], WINDOWS), capabilities: ['touch']},
    laptop(UIStrings.laptopWithTouch, [950, 1280, 1], ['touch']),
    laptop(UIStrings.laptopWithHiDPIScreen, [900, 1440, 2]),
    laptop(UIStrings.laptopWithMDPIScreen, [800, 1280, 1]),
  ].map((record, order) => ({...record, order}));
}

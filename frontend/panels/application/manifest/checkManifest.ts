/*
 * Checks a web app manifest and the images it names, and returns both the loaded images and
 * localized findings about them. `checkManifest` starts the checks of icons, shortcut icons and
 * screenshots together, each through `checkImage`, and then adds findings that need the whole
 * manifest, such as counts and matching aspect ratios. Members are read through `textOf` and
 * `listOf`, which turn values of the wrong type into empty ones, so malformed input leads to
 * findings instead of exceptions. Images come from a loader passed in by the caller.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  sizeMismatch: '{kind} {url} is {actual}px, but is declared as {declared}px',
  widthMismatch: '{kind} {url} is {actual}px wide, but is declared as {declared}px wide',
  heightMismatch: '{kind} {url} is {actual}px high, but is declared as {declared}px high',
  tooSmall: 'Screenshot {url} should be at least 320×320px',
  tooLarge: 'Screenshot {url} should be at most 3840×3840px',
  tooWide: 'Screenshot {url} is more than 2.3 times as wide as it is high',
  tooHigh: 'Screenshot {url} is more than 2.3 times as high as it is wide',
  screenshot: 'Screenshot',
  icon: 'Icon',
  srcMissing: '{kind} has no `src`',
  invalidURL: '{kind} has an invalid URL: {src}',
  loadFailed: '{kind} {url} could not be loaded',
  imageFromS: 'Image from {url}',
  sizesMissing: '{kind} {url} does not state its `sizes`',
  sizesInvalid: '{kind} {url} should state each size as WIDTHxHEIGHT',
  screenshotPixelSize: 'Screenshot {url} should state a size in pixels first, not `any`',
  anyAndMaskable:
    'An icon for both `any` and `maskable` has too much or too little padding for one of them. Give each purpose its own icon.',
  descriptionMayBeTruncated: 'The description is long and may be cut off',
  tooManyShortcuts: 'Some platforms show only the first four shortcuts',
  sameAspectRatio: 'Screenshots of the same `form_factor` need the same aspect ratio; the others are ignored',
  noDesktopScreenshots: 'For a richer install dialog on desktops, add a screenshot whose `form_factor` is `wide`',
  noMobileScreenshots:
    'For a richer install dialog on mobile devices, add a screenshot whose `form_factor` is not `wide`',
  desktopsShowAtMostScreenshots: 'Desktops show at most 8 screenshots',
  mobileDevicesShowAtMost: 'Mobile devices show at most 5 screenshots',
  noSquareIcon: 'Most systems need a square icon; the manifest has none',
  shortcutIcon: 'Shortcut #{PH1} should have an icon of at least 96×96px',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/checkManifest', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A manifest, or an object inside it. Anything may stand in a member. */
export type Members = Record<string, unknown>;

/**
 * An absent member and one of the wrong type both give an empty string, so callers need a single
 * test for either.
 */
export function textOf(members: Members, name: string): string {
  const value = members[name];
  return typeof value === 'string' ? value : '';
}

export function listOf(members: Members, name: string): Members[] {
  const value = members[name];
  // `Object` turns null and undefined into an empty object and wraps primitives, so reading a
  // member of an entry can't throw. Entries are kept, not dropped, and so positions still match
  // the manifest.
  return Array.isArray(value) ? value.map(Object) : [];
}

/** Null if there is no image. */
export type ImageLoader = (url: string) => Promise<HTMLImageElement | null>;

export interface CheckedImage {
  findings: string[];
  /** Absent when it could not be loaded. */
  image?: HTMLImageElement;
  /** The declared sizes and type. */
  caption: string;
  /**
   * Whether at least one size in `sizes` has equal sides. The declared numbers count, except for
   * `any`, which stands for the real size.
   */
  isSquare: boolean;
}

/**
 * An object of the manifest with its checked images: one per icon for a shortcut, exactly one for
 * a screenshot.
 */
export interface ImageOwner {
  members: Members;
  images: CheckedImage[];
}

export interface CheckedManifest {
  icons: CheckedImage[];
  shortcuts: ImageOwner[];
  screenshots: ImageOwner[];
  /** Warnings first, then what is wrong with images. */
  findings: string[];
}

function sizeMismatch(
  names: {kind: string; url: string},
  [width, height]: number[],
  {naturalWidth, naturalHeight}: HTMLImageElement,
): string | null {
  // Tested first so that an image wrong in both directions gets one finding, not two. Declared as
  // 192x192 but really 192×96, it passes this test and the width test and is reported for its
  // height.
  if (width !== naturalWidth && height !== naturalHeight) {
    return i18nString(UIStrings.sizeMismatch, {
      ...names,
      actual: `${naturalWidth}×${naturalHeight}`,
      declared: `${width}×${height}`,
    });
  }
  if (width !== naturalWidth) {
    return i18nString(UIStrings.widthMismatch, {...names, actual: String(naturalWidth), declared: String(width)});
  }
  return height === naturalHeight
    ? null
    : i18nString(UIStrings.heightMismatch, {...names, actual: String(naturalHeight), declared: String(height)});
}

/**
 * Returns the first problem only. 300×600 is too small since 300 < 320; 3000×1000 passes both
 * limits but is too wide, since 3000 > 2300. A ratio of exactly 2.3 is meant to pass.
 */
function screenshotProblem(url: string, [width, height]: number[]): string | null {
  if (Math.min(width, height) < 320) {
    return i18nString(UIStrings.tooSmall, {url});
  }
  if (Math.max(width, height) > 3840) {
    return i18nString(UIStrings.tooLarge, {url});
  }
  if (width > 2.3 * height) {
    return i18nString(UIStrings.tooWide, {url});
  }
  return height > 2.3 * width ? i18nString(UIStrings.tooHigh, {url}) : null;
}

/** Loads an icon or a screenshot and compares it with what the manifest says of it. */
export async function checkImage(
  manifestURL: string,
  members: Members,
  isScreenshot: boolean,
  load: ImageLoader,
): Promise<CheckedImage> {
  const kind = isScreenshot ? i18nString(UIStrings.screenshot) : i18nString(UIStrings.icon);
  // Used when there is no image to compare. `image` is left out, and `isSquare` is false so that
  // the icon can't count as the square one.
  const failure = (finding: string) => ({findings: [finding], caption: '', isSquare: false});
  const src = textOf(members, 'src');
  if (!src) {
    return failure(i18nString(UIStrings.srcMissing, {kind}));
  }
  const url = ParsedURL.completeURL(manifestURL, src);
  if (!url) {
    return failure(i18nString(UIStrings.invalidURL, {kind, src}));
  }
  // The loader has to report failure as null. A rejection would pass through the `Promise.all`
  // calls and fail the check of the whole manifest.
  const image = await load(url);
  const names = {kind, url};
  if (!image) {
    return failure(i18nString(UIStrings.loadFailed, {kind, url}));
  }
  image.alt = i18nString(UIStrings.imageFromS, {url});

  const findings: Array<string | null> = [];
  const captions = new Set<string>();
  let isSquare = false;
  const sizes = textOf(members, 'sizes');
  if (!sizes) {
    findings.push(i18nString(UIStrings.sizesMissing, {kind, url}));
  }
  // The set makes a repeated token count once. Empty `sizes` must not be split, as that would
  // yield one empty token and a second finding besides the one above.
  for (const token of new Set(sizes ? sizes.split(/\s+/) : [])) {
    // '48x48' becomes [48, 48], and `any` takes the real size, so it can never mismatch. Other
    // tokens give undefined.
    const size =
      token === 'any' ? [image.naturalWidth, image.naturalHeight] : /^(\d+)x(\d+)$/i.exec(token)?.slice(1).map(Number);
    if (!size) {
      findings.push(i18nString(UIStrings.sizesInvalid, {kind, url}));
      continue;
    }
    // No caption yet means that no valid size came before, so `any` is reported in 'any 640x360'
    // but not in '640x360 any'.
    if (isScreenshot && token === 'any' && !captions.size) {
      findings.push(i18nString(UIStrings.screenshotPixelSize, {url}));
    }
    captions.add(token === 'any' ? token : `${size.join('×')}px`);
    isSquare ||= size[0] === size[1];
    // The limits for screenshots are tested only if the declared size is the real one, so a wrong
    // declaration isn't reported twice.
    findings.push(sizeMismatch(names, size, image) ?? (isScreenshot ? screenshotProblem(url, size) : null));
  }
  const purpose = textOf(members, 'purpose').toLowerCase();
  if (purpose.includes('any') && purpose.includes('maskable')) {
    findings.push(i18nString(UIStrings.anyAndMaskable));
  }
  return {
    findings: findings.filter(finding => finding !== null),
    image,
    caption: `${[...captions].join(' ')}\n${textOf(members, 'type')}`,
    isSquare,
  };
}

/**
 * Goes by the declared size, not the loaded image: '96x96' passes, '96x48' doesn't, and neither
 * does an icon without `sizes`.
 */
function hasShortcutSize(icon: Members): boolean {
  return (
    /^(\d+)x(\d+)$/
      .exec(textOf(icon, 'sizes'))
      ?.slice(1)
      .every(length => Number(length) >= 96) ?? false
  );
}

function haveSameAspectRatios(screenshots: ImageOwner[]): boolean {
  const references = new Map<string, HTMLImageElement>();
  // Relies on each screenshot having exactly one checked image, as `checkManifest` builds them.
  return screenshots.every(({members, images: [{image}]}) => {
    const formFactor = textOf(members, 'form_factor');
    // Screenshots without a form factor, without a loaded image or with a zero dimension are
    // passed over and never become a reference.
    if (!formFactor || !image?.naturalWidth || !image.naturalHeight) {
      return true;
    }
    // The first usable screenshot of a form factor is compared with itself and then serves as the
    // reference for the later ones.
    const reference = references.get(formFactor) ?? image;
    references.set(formFactor, reference);
    // Multiplying crosswise avoids the rounding of a division. For 640×400 against 640×360, 640 ×
    // 360 = 230400 differs from 400 × 640 = 256000.
    return image.naturalWidth * reference.naturalHeight === image.naturalHeight * reference.naturalWidth;
  });
}

export async function checkManifest(url: string, manifest: Members, load: ImageLoader): Promise<CheckedManifest> {
  const checkIcons = (owner: Members) =>
    Promise.all(listOf(owner, 'icons').map(icon => checkImage(url, icon, false, load)));
  // `Promise.all` keeps the order of its input, so results follow the manifest whichever image
  // loads first.
  const [icons, shortcuts, screenshots] = await Promise.all([
    checkIcons(manifest),
    Promise.all(listOf(manifest, 'shortcuts').map(async members => ({members, images: await checkIcons(members)}))),
    Promise.all(
      listOf(manifest, 'screenshots').map(async members => ({
        members,
        images: [await checkImage(url, members, true, load)],
      })),
    ),
  ]);
  const findingsOf = (images: CheckedImage[]) => images.flatMap(({findings}) => findings);
  const wide = screenshots.filter(({members}) => members.form_factor === 'wide').length;
  // Everything not marked exactly `wide` counts here, including screenshots without a form factor.
  // With no screenshots at all, both hints about the install dialog appear.
  const narrow = screenshots.length - wide;
  // Each condition yields its text or false, and the false entries are filtered out at the end.
  // The order here is the order shown.
  const findings = [
    textOf(manifest, 'description').length > 300 && i18nString(UIStrings.descriptionMayBeTruncated),
    shortcuts.length > 4 && i18nString(UIStrings.tooManyShortcuts),
    !haveSameAspectRatios(screenshots) && i18nString(UIStrings.sameAspectRatio),
    !wide && i18nString(UIStrings.noDesktopScreenshots),
    !narrow && i18nString(UIStrings.noMobileScreenshots),
    wide > 8 && i18nString(UIStrings.desktopsShowAtMostScreenshots),
    narrow > 5 && i18nString(UIStrings.mobileDevicesShowAtMost),
    ...findingsOf(icons),
    !icons.some(({isSquare}) => isSquare) && i18nString(UIStrings.noSquareIcon),
    ...shortcuts.flatMap(({members, images}, index) => [
      ...findingsOf(images),
      !listOf(members, 'icons').some(hasShortcutSize) && i18nString(UIStrings.shortcutIcon, {PH1: index + 1}),
    ]),
    ...screenshots.flatMap(({images}) => findingsOf(images)),
  ];
  return {icons, shortcuts, screenshots, findings: findings.filter(finding => finding !== false)};
}

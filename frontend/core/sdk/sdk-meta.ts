/*
 * Declares settings for debugging, rendering, emulation and the network, each with a default and
 * many with storage, a title and labelled choices. Loading the module registers just the UI
 * strings; the settings are added when register() is called, some directly and the rest through
 * group functions that mostly walk small tables. Apart from one regex setting, they all pass
 * through registerSwitch or registerChoice, which fix the type and hand the rest to
 * registerSettingExtension. Nothing here reads a setting or acts on it, so names and option values
 * are a contract with whoever looks them up.
 */
import {
  registerSettingExtension,
  type SettingOption,
  type SettingRegistration,
} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

/**
 * The code passes these texts, not their keys, to i18nLazyString. {PH1} is a slot filled from the
 * object given with the text: doNotEmulateCss with PH1 'color-gamut' reads 'Do not emulate CSS
 * color-gamut'. One text can have two roles, as extendGridLines is both the title of its setting
 * and the label for true.
 */
const UIStrings = {
  preserveLogUponNavigation: 'Preserve log upon navigation',
  doNotPreserveLogUponNavigation: 'Do not preserve log upon navigation',
  pauseOnExceptions: 'Pause on exceptions',
  doNotPauseOnExceptions: 'Do not pause on exceptions',
  disableJavascript: 'Disable JavaScript',
  enableJavascript: 'Enable JavaScript',
  disableAsyncStackTraces: 'Disable async stack traces',
  doNotCaptureAsyncStackTraces: 'Do not capture async stack traces',
  captureAsyncStackTraces: 'Capture async stack traces',
  showRulersOnHover: 'Show rulers on hover',
  doNotShowRulersOnHover: 'Do not show rulers on hover',
  showAreaNames: 'Show area names',
  showGridNamedAreas: 'Show grid named areas',
  doNotShowGridNamedAreas: 'Do not show grid named areas',
  showTrackSizes: 'Show track sizes',
  showGridTrackSizes: 'Show grid track sizes',
  doNotShowGridTrackSizes: 'Do not show grid track sizes',
  extendGridLines: 'Extend grid lines',
  doNotExtendGridLines: 'Do not extend grid lines',
  showLineLabels: 'Show line labels',
  hideLineLabels: 'Hide line labels',
  showLineNumbers: 'Show line numbers',
  showLineNames: 'Show line names',
  showPaintFlashingRectangles: 'Show paint flashing rectangles',
  hidePaintFlashingRectangles: 'Hide paint flashing rectangles',
  showLayoutShiftRegions: 'Show layout shift regions',
  hideLayoutShiftRegions: 'Hide layout shift regions',
  highlightAdFrames: 'Highlight ad frames',
  doNotHighlightAdFrames: 'Do not highlight ad frames',
  showLayerBorders: 'Show layer borders',
  hideLayerBorders: 'Hide layer borders',
  showFramesPerSecondFpsMeter: 'Show frames per second (FPS) meter',
  hideFramesPerSecondFpsMeter: 'Hide frames per second (FPS) meter',
  showScrollPerformanceBottlenecks: 'Show scroll performance bottlenecks',
  hideScrollPerformanceBottlenecks: 'Hide scroll performance bottlenecks',
  emulateAFocusedPage: 'Emulate a focused page',
  doNotEmulateAFocusedPage: 'Do not emulate a focused page',
  doNotEmulateCssMediaType: 'Do not emulate CSS media type',
  noEmulation: 'No emulation',
  emulateCssPrintMediaType: 'Emulate CSS print media type',
  print: 'print',
  emulateCssScreenMediaType: 'Emulate CSS screen media type',
  screen: 'screen',
  query: 'query',
  emulateCssMediaType: 'Emulate CSS media type',
  doNotEmulateCss: 'Do not emulate CSS {PH1}',
  emulateCss: 'Emulate CSS {PH1}',
  emulateCssMediaFeature: 'Emulate CSS media feature {PH1}',
  doNotEmulateAnyVisionDeficiency: 'Do not emulate any vision deficiency',
  emulateBlurredVision: 'Emulate blurred vision',
  emulateReducedContrast: 'Emulate reduced contrast',
  blurredVision: 'Blurred vision',
  reducedContrast: 'Reduced contrast',
  emulateProtanopia: 'Emulate protanopia (no red)',
  protanopia: 'Protanopia (no red)',
  emulateDeuteranopia: 'Emulate deuteranopia (no green)',
  deuteranopia: 'Deuteranopia (no green)',
  emulateTritanopia: 'Emulate tritanopia (no blue)',
  tritanopia: 'Tritanopia (no blue)',
  emulateAchromatopsia: 'Emulate achromatopsia (no color)',
  achromatopsia: 'Achromatopsia (no color)',
  emulateVisionDeficiencies: 'Emulate vision deficiencies',
  disableLocalFonts: 'Disable local fonts',
  enableLocalFonts: 'Enable local fonts',
  disableAvifFormat: 'Disable `AVIF` format',
  enableAvifFormat: 'Enable `AVIF` format',
  disableWebpFormat: 'Disable `WebP` format',
  enableWebpFormat: 'Enable `WebP` format',
  customFormatters: 'Custom formatters',
  networkRequestBlocking: 'Network request blocking',
  enableNetworkRequestBlocking: 'Enable network request blocking',
  disableNetworkRequestBlocking: 'Disable network request blocking',
  enableCache: 'Enable cache',
  disableCache: 'Disable cache while RorEzuvu is open',
  emulateAutoDarkMode: 'Emulate auto dark mode',
  enableRemoteFileLoading:
    'Allow `RorEzuvu` to load resources, such as source maps, from remote file paths. Disabled by default for security reasons.',
  networkCacheExplanation:
    'Disabling the network cache will simulate a network experience similar to a first time visitor.',
  disablePaused: 'Disable paused state overlay',
  touch: 'Touch',
  deviceBased: 'Device-based',
  forceEnabled: 'Force enabled',
  emulateIdleDetectorState: 'Emulate Idle Detector state',
  noIdleEmulation: 'No idle emulation',
  userActiveScreenUnlocked: 'User active, screen unlocked',
  userActiveScreenLocked: 'User active, screen locked',
  userIdleScreenUnlocked: 'User idle, screen unlocked',
  userIdleScreenLocked: 'User idle, screen locked',
  cpuPressure: 'CPU Pressure',
  noOverride: 'No override',
  nominal: 'Nominal',
  fair: 'Fair',
  serious: 'Serious',
  critical: 'Critical',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/sdk-meta', UIStrings);
/**
 * The lazy variant puts off the translation until a title is needed, so settings can be registered
 * without translating their labels.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * What a caller may still choose. The two helpers below fill in the omitted fields themselves.
 * They spread the details last, so a field of the same name would win; this type makes the
 * compiler reject one written in an object literal.
 */
type Details = Omit<SettingRegistration, 'settingName' | 'settingType' | 'defaultValue'>;

/**
 * Choices are optional, but if given they must carry true and false as values, which is what onOff
 * builds. With empty details the setting has just a name, a type and a default.
 */
function registerSwitch(settingName: string, defaultValue: boolean, details: Details): void {
  registerSettingExtension({settingName, settingType: 'boolean', defaultValue, ...details});
}

/**
 * The default should be the value of one of the options. The compiler doesn't compare them, so a
 * misspelt default goes unnoticed here.
 */
function registerChoice(settingName: string, defaultValue: string, details: Details): void {
  registerSettingExtension({settingName, settingType: 'enum', defaultValue, ...details});
}

/**
 * The label for true comes first. A setting that turns something off must therefore pass its
 * negative text first: 'disable-async-stack-traces' gives 'Do not capture async stack traces' for
 * true and 'Capture async stack traces' for false. Swapped arguments still compile, but each label
 * then stores the opposite of what it says.
 */
const onOff = (on: string, off: string): SettingOption[] => [
  {value: true, title: i18nLazyString(on)},
  {value: false, title: i18nLazyString(off)},
];

/** The settings that control the models of all targets. */
export function register(): void {
  // Registered directly because its type is 'regex', which neither helper can express.
  registerSettingExtension({
    settingName: 'skip-stack-frames-pattern',
    settingType: 'regex',
    defaultValue: '',
    storageType: 'Synced',
  });
  // The defaults of these four differ: skipping anonymous scripts starts off, the other three
  // start on. None of them has a title, category or options.
  registerSwitch('skip-content-scripts', true, {storageType: 'Synced'});
  registerSwitch('automatically-ignore-list-known-third-party-scripts', true, {storageType: 'Synced'});
  registerSwitch('skip-anonymous-scripts', false, {storageType: 'Synced'});
  registerSwitch('enable-ignore-listing', true, {storageType: 'Synced'});
  registerSwitch('preserve-console-log', false, {
    category: 'CONSOLE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.preserveLogUponNavigation),
    options: onOff(UIStrings.preserveLogUponNavigation, UIStrings.doNotPreserveLogUponNavigation),
  });

  registerSwitch('pause-on-exception-enabled', false, {
    category: 'DEBUGGER',
    options: onOff(UIStrings.pauseOnExceptions, UIStrings.doNotPauseOnExceptions),
  });
  // These two pass no details at all, so unlike the switch above they have no category and no
  // labels.
  registerSwitch('pause-on-caught-exception', false, {});
  registerSwitch('pause-on-uncaught-exception', false, {});
  // True means that JavaScript is off, which is why the disabling text is both the title and the
  // label for true.
  registerSwitch('java-script-disabled', false, {
    category: 'DEBUGGER',
    order: 1,
    storageType: 'Session',
    title: i18nLazyString(UIStrings.disableJavascript),
    options: onOff(UIStrings.disableJavascript, UIStrings.enableJavascript),
  });
  registerSwitch('disable-async-stack-traces', false, {
    category: 'DEBUGGER',
    order: 2,
    title: i18nLazyString(UIStrings.disableAsyncStackTraces),
    options: onOff(UIStrings.doNotCaptureAsyncStackTraces, UIStrings.captureAsyncStackTraces),
  });
  // The one switch of the DEBUGGER category that starts as true.
  registerSwitch('breakpoints-active', true, {category: 'DEBUGGER', storageType: 'Session'});
  registerSwitch('disable-paused-state-overlay', false, {
    category: 'APPEARANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.disablePaused),
  });

  // None of these four groups reads what another has registered, so they don't depend on their
  // order.
  registerElementSettings();
  registerRenderingAids();
  registerEmulation();
  registerSensors();

  registerSwitch('custom-formatters', false, {category: 'CONSOLE', title: i18nLazyString(UIStrings.customFormatters)});
  registerSwitch('request-blocking-enabled', false, {
    category: '',
    storageType: 'Session',
    title: i18nLazyString(UIStrings.networkRequestBlocking),
    options: onOff(UIStrings.enableNetworkRequestBlocking, UIStrings.disableNetworkRequestBlocking),
  });
  // As the name says, true turns the cache off, so 'Disable cache' is the label for true and
  // 'Enable cache' the one for false.
  registerSwitch('cache-disabled', false, {
    category: 'NETWORK',
    order: 0,
    title: i18nLazyString(UIStrings.disableCache),
    userActionCondition: 'hasOtherClients',
    options: onOff(UIStrings.disableCache, UIStrings.enableCache),
    learnMore: {tooltip: i18nLazyString(UIStrings.networkCacheExplanation)},
  });
  registerSwitch('emulate-auto-dark-mode', false, {
    category: 'RENDERING',
    storageType: 'Session',
    title: i18nLazyString(UIStrings.emulateAutoDarkMode),
  });
  // A default of true would allow remote file paths for users who never chose a value, while the
  // title tells them that this is disabled by default.
  registerSwitch('network.enable-remote-file-loading', false, {
    category: 'SOURCES',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.enableRemoteFileLoading),
  });
}

/**
 * The line labels have three states instead of two, so they need registerChoice, while the rulers
 * and the three grid rows are plain switches.
 */
function registerElementSettings(): void {
  registerSwitch('show-metrics-rulers', false, {
    category: 'ELEMENTS',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.showRulersOnHover),
    options: onOff(UIStrings.showRulersOnHover, UIStrings.doNotShowRulersOnHover),
  });
  // A row holds the setting name, the title, the label for true and the label for false. The rows
  // are inferred as string arrays, so the compiler doesn't notice a missing or swapped entry. The
  // last row repeats its text on purpose: without the repetition, 'Do not extend grid lines' would
  // become the label for true and the label for false would be undefined.
  const gridSwitches = [
    ['show-grid-areas', UIStrings.showAreaNames, UIStrings.showGridNamedAreas, UIStrings.doNotShowGridNamedAreas],
    [
      'show-grid-track-sizes',
      UIStrings.showTrackSizes,
      UIStrings.showGridTrackSizes,
      UIStrings.doNotShowGridTrackSizes,
    ],
    ['extend-grid-lines', UIStrings.extendGridLines, UIStrings.extendGridLines, UIStrings.doNotExtendGridLines],
  ];
  for (const [name, title, on, off] of gridSwitches) {
    registerSwitch(name, false, {
      category: 'GRID',
      storageType: 'Synced',
      title: i18nLazyString(title),
      options: onOff(on, off),
    });
  }
  // Hiding is one of the values, so numbers and names can't be chosen together. Labels start as
  // 'lineNumbers', whereas the grid switches above start off.
  registerChoice('show-grid-line-labels', 'lineNumbers', {
    category: 'GRID',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.showLineLabels),
    options: [
      {value: 'none', title: i18nLazyString(UIStrings.hideLineLabels), text: i18nLazyString(UIStrings.hideLineLabels)},
      {
        value: 'lineNumbers',
        title: i18nLazyString(UIStrings.showLineNumbers),
        text: i18nLazyString(UIStrings.showLineNumbers),
      },
      {
        value: 'lineNames',
        title: i18nLazyString(UIStrings.showLineNames),
        text: i18nLazyString(UIStrings.showLineNames),
      },
    ],
  });
}

function registerRenderingAids(): void {
  // These rows have three entries, one fewer than the grid rows, because the switches have no
  // title. 'show-fps-counter' is described by its two labels alone, the showing one for true and
  // the hiding one for false.
  const aids = [
    ['show-paint-rects', UIStrings.showPaintFlashingRectangles, UIStrings.hidePaintFlashingRectangles],
    ['show-layout-shift-regions', UIStrings.showLayoutShiftRegions, UIStrings.hideLayoutShiftRegions],
    ['show-ad-highlights', UIStrings.highlightAdFrames, UIStrings.doNotHighlightAdFrames],
    ['show-debug-borders', UIStrings.showLayerBorders, UIStrings.hideLayerBorders],
    ['show-fps-counter', UIStrings.showFramesPerSecondFpsMeter, UIStrings.hideFramesPerSecondFpsMeter],
    [
      'show-scroll-bottleneck-rects',
      UIStrings.showScrollPerformanceBottlenecks,
      UIStrings.hideScrollPerformanceBottlenecks,
    ],
  ];
  for (const [name, on, off] of aids) {
    registerSwitch(name, false, {category: 'RENDERING', storageType: 'Session', options: onOff(on, off)});
  }
}

function registerEmulation(): void {
  // The one setting here that asks for 'Local' storage; the other settings of the RENDERING
  // category use 'Session'.
  registerSwitch('emulate-page-focus', false, {
    category: 'RENDERING',
    storageType: 'Local',
    title: i18nLazyString(UIStrings.emulateAFocusedPage),
    options: onOff(UIStrings.emulateAFocusedPage, UIStrings.doNotEmulateAFocusedPage),
  });
  // In each option the title is the full wording and the text the short one. Labels can be
  // reworded freely, but a changed value would no longer match a choice that was stored before.
  registerChoice('emulated-css-media', '', {
    category: 'RENDERING',
    storageType: 'Session',
    title: i18nLazyString(UIStrings.emulateCssMediaType),
    tags: [i18nLazyString(UIStrings.query)],
    options: [
      {
        value: '',
        title: i18nLazyString(UIStrings.doNotEmulateCssMediaType),
        text: i18nLazyString(UIStrings.noEmulation),
      },
      {
        value: 'print',
        title: i18nLazyString(UIStrings.emulateCssPrintMediaType),
        text: i18nLazyString(UIStrings.print),
      },
      {
        value: 'screen',
        title: i18nLazyString(UIStrings.emulateCssScreenMediaType),
        text: i18nLazyString(UIStrings.screen),
      },
    ],
  });

  // Shared by the next three calls. Spreading copies the fields into each registration, but the
  // tags array is handed on as the same object, so it must not be changed through one of them.
  const inRendering: Details = {category: 'RENDERING', tags: [i18nLazyString(UIStrings.query)]};
  registerMediaFeature('prefers-color-scheme', ['light', 'dark'], inRendering);
  registerMediaFeature('forced-colors', ['active', 'none'], inRendering);
  registerMediaFeature('prefers-reduced-motion', ['reduce'], inRendering);
  // From here on the features get no category. This one still has the query tag, the three after
  // it have neither.
  registerMediaFeature('prefers-contrast', ['more', 'less', 'custom'], {tags: [i18nLazyString(UIStrings.query)]});
  registerMediaFeature('prefers-reduced-data', ['reduce'], {});
  registerMediaFeature('prefers-reduced-transparency', ['reduce'], {});
  registerMediaFeature('color-gamut', ['srgb', 'p3', 'rec2020'], {});

  // The rows hold value, title and short text, and the map at the end turns them into options.
  // 'protanopia' gets the title 'Emulate protanopia (no red)' and the text 'Protanopia (no red)'.
  // The 'none' row has to stay, as it is the default and the way to end the emulation.
  registerChoice('emulated-vision-deficiency', 'none', {
    category: 'RENDERING',
    storageType: 'Session',
    title: i18nLazyString(UIStrings.emulateVisionDeficiencies),
    tags: [i18nLazyString(UIStrings.query)],
    options: [
      ['none', UIStrings.doNotEmulateAnyVisionDeficiency, UIStrings.noEmulation],
      ['blurredVision', UIStrings.emulateBlurredVision, UIStrings.blurredVision],
      ['reducedContrast', UIStrings.emulateReducedContrast, UIStrings.reducedContrast],
      ['protanopia', UIStrings.emulateProtanopia, UIStrings.protanopia],
      ['deuteranopia', UIStrings.emulateDeuteranopia, UIStrings.deuteranopia],
      ['tritanopia', UIStrings.emulateTritanopia, UIStrings.tritanopia],
      ['achromatopsia', UIStrings.emulateAchromatopsia, UIStrings.achromatopsia],
    ].map(([value, title, shortText]) => ({value, title: i18nLazyString(title), text: i18nLazyString(shortText)})),
  });

  // The names end in 'disabled', so the disabling label comes first and belongs to true. With the
  // default of false, local fonts and both image formats stay available.
  const formats = [
    ['local-fonts-disabled', UIStrings.disableLocalFonts, UIStrings.enableLocalFonts],
    ['avif-format-disabled', UIStrings.disableAvifFormat, UIStrings.enableAvifFormat],
    ['webp-format-disabled', UIStrings.disableWebpFormat, UIStrings.enableWebpFormat],
  ];
  for (const [name, disable, enable] of formats) {
    registerSwitch(name, false, {category: 'RENDERING', storageType: 'Session', options: onOff(disable, enable)});
  }
}

/**
 * The Sensors view shows these settings, but the emulation model of every page needs them, with or without that view.
 */
function registerSensors(): void {
  // Turns pairs of value and label into options that use the label as both title and text.
  const options = (...choices: string[][]): SettingOption[] =>
    choices.map(([value, title]) => ({value, title: i18nLazyString(title), text: i18nLazyString(title)}));
  // An enum value is a string, so both states are packed as JSON: idle(true, false) gives
  // {"isUserActive":true,"isScreenUnlocked":false}. The keys come out in the order written here;
  // swapping them would change all four values, and a choice stored earlier would match none of
  // them.
  const idle = (isUserActive: boolean, isScreenUnlocked: boolean) => JSON.stringify({isUserActive, isScreenUnlocked});

  registerChoice('emulation.cpu-pressure', 'none', {
    title: i18nLazyString(UIStrings.cpuPressure),
    reloadRequired: true,
    options: options(
      ['none', UIStrings.noOverride],
      ['nominal', UIStrings.nominal],
      ['fair', UIStrings.fair],
      ['serious', UIStrings.serious],
      ['critical', UIStrings.critical],
    ),
  });
  registerChoice('emulation.touch', 'none', {
    title: i18nLazyString(UIStrings.touch),
    reloadRequired: true,
    options: options(['none', UIStrings.deviceBased], ['force', UIStrings.forceEnabled]),
  });
  // The value 'none' is not JSON, so a reader has to check for it before parsing. The other four
  // values cover each combination of the two states.
  registerChoice('emulation.idle-detection', 'none', {
    title: i18nLazyString(UIStrings.emulateIdleDetectorState),
    options: options(
      ['none', UIStrings.noIdleEmulation],
      [idle(true, true), UIStrings.userActiveScreenUnlocked],
      [idle(true, false), UIStrings.userActiveScreenLocked],
      [idle(false, true), UIStrings.userIdleScreenUnlocked],
      [idle(false, false), UIStrings.userIdleScreenLocked],
    ),
  });
}

/**
 * Builds the setting of one CSS media feature. 'color-gamut' with its three values becomes
 * 'emulated-css-media-feature-color-gamut' with four options, the first for no emulation. The
 * details are spread last, so they add a category or tags, but would also replace the storage,
 * title or options if they held them.
 */
function registerMediaFeature(feature: string, values: string[], details: Details): void {
  registerChoice(`emulated-css-media-feature-${feature}`, '', {
    storageType: 'Session',
    title: i18nLazyString(UIStrings.emulateCssMediaFeature, {PH1: feature}),
    options: [
      {
        value: '',
        title: i18nLazyString(UIStrings.doNotEmulateCss, {PH1: feature}),
        text: i18nLazyString(UIStrings.noEmulation),
      },
      ...values.map(value => {
        // For 'prefers-color-scheme' and 'dark' this is 'prefers-color-scheme: dark'. The option
        // stores the bare 'dark', since the setting's name already holds the feature. Its text is
        // CSS and the same in any language, so it is a plain string marked raw, where the option
        // above passes a localized one.
        const query = `${feature}: ${value}`;
        return {value, title: i18nLazyString(UIStrings.emulateCss, {PH1: query}), text: query, raw: true};
      }),
    ],
    ...details,
  });
}

/*
 * Describes the audit categories and the options of a run as two lists, from which the start form
 * builds its controls. Each entry joins a stored setting with its texts, and a run option also has
 * setFlags, which turns the setting's value into a field of AuditFlags. Both settings and texts
 * are looked up late, through getters and functions, so that loading the module needs neither the
 * settings store nor a chosen language.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {AuditMode} from '#services/page_audits/AuditReport.ts';
import type {AuditFlags} from '#services/page_audits/auditPage.ts';

const UIStrings = {
  performance: 'Performance',
  howLongDoesThisAppTakeToShow: 'How long does this app take to show content and become usable',
  accessibility: 'Accessibility',
  isThisPageUsableByPeopleWith: 'Is this page usable by people with disabilities or impairments',
  bestPractices: 'Best practices',
  doesThisPageFollowBestPractices: 'Does this page follow best practices for modern web development',
  seo: 'SEO',
  isThisPageOptimizedForSearch: 'Is this page optimized for search engines and their results',
  applyMobileEmulation: 'Apply mobile emulation',
  applyMobileEmulationDuring: 'Apply mobile emulation during the audit',
  mobile: 'Mobile',
  desktop: 'Desktop',
  duzovirariMode: '`Duzovirari` mode',
  runDuzovirariInMode: 'Run `Duzovirari` in navigation, timespan or snapshot mode',
  navigation: 'Navigation (default)',
  navigationTooltip: 'Loads the page anew and judges how that went and what came of it',
  timespan: 'Timespan',
  timespanTooltip: 'Judges what happens while you use the page',
  snapshot: 'Snapshot',
  snapshotTooltip: 'Judges the page as it is now',
  throttlingMethod: 'Throttling method',
  simulateASlowerPageLoadBasedOn:
    'Simulate a slower page load, based on an unthrottled one, or really slow the page down while it loads',
  simulatedThrottling: 'Simulated throttling (default)',
  rorezuvuThrottling: '`RorEzuvu` throttling (advanced)',
  clearStorage: 'Clear storage',
  resetStorageLocalstorage:
    'Reset storage (`localStorage`, `IndexedDB` and cookies stay) to come close to a first visit',
  enableSampling: 'Enable JS sampling',
  enableJavaScriptSampling:
    'Enable JavaScript sampling during the run. The trace then tells more, but recording it takes longer.',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/auditSettings', UIStrings);
/**
 * Returns a function instead of a text; the translation happens when a control asks for it.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

type LazyText = () => string;

/**
 * One category. The start form disables its checkbox while the current mode isn't in
 * supportedModes.
 */
export interface Preset {
  readonly setting: Setting<boolean>;
  readonly configID: string;
  readonly title: LazyText;
  readonly description: LazyText;
  readonly supportedModes: readonly AuditMode[];
  readonly userMetric: number;
}

/**
 * One option of a run. Those with a list of choices carry options; those without are simple on and
 * off switches. setFlags writes into the object it is given and returns nothing, so several
 * entries can fill the same flags in turn.
 */
export interface RuntimeSetting {
  readonly setting: Setting<string | boolean>;
  readonly title: LazyText;
  readonly description: LazyText;
  readonly options?: ReadonlyArray<{label: LazyText; tooltip?: LazyText; value: string}>;
  readonly learnMore?: string;
  setFlags(flags: Partial<AuditFlags>, value: string | boolean): void;
}

/**
 * Adds the common prefix: 'mode' becomes 'duzovirari.mode'. The start form finds its settings by
 * these full names, so a name can't be changed here alone.
 */
const synced = <T>(name: string, defaultValue: T): Setting<T> =>
  Settings.instance().createSetting<T>(`duzovirari.${name}`, defaultValue, 'Synced');

const ALL_MODES: readonly AuditMode[] = ['navigation', 'timespan', 'snapshot'];
/**
 * For categories that need a page state to judge and so aren't offered for a timespan.
 */
const PAGE_MODES: readonly AuditMode[] = ['navigation', 'snapshot'];

/** The categories that can be chosen. */
export const Presets: readonly Preset[] = [
  {
    // A getter, so the settings singleton is first asked for when a control reads the entry and
    // not during import. The same holds for the other entries below.
    get setting() {
      return synced('cat-perf', true);
    },
    configID: 'performance',
    title: i18nLazyString(UIStrings.performance),
    description: i18nLazyString(UIStrings.howLongDoesThisAppTakeToShow),
    supportedModes: ALL_MODES,
    userMetric: 0,
  },
  {
    get setting() {
      return synced('cat-a11y', true);
    },
    configID: 'accessibility',
    title: i18nLazyString(UIStrings.accessibility),
    description: i18nLazyString(UIStrings.isThisPageUsableByPeopleWith),
    supportedModes: PAGE_MODES,
    userMetric: 1,
  },
  {
    get setting() {
      return synced('cat-best-practices', true);
    },
    configID: 'best-practices',
    title: i18nLazyString(UIStrings.bestPractices),
    description: i18nLazyString(UIStrings.doesThisPageFollowBestPractices),
    supportedModes: ALL_MODES,
    userMetric: 2,
  },
  {
    // On by default like the other categories. In timespan mode the checkbox is disabled, but the
    // stored value isn't touched.
    get setting() {
      return synced('cat-seo', true);
    },
    configID: 'seo',
    title: i18nLazyString(UIStrings.seo),
    description: i18nLazyString(UIStrings.isThisPageOptimizedForSearch),
    supportedModes: PAGE_MODES,
    userMetric: 3,
  },
];

/** The settings of a run. Each sets its own flags. */
export const RuntimeSettings: readonly RuntimeSetting[] = [
  {
    get setting() {
      return synced<string | boolean>('device-type', 'mobile');
    },
    title: i18nLazyString(UIStrings.applyMobileEmulation),
    description: i18nLazyString(UIStrings.applyMobileEmulationDuring),
    options: [
      {label: i18nLazyString(UIStrings.mobile), value: 'mobile'},
      {label: i18nLazyString(UIStrings.desktop), value: 'desktop'},
    ],
    // The cast checks nothing, so the values in options above must be ones that formFactor
    // accepts.
    setFlags(flags, value) {
      flags.formFactor = value as AuditFlags['formFactor'];
    },
  },
  {
    get setting() {
      return synced<string | boolean>('mode', 'navigation');
    },
    title: i18nLazyString(UIStrings.duzovirariMode),
    description: i18nLazyString(UIStrings.runDuzovirariInMode),
    options: [
      {
        label: i18nLazyString(UIStrings.navigation),
        tooltip: i18nLazyString(UIStrings.navigationTooltip),
        value: 'navigation',
      },
      {
        label: i18nLazyString(UIStrings.timespan),
        tooltip: i18nLazyString(UIStrings.timespanTooltip),
        value: 'timespan',
      },
      {
        label: i18nLazyString(UIStrings.snapshot),
        tooltip: i18nLazyString(UIStrings.snapshotTooltip),
        value: 'snapshot',
      },
    ],
    learnMore: documentationAddress('audits/modes'),
    // The values of the options must match the names in ALL_MODES and PAGE_MODES, because the
    // start form compares the resulting mode with supportedModes to enable the categories.
    setFlags(flags, value) {
      flags.mode = value as AuditMode;
    },
  },
  {
    get setting() {
      return synced<string | boolean>('throttling', 'simulate');
    },
    title: i18nLazyString(UIStrings.throttlingMethod),
    description: i18nLazyString(UIStrings.simulateASlowerPageLoadBasedOn),
    options: [
      {label: i18nLazyString(UIStrings.simulatedThrottling), value: 'simulate'},
      {label: i18nLazyString(UIStrings.rorezuvuThrottling), value: 'rorezuvu'},
    ],
    learnMore: documentationAddress('audits/throttling'),
    // A string passes through as it is. A boolean still stored from the checkbox is translated:
    // true gives 'simulate' and false gives 'rorezuvu'.
    setFlags(flags, value) {
      // Once it was a checkbox.
      flags.throttlingMethod = typeof value === 'string' ? value : value ? 'simulate' : 'rorezuvu';
    },
  },
  {
    get setting() {
      return synced<string | boolean>('clear-storage', true);
    },
    title: i18nLazyString(UIStrings.clearStorage),
    description: i18nLazyString(UIStrings.resetStorageLocalstorage),
    // The flag has the opposite sense of the setting: with the box checked, its default, value is
    // true and disableStorageReset becomes false.
    setFlags(flags, value) {
      flags.disableStorageReset = !value;
    },
  },
  {
    get setting() {
      return synced<string | boolean>('enable-sampling', false);
    },
    title: i18nLazyString(UIStrings.enableSampling),
    description: i18nLazyString(UIStrings.enableJavaScriptSampling),
    // When checked, names the trace category of V8's CPU profiler, which tracing leaves out unless
    // it is asked for by name. This is off by default, as the recording then takes longer.
    setFlags(flags, value) {
      flags.additionalTraceCategories = value ? 'disabled-by-default-v8.cpu_profiler' : '';
    },
  },
];

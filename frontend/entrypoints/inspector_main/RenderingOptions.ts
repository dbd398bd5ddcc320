/*
 * Builds the Rendering view out of settings, and steps the emulated color scheme from a command.
 * The view's constructor makes rows through small helpers, each binding one control to one
 * setting, and groups them into sections. No code here talks to the page: controls and command
 * just write settings, so the command and the drop-down for the color scheme share one value.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createControlForSetting} from '#ui/legacy/controls/createControlForSetting.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './renderingOptions.css?inline';

const UIStrings = {
  paintFlashing: 'Paint flashing',
  highlightsAreasOfThePageGreen:
    'Highlights areas of the page (green) that need to be repainted. May not be suitable for people prone to photosensitive epilepsy.',
  layoutShiftRegions: 'Layout shift regions',
  highlightsAreasOfThePageBlueThat:
    'Highlights areas of the page (blue) that were shifted. May not be suitable for people prone to photosensitive epilepsy.',
  layerBorders: 'Layer borders',
  showsLayerBordersOrangeoliveAnd: 'Shows layer borders (orange/olive) and tiles (cyan).',
  frameRenderingStats: 'Frame Rendering Stats',
  plotsFrameThroughputDropped: 'Plots frame throughput, dropped frames distribution, and GPU memory.',
  scrollingPerformanceIssues: 'Scrolling performance issues',
  highlightsElementsTealThatCan:
    'Highlights elements (teal) that can slow down scrolling, including touch & wheel event handlers and other main-thread scrolling situations.',
  highlightAdFrames: 'Highlight ad frames',
  highlightsFramesRedDetectedToBe: 'Highlights frames (red) detected to be ads.',
  disableLocalFonts: 'Disable local fonts',
  disablesLocalSourcesInFontface: 'Disables `local()` sources in `@font-face` rules. Requires a page reload to apply.',
  emulateAFocusedPage: 'Emulate a focused page',
  emulatesAFocusedPage: 'Keep page focused. Commonly used for debugging disappearing elements.',
  emulateAutoDarkMode: 'Enable automatic dark mode',
  emulatesAutoDarkMode: 'Enables automatic dark mode and sets `prefers-color-scheme` to `dark`.',
  forcesMediaTypeForTestingPrint: 'Forces media type for testing print and screen styles',
  forcesCssMediaFeature: 'Forces CSS {PH1} media feature',
  forcesVisionDeficiencyEmulation: 'Forces vision deficiency emulation',
  disableAvifImageFormat: 'Disable `AVIF` image format',
  disableWebpImageFormat: 'Disable `WebP` image format',
  requiresAPageReloadToApplyAnd: 'Requires a page reload to apply and disables caching for image requests.',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/RenderingOptions', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** If the engine knows the feature, either the query or its negation matches. */
const isKnown = (feature: string) => matchMedia(`not all and (${feature}), (${feature})`).matches;

/** The settings that change how the page is drawn. The models of each target apply them. */
export class RenderingOptionsView extends VBox {
  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('rendering').track({resize: true})}`);
    this.contentElement.classList.add('rendering-options');

    // Rows appear in the order of the arguments. Only the row for page focus passes a user metrics
    // action; the other checkboxes leave it undefined.
    this.#addGroup(
      checkbox('show-paint-rects', UIStrings.paintFlashing, UIStrings.highlightsAreasOfThePageGreen),
      checkbox('show-layout-shift-regions', UIStrings.layoutShiftRegions, UIStrings.highlightsAreasOfThePageBlueThat),
      checkbox('show-debug-borders', UIStrings.layerBorders, UIStrings.showsLayerBordersOrangeoliveAnd),
      checkbox('show-fps-counter', UIStrings.frameRenderingStats, UIStrings.plotsFrameThroughputDropped),
      checkbox(
        'show-scroll-bottleneck-rects',
        UIStrings.scrollingPerformanceIssues,
        UIStrings.highlightsElementsTealThatCan,
      ),
      checkbox('show-ad-highlights', UIStrings.highlightAdFrames, UIStrings.highlightsFramesRedDetectedToBe),
      checkbox('local-fonts-disabled', UIStrings.disableLocalFonts, UIStrings.disablesLocalSourcesInFontface),
      checkbox(
        'emulate-page-focus',
        UIStrings.emulateAFocusedPage,
        UIStrings.emulatesAFocusedPage,
        Action.ToggleEmulateFocusedPageFromRenderingTab,
      ),
      checkbox('emulate-auto-dark-mode', UIStrings.emulateAutoDarkMode, UIStrings.emulatesAutoDarkMode),
    );
    // Three features are offered only where they are known: prefers-contrast, prefers-reduced-data
    // and prefers-reduced-transparency. The test runs matchMedia in the window that shows this
    // view, not in the inspected page. An unknown prefers-contrast leaves false among the
    // arguments, which #addGroup drops, while the other two are filtered out beforehand.
    this.#addGroup(
      mediaFeature('prefers-color-scheme'),
      select('emulated-css-media', i18nString(UIStrings.forcesMediaTypeForTestingPrint)),
      mediaFeature('forced-colors'),
      isKnown('prefers-contrast') && mediaFeature('prefers-contrast'),
      mediaFeature('prefers-reduced-motion'),
      ...['prefers-reduced-data', 'prefers-reduced-transparency'].filter(isKnown).map(mediaFeature),
      mediaFeature('color-gamut'),
    );
    this.#addGroup(select('emulated-vision-deficiency', i18nString(UIStrings.forcesVisionDeficiencyEmulation)));
    this.#addGroup(
      checkbox('avif-format-disabled', UIStrings.disableAvifImageFormat, UIStrings.requiresAPageReloadToApplyAnd),
      checkbox('webp-format-disabled', UIStrings.disableWebpImageFormat, UIStrings.requiresAPageReloadToApplyAnd),
    );
  }

  /**
   * Takes null and false so that callers can write conditions inline. The filter is needed because
   * append() turns whatever isn't a node into text, and would show the words "null" or "false" in
   * the section. If no row is left, an empty section is still added.
   */
  #addGroup(...rows: Array<HTMLElement | null | false>): void {
    this.contentElement.createChild('section').append(...rows.filter(row => row instanceof HTMLElement));
  }
}

/**
 * Expects title and subtitle as values of UIStrings, since it localizes them itself; select()
 * below takes a subtitle that is already localized. The box is created unchecked and then bound to
 * the setting of that name.
 */
function checkbox(settingName: string, title: string, subtitle: string, toggle?: number): HTMLElement {
  const label = CheckboxLabel.create(i18nString(title), false, i18nString(subtitle), settingName);
  bindCheckbox(label.checkboxElement, moduleSetting(settingName), {toggle});
  return label;
}

/**
 * The result is null where no control can be made for the setting. Callers hand it on unchecked,
 * as #addGroup leaves it out.
 */
function select(settingName: string, subtitle: string): HTMLElement | null {
  return createControlForSetting(moduleSetting(settingName), subtitle);
}

/**
 * Derives the setting from the feature: "forced-colors" leads to
 * "emulated-css-media-feature-forced-colors", and the feature's name also fills the placeholder in
 * the subtitle. A feature added to the view therefore needs a setting under exactly such a name.
 */
function mediaFeature(name: string): HTMLElement | null {
  return select(`emulated-css-media-feature-${name}`, i18nString(UIStrings.forcesCssMediaFeature, {PH1: name}));
}

/**
 * Steps the emulated color scheme, despite sharing its class name with the delegate in
 * ReloadActionDelegate.ts that reloads the page. It turns down other action ids with false. For
 * its own id it returns true even if the setting is disabled and nothing changes, so the action
 * still counts as handled.
 */
export class ReloadActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    if (actionId !== 'rendering.toggle-prefers-color-scheme') {
      return false;
    }
    const setting = moduleSetting<string>('emulated-css-media-feature-prefers-color-scheme');
    const cycle = ['', 'light', 'dark'];
    // Automatic dark mode needs its value.
    if (!setting.disabled()) {
      // From "light" at index 1 this gives (1 + 1) % 3 = 2, which is "dark"; from there (2 + 1) %
      // 3 = 0 wraps round to the first entry. A value that isn't in the list has index -1 and also
      // leads to the first entry.
      setting.set(cycle[(cycle.indexOf(setting.get()) + 1) % cycle.length]);
    }
    return true;
  }
}

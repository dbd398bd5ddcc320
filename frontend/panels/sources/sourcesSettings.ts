/*
 * Declares the settings that govern how sources are listed, mapped, edited and debugged. It only
 * registers descriptions, with a name, a type, a default and texts; reading the values is left to
 * the code that uses them. Most entries are on/off switches built by one helper, which supplies
 * the common parts and lets a caller replace some of them. The two navigator grouping settings and
 * the whitespace setting do not fit that pattern and are registered directly.
 */
import {registerSettingExtension, type SettingRegistration} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  javascriptSourceMaps: 'JavaScript source maps',
  enableJavascriptSourceMaps: 'Enable JavaScript source maps',
  disableJavascriptSourceMaps: 'Disable JavaScript source maps',
  tabMovesFocus: 'Tab moves focus',
  enableTabMovesFocus: 'Enable tab moves focus',
  disableTabMovesFocus: 'Disable tab moves focus',
  detectIndentation: 'Detect indentation',
  doNotDetectIndentation: 'Do not detect indentation',
  autocompletion: 'Autocompletion',
  enableAutocompletion: 'Enable autocompletion',
  disableAutocompletion: 'Disable autocompletion',
  bracketClosing: 'Auto closing brackets',
  enableBracketClosing: 'Enable auto closing brackets',
  disableBracketClosing: 'Disable auto closing brackets',
  bracketMatching: 'Bracket matching',
  enableBracketMatching: 'Enable bracket matching',
  disableBracketMatching: 'Disable bracket matching',
  codeFolding: 'Code folding',
  enableCodeFolding: 'Enable code folding',
  disableCodeFolding: 'Disable code folding',
  showWhitespaceCharacters: 'Show whitespace characters:',
  doNotShowWhitespaceCharacters: 'Do not show whitespace characters',
  none: 'None',
  showAllWhitespaceCharacters: 'Show all whitespace characters',
  all: 'All',
  showTrailingWhitespaceCharacters: 'Show trailing whitespace characters',
  trailing: 'Trailing',
  automaticallyPrettyPrintMinifiedSources: 'Automatically pretty print minified sources',
  doNotAutomaticallyPrettyPrintMinifiedSources: 'Do not automatically pretty print minified sources',
  cssSourceMaps: 'CSS source maps',
  enableCssSourceMaps: 'Enable CSS source maps',
  disableCssSourceMaps: 'Disable CSS source maps',
  allowScrollingPastEndOfFile: 'Allow scrolling past end of file',
  disallowScrollingPastEndOfFile: 'Disallow scrolling past end of file',
  searchInAnonymousAndContent: 'Search in anonymous and content scripts',
  doNotSearchInAnonymousAndContent: 'Do not search in anonymous and content scripts',
  automaticallyRevealFiles: 'Automatically reveal files in sidebar',
  doNotAutomaticallyRevealFiles: 'Do not automatically reveal files in sidebar',
  displayValuesInline: 'Display variable values inline while debugging',
  doNotDisplayValuesInline: 'Do not display variable values inline while debugging',
  focusSourcesPanel: 'Focus Sources panel when triggering a breakpoint',
  doNotFocusSourcesPanel: 'Do not focus Sources panel when triggering a breakpoint',
  wasmAutoStepping: 'When debugging Wasm with debug information, do not pause on wasm bytecode if possible',
  enableWasmAutoStepping: 'Enable Wasm auto-stepping',
  disableWasmAutoStepping: 'Disable Wasm auto-stepping',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/sourcesSettings', UIStrings);
/**
 * Takes a text of the table above and returns a function that translates it on demand. This is why
 * the helper below is given plain entries of the table and not finished translations.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** A switch that is on at first and synced, unless `more` says otherwise. Its title is the command that turns it on. */
function registerSwitch(settingName: string, on: string, off: string, more?: Partial<SettingRegistration>): void {
  // The order matters: the caller's extra fields are spread after the defaults and so replace them
  // one by one. A field given as undefined replaces its default as well, because a spread copies
  // the key whatever its value. The option texts stay as built here unless the caller passes a
  // whole new list.
  registerSettingExtension({
    category: 'SOURCES',
    storageType: 'Synced',
    settingName,
    settingType: 'boolean',
    defaultValue: true,
    title: i18nLazyString(on),
    options: [
      {value: true, title: i18nLazyString(on)},
      {value: false, title: i18nLazyString(off)},
    ],
    ...more,
  });
}

/** How sources are read and shown, wherever that is. The Preferences tab lists them in this order. */
export function registerSettings(): void {
  // These two have neither a title, a category nor options, unlike all the entries that follow.
  // Only the name, the type and the default are declared.
  registerSettingExtension({settingName: 'navigator-group-by-folder', settingType: 'boolean', defaultValue: true});
  registerSettingExtension({settingName: 'navigator-group-by-authored', settingType: 'boolean', defaultValue: false});
  // Off at first, so anonymous and content scripts are left out of a search until the user asks
  // for them. The title still is the text for turning it on.
  registerSwitch(
    'search-in-anonymous-and-content-scripts',
    UIStrings.searchInAnonymousAndContent,
    UIStrings.doNotSearchInAnonymousAndContent,
    {defaultValue: false},
  );
  // Takes every default of the helper: on at first, synced, and titled 'Automatically reveal files
  // in sidebar'.
  registerSwitch(
    'auto-reveal-in-navigator',
    UIStrings.automaticallyRevealFiles,
    UIStrings.doNotAutomaticallyRevealFiles,
  );
  // With a title of its own the setting is labelled 'JavaScript source maps', while its two
  // options keep the texts 'Enable JavaScript source maps' and 'Disable JavaScript source maps'.
  registerSwitch(
    'js-source-maps-enabled',
    UIStrings.enableJavascriptSourceMaps,
    UIStrings.disableJavascriptSourceMaps,
    {title: i18nLazyString(UIStrings.javascriptSourceMaps)},
  );
  // Two fields are replaced here. The result is titled 'Tab moves focus' and starts as false, yet
  // it is still synced and still offers true and false with the enabling and disabling texts.
  registerSwitch('text-editor-tab-moves-focus', UIStrings.enableTabMovesFocus, UIStrings.disableTabMovesFocus, {
    title: i18nLazyString(UIStrings.tabMovesFocus),
    defaultValue: false,
  });
  registerSwitch('text-editor-auto-detect-indent', UIStrings.detectIndentation, UIStrings.doNotDetectIndentation);
  registerSwitch('text-editor-autocompletion', UIStrings.enableAutocompletion, UIStrings.disableAutocompletion, {
    title: i18nLazyString(UIStrings.autocompletion),
  });
  registerSwitch('text-editor-bracket-closing', UIStrings.enableBracketClosing, UIStrings.disableBracketClosing, {
    title: i18nLazyString(UIStrings.bracketClosing),
  });
  // The undefined storage type is not the same as leaving the field out: it overrides 'Synced', so
  // this switch is registered without a storage type, unlike the other editor switches around it.
  registerSwitch('text-editor-bracket-matching', UIStrings.enableBracketMatching, UIStrings.disableBracketMatching, {
    title: i18nLazyString(UIStrings.bracketMatching),
    storageType: undefined,
  });
  registerSwitch('text-editor-code-folding', UIStrings.enableCodeFolding, UIStrings.disableCodeFolding, {
    title: i18nLazyString(UIStrings.codeFolding),
  });
  // Has three choices to offer, so it is an enum and cannot use the helper. Each option has a full
  // title that reads as a command, such as 'Show all whitespace characters', and a short text,
  // such as 'All', that makes sense next to the label of the setting.
  registerSettingExtension({
    category: 'SOURCES',
    storageType: 'Synced',
    settingName: 'show-whitespaces-in-editor',
    settingType: 'enum',
    defaultValue: 'original',
    title: i18nLazyString(UIStrings.showWhitespaceCharacters),
    options: [
      {
        value: 'none',
        title: i18nLazyString(UIStrings.doNotShowWhitespaceCharacters),
        text: i18nLazyString(UIStrings.none),
      },
      {value: 'all', title: i18nLazyString(UIStrings.showAllWhitespaceCharacters), text: i18nLazyString(UIStrings.all)},
      {
        value: 'trailing',
        title: i18nLazyString(UIStrings.showTrailingWhitespaceCharacters),
        text: i18nLazyString(UIStrings.trailing),
      },
    ],
  });
  registerSwitch('inline-variable-values', UIStrings.displayValuesInline, UIStrings.doNotDisplayValuesInline);
  // On at first, so a breakpoint brings the Sources panel to the front unless the user turns this
  // off.
  registerSwitch(
    'auto-focus-on-debugger-paused-enabled',
    UIStrings.focusSourcesPanel,
    UIStrings.doNotFocusSourcesPanel,
  );
  registerSwitch(
    'auto-pretty-print-minified',
    UIStrings.automaticallyPrettyPrintMinifiedSources,
    UIStrings.doNotAutomaticallyPrettyPrintMinifiedSources,
  );
  // Separate from the switch for JavaScript above, so that either kind of source map can be turned
  // off while the other stays in use.
  registerSwitch('css-source-maps-enabled', UIStrings.enableCssSourceMaps, UIStrings.disableCssSourceMaps, {
    title: i18nLazyString(UIStrings.cssSourceMaps),
  });
  registerSwitch(
    'allow-scroll-past-eof',
    UIStrings.allowScrollingPastEndOfFile,
    UIStrings.disallowScrollingPastEndOfFile,
  );
  // Replaces the storage type with 'Local', so this choice is not among the synced ones. The
  // default stays true.
  registerSwitch('wasm-auto-stepping', UIStrings.enableWasmAutoStepping, UIStrings.disableWasmAutoStepping, {
    title: i18nLazyString(UIStrings.wasmAutoStepping),
    storageType: 'Local',
  });
}

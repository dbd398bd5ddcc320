import {registerSettingExtension} from '#core/common/SettingRegistration.ts';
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
} as const;
const str_ = i18n.registerUIStrings('panels/sources/sources-meta', UIStrings);
const text = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** How sources are read and shown, wherever that is: by the debugger's model, in editors and in source views. */
export function register(): void {
  const switches: Array<[name: string, defaultValue: boolean, title: string, on: string, off: string]> = [
    [
      'js-source-maps-enabled',
      true,
      UIStrings.javascriptSourceMaps,
      UIStrings.enableJavascriptSourceMaps,
      UIStrings.disableJavascriptSourceMaps,
    ],
    [
      'css-source-maps-enabled',
      true,
      UIStrings.cssSourceMaps,
      UIStrings.enableCssSourceMaps,
      UIStrings.disableCssSourceMaps,
    ],
    [
      'text-editor-tab-moves-focus',
      false,
      UIStrings.tabMovesFocus,
      UIStrings.enableTabMovesFocus,
      UIStrings.disableTabMovesFocus,
    ],
    [
      'text-editor-auto-detect-indent',
      true,
      UIStrings.detectIndentation,
      UIStrings.detectIndentation,
      UIStrings.doNotDetectIndentation,
    ],
    [
      'text-editor-autocompletion',
      true,
      UIStrings.autocompletion,
      UIStrings.enableAutocompletion,
      UIStrings.disableAutocompletion,
    ],
    [
      'text-editor-bracket-closing',
      true,
      UIStrings.bracketClosing,
      UIStrings.enableBracketClosing,
      UIStrings.disableBracketClosing,
    ],
    [
      'text-editor-bracket-matching',
      true,
      UIStrings.bracketMatching,
      UIStrings.enableBracketMatching,
      UIStrings.disableBracketMatching,
    ],
    [
      'text-editor-code-folding',
      true,
      UIStrings.codeFolding,
      UIStrings.enableCodeFolding,
      UIStrings.disableCodeFolding,
    ],
  ];
  const registerSwitch = ([settingName, defaultValue, title, on, off]: (typeof switches)[number]) =>
    registerSettingExtension({
      category: 'SOURCES',
      // That one's stored values are in the global storage.
      storageType: settingName === 'text-editor-bracket-matching' ? undefined : 'Synced',
      settingName,
      settingType: 'boolean',
      defaultValue,
      title: text(title),
      options: [
        {value: true, title: text(on)},
        {value: false, title: text(off)},
      ],
    });
  switches.forEach(registerSwitch);
  registerSettingExtension({
    category: 'SOURCES',
    storageType: 'Synced',
    settingName: 'show-whitespaces-in-editor',
    settingType: 'enum',
    defaultValue: 'original',
    title: text(UIStrings.showWhitespaceCharacters),
    options: [
      {value: 'none', title: text(UIStrings.doNotShowWhitespaceCharacters), text: text(UIStrings.none)},
      {value: 'all', title: text(UIStrings.showAllWhitespaceCharacters), text: text(UIStrings.all)},
      {value: 'trailing', title: text(UIStrings.showTrailingWhitespaceCharacters), text: text(UIStrings.trailing)},
    ],
  });
  registerSwitch([
    'auto-pretty-print-minified',
    true,
    UIStrings.automaticallyPrettyPrintMinifiedSources,
    UIStrings.automaticallyPrettyPrintMinifiedSources,
    UIStrings.doNotAutomaticallyPrettyPrintMinifiedSources,
  ]);
  registerSwitch([
    'allow-scroll-past-eof',
    true,
    UIStrings.allowScrollingPastEndOfFile,
    UIStrings.allowScrollingPastEndOfFile,
    UIStrings.disallowScrollingPastEndOfFile,
  ]);
}

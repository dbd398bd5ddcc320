/*
 * Declares a synced setting for code indentation with four choices. The setting isn't registered
 * on import but when `register` is called.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

/**
 * Each choice has two strings: the longer one reads as a command and becomes the option's title,
 * the shorter one names the value and becomes its text.
 */
const UIStrings = {
  defaultIndentation: 'Default indentation:',
  setTwoSpaces: 'Set indentation to 2 spaces',
  twoSpaces: '2 spaces',
  setFourSpaces: 'Set indentation to 4 spaces',
  fourSpaces: '4 spaces',
  setEightSpaces: 'Set indentation to 8 spaces',
  eightSpaces: '8 spaces',
  setTabCharacter: 'Set indentation to tab character',
  tabCharacter: 'Tab character',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/source_frame-meta', UIStrings);
/**
 * Puts off the lookup of a string until it is needed, so registering translates nothing.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Registers the setting for the indentation of code. Its values are the indentation strings themselves. */
export function register(): void {
  // The default has to equal one of the option values character for character; here it is the four
  // blanks of the second option.
  registerSettingExtension({
    category: 'SOURCES',
    storageType: 'Synced',
    settingName: 'text-editor-indent',
    settingType: 'enum',
    defaultValue: '    ',
    title: i18nLazyString(UIStrings.defaultIndentation),
    options: [
      {value: '  ', title: i18nLazyString(UIStrings.setTwoSpaces), text: i18nLazyString(UIStrings.twoSpaces)},
      {value: '    ', title: i18nLazyString(UIStrings.setFourSpaces), text: i18nLazyString(UIStrings.fourSpaces)},
      {value: '        ', title: i18nLazyString(UIStrings.setEightSpaces), text: i18nLazyString(UIStrings.eightSpaces)},
      {value: '\t', title: i18nLazyString(UIStrings.setTabCharacter), text: i18nLazyString(UIStrings.tabCharacter)},
    ],
  });
}

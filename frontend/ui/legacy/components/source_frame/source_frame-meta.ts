import {registerSettingExtension} from '#core/common/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';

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
const text = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The setting that editors, formatters and whoever writes code read; its values are the indentations themselves. */
export function register(): void {
  registerSettingExtension({
    category: 'SOURCES',
    storageType: 'Synced',
    settingName: 'text-editor-indent',
    settingType: 'enum',
    defaultValue: '    ',
    title: text(UIStrings.defaultIndentation),
    options: [
      {value: '  ', title: text(UIStrings.setTwoSpaces), text: text(UIStrings.twoSpaces)},
      {value: '    ', title: text(UIStrings.setFourSpaces), text: text(UIStrings.fourSpaces)},
      {value: '        ', title: text(UIStrings.setEightSpaces), text: text(UIStrings.eightSpaces)},
      {value: '\t', title: text(UIStrings.setTabCharacter), text: text(UIStrings.tabCharacter)},
    ],
  });
}

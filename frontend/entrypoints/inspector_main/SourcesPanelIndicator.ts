/*
 * Mirrors the setting java-script-disabled as a warning on a panel. The change listener and the
 * constructor share one update function, which hands over either a single warning or an empty
 * list.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';

const UIStrings = {
  javascriptIsDisabled: 'JavaScript is disabled',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/SourcesPanelIndicator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Warns on the tab of the Sources panel while the page may run no scripts. */
export class SourcesPanelIndicator {
  constructor() {
    const setting = moduleSetting<boolean>('java-script-disabled');
    const update = () => {
      const warnings = setting.get() ? [i18nString(UIStrings.javascriptIsDisabled)] : [];
      InspectorView.instance().setPanelWarnings('sources', warnings);
    };
    setting.addChangeListener(update);
    // A setting that is already on fires no change, so the first state is put up here.
    update();
  }
}

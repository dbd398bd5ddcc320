/*
 * Gives a toolbar button an on and an off state, and in one variant ties that state to a boolean
 * setting. There a click writes the setting and the change listener updates the button, so a
 * change made elsewhere shows by the same path. A flag raised by the click lets the listener speak
 * the new state to screen readers.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ToolbarButton} from './ToolbarButton.ts';

const UIStrings = {
  /** What a screen reader says when a setting was switched on by its button. */
  pressed: 'pressed',
  notPressed: 'not pressed',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/Toolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class ToolbarToggle extends ToolbarButton {
  constructor(title: string, glyph?: string, toggledGlyph?: string, jslogContext?: string, toggleOnClick?: boolean) {
    super(title, glyph, '');
    // Without a glyph of its own, the toggled state shows the normal one.
    this.setToggledIcon(toggledGlyph || glyph || '');
    this.setToggleType('primary-toggle');
    this.toggled(false);
    if (jslogContext) {
      this.element.setAttribute('jslog', `${VisualLogging.toggle().track({click: true}).context(jslogContext)}`);
    }
    if (toggleOnClick !== undefined) {
      this.setToggleOnClick(toggleOnClick);
    }
  }

  setToggleOnClick(toggleOnClick: boolean): void {
    this.toggleOnClick(toggleOnClick);
  }

  setToggled(toggled: boolean): void {
    this.toggled(toggled);
  }

  setChecked(checked: boolean): void {
    this.checked(checked);
  }

  enableToggleWithRedColor(): void {
    this.setToggleType('red-toggle');
  }
}

export class ToolbarSettingToggle extends ToolbarToggle {
  readonly #defaultTitle: string;
  readonly #setting: Setting<boolean>;
  #willAnnounce = false;

  constructor(setting: Setting<boolean>, glyph: string, title: string, toggledGlyph?: string, jslogContext?: string) {
    super(title, glyph, toggledGlyph, jslogContext);
    this.#defaultTitle = title;
    this.#setting = setting;
    setting.addChangeListener(this.settingChanged, this);
    // The listener hears only of later changes, so the present value is read here once.
    this.setToggled(setting.get());
  }

  settingChanged(): void {
    const toggled = this.#setting.get();
    this.setToggled(toggled);
    this.setTitle(this.#defaultTitle);
    if (this.#willAnnounce) {
      this.#willAnnounce = false;
      ARIAUtils.alert(i18nString(toggled ? UIStrings.pressed : UIStrings.notPressed));
    }
  }

  override clicked(event: Event): void {
    if (this.enabled) {
      // Raised before the setting is written, because `settingChanged` must find it set if the
      // listeners run during the write.
      this.#willAnnounce = true;
      this.#setting.set(this.isToggled());
    }
    super.clicked(event);
  }
}

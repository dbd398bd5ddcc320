import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {Location} from '#core/sdk/emulation/Location.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {createOption, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {addField, createOptionGroup, createSelectSection, NonPresetOptions, type SensorField} from './controls.ts';
import type {SavedLocation} from './SavedLocation.ts';

const UIStrings = {
  location: 'Location',
  noOverride: 'No override',
  overrides: 'Overrides',
  manage: 'Manage',
  manageTheListOfLocations: 'Manage the list of locations',
  other: 'Other…',
  error: 'Error',
  locationUnavailable: 'Location unavailable',
  adjustWithMousewheelOrUpdownKeys: 'Adjust with mousewheel or up/down keys. {PH1}: ±10, Shift: ±1, Alt: ±0.01',
  latitude: 'Latitude',
  longitude: 'Longitude',
  timezoneId: 'Timezone ID',
  locale: 'Locale',
} as const;
const str_ = i18n.registerUIStrings('panels/sensors/LocationSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Overrides position, time zone and locale of the inspected page, as long as this window is open. */
export class LocationSection {
  readonly #setting = Location.setting();
  readonly #savedSetting = moduleSetting<SavedLocation[]>('emulation.locations');
  readonly #select: HTMLSelectElement;
  readonly #savedGroup = createOptionGroup(i18nString(UIStrings.overrides));
  readonly #fieldset = document.createElement('fieldset');
  /** Latitude, longitude, time zone, locale. */
  readonly #fields: SensorField[] = [];
  readonly #errors = new Map<string, HTMLElement>();
  readonly #settingInForce = Location.settingInForce();
  /** What the fields show. */
  #chosen = '';

  constructor(section: HTMLElement) {
    const {select, fields} = createSelectSection(section, i18nString(UIStrings.location), 'location');
    this.#select = select;
    select.append(
      createOption(i18nString(UIStrings.noOverride), NonPresetOptions.NoOverride, 'no-override'),
      this.#savedGroup,
      createOption(i18nString(UIStrings.other), NonPresetOptions.Custom, 'other'),
      createOptionGroup(
        i18nString(UIStrings.error),
        createOption(i18nString(UIStrings.locationUnavailable), NonPresetOptions.Unavailable, 'unavailable'),
      ),
    );
    select.addEventListener('change', () => this.#selectChanged());
    const manage = createTextButton(i18nString(UIStrings.manage), () => void reveal(this.#savedSetting), {
      jslogContext: 'sensors.manage-locations',
    });
    ARIAUtils.setLabel(manage, i18nString(UIStrings.manageTheListOfLocations));
    fields.append(manage, this.#fieldset);
    this.#createFields();
    this.#fillSaved();
    this.#savedSetting.addChangeListener(() => this.#fillSaved());

    this.#showInForce();
    this.#settingInForce.addChangeListener(() => {
      if (this.#settingInForce.get() !== this.#chosen) {
        this.#showInForce();
      }
    });
    TargetManager.instance().addModelListener(EmulationModel, 'LocationRefused', ({data: {type, message}}) =>
      this.#errors.get(type)?.replaceChildren(message),
    );
  }

  /** Another window may have chosen it. */
  #showInForce(): void {
    const location = Location.inForce();
    this.#chosen = this.#settingInForce.get();
    this.#clearErrors();
    this.#show(location ?? Location.parseSetting(this.#setting.get()));
    this.#select.value = this.#optionInForce();
    this.#fieldset.disabled = !location;
  }

  #optionInForce(): string {
    const location = Location.inForce();
    if (!location) {
      return NonPresetOptions.NoOverride;
    }
    if (location.unavailable) {
      return NonPresetOptions.Unavailable;
    }
    const saved = this.#savedSetting
      .get()
      .findLast(
        ({lat, long, timezoneId, locale}) =>
          new Location(lat, long, timezoneId, locale, false).toSetting() === location.toSetting(),
      );
    return saved ? JSON.stringify(saved) : NonPresetOptions.Custom;
  }

  #createFields(): void {
    const fieldset = this.#fieldset;
    // A field also reports its text when it loses the focus because another window has ended the emulation.
    const apply = () => this.#fieldset.disabled || this.#applyUserInput();
    const hint = i18nString(UIStrings.adjustWithMousewheelOrUpdownKeys, {PH1: isMac() ? '⌘' : 'Ctrl'});
    for (const [label, context, validate] of [
      [UIStrings.latitude, 'latitude', Location.latitudeValidator],
      [UIStrings.longitude, 'longitude', Location.longitudeValidator],
    ] as const) {
      const field = addField(fieldset, i18nString(label), context, validate, apply, 0.1);
      Tooltip.install(field.input, hint);
      this.#fields.push(field);
    }
    for (const [label, context, validate] of [
      [UIStrings.timezoneId, 'timezone', Location.timezoneIdValidator],
      [UIStrings.locale, 'locale', Location.localeValidator],
    ] as const) {
      this.#fields.push(addField(fieldset, i18nString(label), context, validate, apply));
      const error = fieldset.createChild('div', 'sensors-error');
      ARIAUtils.markAsAlert(error);
      this.#errors.set(`emulation-set-${context}`, error);
    }
  }

  #fillSaved(): void {
    const {value} = this.#select;
    this.#savedGroup.replaceChildren(
      ...this.#savedSetting.get().map(saved => createOption(saved.title, JSON.stringify(saved), 'custom')),
    );
    this.#select.value = value;
    if (this.#select.selectedIndex < 0) {
      // The chosen entry was edited or removed, but the page still has its values.
      this.#select.value = Location.inForce() ? NonPresetOptions.Custom : NonPresetOptions.NoOverride;
    }
  }

  #show({latitude, longitude, timezoneId, locale}: Location): void {
    for (const [index, value] of [latitude, longitude, timezoneId, locale].entries()) {
      this.#fields[index].setValue(String(value));
    }
  }

  #selectChanged(): void {
    const {value} = this.#select;
    this.#fieldset.disabled = value === NonPresetOptions.NoOverride;
    this.#clearErrors();
    if (value === NonPresetOptions.NoOverride) {
      this.#show(Location.parseSetting(''));
      this.#apply(null);
    } else if (value === NonPresetOptions.Custom) {
      if (this.#applyUserInput()) {
        this.#fields[0].input.focus();
      }
    } else if (value === NonPresetOptions.Unavailable) {
      this.#apply(new Location(0, 0, '', '', true));
    } else {
      const {lat, long, timezoneId, locale} = JSON.parse(value) as SavedLocation;
      const location = new Location(lat, long, timezoneId, locale, false);
      this.#show(location);
      this.#apply(location);
    }
  }

  /** Tells whether the fields hold a location. */
  #applyUserInput(): boolean {
    const [latitude, longitude, timezoneId, locale] = this.#fields.map(({input}) => input.value.trim());
    const location = Location.parseUserInput(latitude, longitude, timezoneId, locale);
    if (location) {
      this.#clearErrors();
      this.#select.value = NonPresetOptions.Custom;
      this.#apply(location);
    }
    return location !== null;
  }

  #clearErrors(): void {
    for (const error of this.#errors.values()) {
      error.textContent = '';
    }
  }

  #apply(location: Location | null): void {
    this.#chosen = location?.toSetting() ?? '';
    this.#setting.set(this.#chosen);
    this.#settingInForce.set(this.#chosen);
  }
}

import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Location} from '#core/sdk/emulation/Location.ts';
import {createAddButton, createColumns, ListSettingsTab} from '#panels/settings/ListSettingsTab.ts';
import {Editor, ListWidget, type ListWidgetDelegate} from '#ui/legacy/lists/ListWidget.ts';
import styles from './locationsSettingsTab.css?inline';
import type {SavedLocation} from './SavedLocation.ts';

const UIStrings = {
  locations: 'Locations',
  locationName: 'Location name',
  lat: 'Lat',
  long: 'Long',
  timezoneId: 'Timezone ID',
  locale: 'Locale',
  latitude: 'Latitude',
  longitude: 'Longitude',
  locationNameCannotBeEmpty: 'Location name cannot be empty',
  locationNameMustBeLessThanS: 'Location name must be less than {PH1} characters',
  latitudeMustBeANumber: 'Latitude must be a number',
  latitudeMustBeGreaterThanOrEqual: 'Latitude must be greater than or equal to {PH1}',
  latitudeMustBeLessThanOrEqualToS: 'Latitude must be less than or equal to {PH1}',
  longitudeMustBeANumber: 'Longitude must be a number',
  longitudeMustBeGreaterThanOr: 'Longitude must be greater than or equal to {PH1}',
  longitudeMustBeLessThanOrEqualTo: 'Longitude must be less than or equal to {PH1}',
  timezoneIdMustContainAlphabetic: 'Timezone ID must contain alphabetic characters',
  localeMustContainAlphabetic: 'Locale must contain alphabetic characters',
  addLocation: 'Add location',
} as const;
const str_ = i18n.registerUIStrings('panels/sensors/LocationsSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_TITLE_LENGTH = 50;
const CONTROLS = ['title', 'lat', 'long', 'timezone-id', 'locale'];

const cellsOf = ({title, lat, long, timezoneId, locale}: SavedLocation) => [
  title ?? '',
  String(lat),
  String(long),
  timezoneId,
  locale,
];

/** Edits the locations that the Sensors view offers. */
export class LocationsSettingsTab extends ListSettingsTab implements ListWidgetDelegate<SavedLocation> {
  readonly #setting = moduleSetting<SavedLocation[]>('emulation.locations');
  readonly #list = new ListWidget<SavedLocation>(this, undefined, true);
  #editor?: Editor<SavedLocation>;

  constructor() {
    super('emulation-locations', styles);
    const add = () =>
      this.#list.addNewItem(this.#setting.get().length, {title: '', lat: 0, long: 0, timezoneId: '', locale: ''});
    this.addListCard(i18nString(UIStrings.locations), this.#list).append(
      createAddButton(i18nString(UIStrings.addLocation), 'emulation.add-location', add),
    );
    this.#setting.set(this.#setting.get().map(location => (location.title ? location : this.#withTitle(location))));
    this.#setting.addChangeListener(() => this.#locationsUpdated());
  }

  #withTitle(location: SavedLocation): SavedLocation {
    const place = (entry: SavedLocation) => cellsOf(entry).slice(1).join();
    const known = this.#setting.defaultValue.find(entry => place(entry) === place(location));
    if (!known) {
      console.error('Could not determine a location setting title');
    }
    return known ?? location;
  }

  override wasShown(): void {
    super.wasShown();
    this.#locationsUpdated();
  }

  #locationsUpdated(): void {
    this.#list.clear();
    for (const location of this.#setting.get()) {
      this.#list.appendItem(location, true);
    }
    this.#list.appendSeparator();
  }

  renderItem(location: SavedLocation): Element {
    return createColumns(cellsOf(location));
  }

  removeItemRequested(_location: SavedLocation, index: number): void {
    this.#setting.set(this.#setting.get().toSpliced(index, 1));
  }

  beginEdit(location: SavedLocation): Editor<SavedLocation> {
    this.#editor ??= createEditor();
    for (const [index, text] of cellsOf(location).entries()) {
      this.#editor.control(CONTROLS[index]).value = text;
    }
    return this.#editor;
  }

  commitEdit(location: SavedLocation, editor: Editor<SavedLocation>, isNew: boolean): void {
    const [title, lat, long, timezoneId, locale] = CONTROLS.map(name => editor.control(name).value.trim());
    const edited = {title, lat: Number(lat), long: Number(long), timezoneId, locale};
    const list = this.#setting.get();
    this.#setting.set(isNew ? [...list, edited] : list.map(other => (other === location ? edited : other)));
  }
}

/** Returns an error message if the trimmed text is invalid. */
type Check = (text: string) => string | undefined;

const checkTitle: Check = text => {
  if (text.length > MAX_TITLE_LENGTH) {
    return i18nString(UIStrings.locationNameMustBeLessThanS, {PH1: MAX_TITLE_LENGTH});
  }
  return text ? undefined : i18nString(UIStrings.locationNameCannotBeEmpty);
};

function checkDegrees(limit: number, noNumber: string, tooSmall: string, tooLarge: string): Check {
  return text => {
    const degrees = Number(text);
    if (Number.isNaN(degrees)) {
      return i18nString(noNumber);
    }
    return Math.abs(degrees) > limit
      ? i18nString(degrees < 0 ? tooSmall : tooLarge, {PH1: Math.sign(degrees) * limit})
      : undefined;
  };
}

function createEditor(): Editor<SavedLocation> {
  const editor = new Editor<SavedLocation>();
  const fields: Array<[label: string, placeholder: string, check: Check]> = [
    [UIStrings.locationName, UIStrings.locationName, checkTitle],
    [
      UIStrings.lat,
      UIStrings.latitude,
      checkDegrees(
        90,
        UIStrings.latitudeMustBeANumber,
        UIStrings.latitudeMustBeGreaterThanOrEqual,
        UIStrings.latitudeMustBeLessThanOrEqualToS,
      ),
    ],
    [
      UIStrings.long,
      UIStrings.longitude,
      checkDegrees(
        180,
        UIStrings.longitudeMustBeANumber,
        UIStrings.longitudeMustBeGreaterThanOr,
        UIStrings.longitudeMustBeLessThanOrEqualTo,
      ),
    ],
    [
      UIStrings.timezoneId,
      UIStrings.timezoneId,
      text =>
        Location.timezoneIdValidator(text).valid ? undefined : i18nString(UIStrings.timezoneIdMustContainAlphabetic),
    ],
    [
      UIStrings.locale,
      UIStrings.locale,
      text => (Location.localeValidator(text).valid ? undefined : i18nString(UIStrings.localeMustContainAlphabetic)),
    ],
  ];
  const inputs = fields.map(([, placeholder, check], index) =>
    editor.createInput(CONTROLS[index], 'text', i18nString(placeholder), (_location, _index, {value}) => {
      const errorMessage = check(value.trim());
      return {valid: !errorMessage, errorMessage};
    }),
  );
  editor.contentElement().append(createColumns(fields.map(([label]) => i18nString(label))), createColumns(inputs));
  return editor;
}

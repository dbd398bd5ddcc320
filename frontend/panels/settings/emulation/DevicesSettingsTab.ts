/*
 * Shows the user's own devices and the standard ones in two lists, and stores what is ticked or
 * edited there. The lists call back into the tab to draw a row, remove a device, and begin or
 * commit an edit. Changes go to the shared device list, whose update events make the tab rebuild
 * its rows. One editor, with a client hints form inside, serves one edit after another: beginEdit
 * has to fill it before commitEdit reads it back.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {
  DeviceModeModel,
  isMobileType,
  isTouchType,
  MaxDeviceNameLength,
  UA_TYPES,
  type UAType,
  uaTypeOf,
} from '#models/emulation/DeviceModeModel.ts';
import {EmulatedDevice, Horizontal, plainMode, plainOrientation, Vertical} from '#models/emulation/EmulatedDevice.ts';
import {EmulatedDevicesList} from '#models/emulation/EmulatedDevicesList.ts';
import {createAddButton, ListSettingsTab} from '#panels/settings/ListSettingsTab.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Editor, ListWidget, type ListWidgetDelegate, type ValidatorResult} from '#ui/legacy/lists/ListWidget.ts';
import {UserAgentClientHintsForm} from './components/UserAgentClientHintsForm.ts';
import styles from './devicesSettingsTab.css?inline';

const UIStrings = {
  customDevices: 'Custom devices',
  defaultDevices: 'Default devices',
  addCustomDevice: 'Add custom device',
  device: 'Device',
  deviceName: 'Device Name',
  width: 'Width',
  height: 'Height',
  devicePixelRatio: 'Device pixel ratio',
  userAgentString: 'User agent string',
  userAgentType: 'User agent type',
  nameCannotBeEmpty: 'Device name cannot be empty.',
  nameTooLong: 'Device name must be less than {PH1} characters.',
  deviceAddedOrUpdated: 'Device {PH1} successfully added/updated.',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/emulation/DevicesSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Chooses the devices that the device menu offers, and edits the user's own. */
export class DevicesSettingsTab extends ListSettingsTab implements ListWidgetDelegate<EmulatedDevice> {
  readonly #devices = EmulatedDevicesList.instance();
  readonly #customList = new ListWidget<EmulatedDevice>(this, false);
  readonly #standardList = new ListWidget<EmulatedDevice>(this, false);
  readonly #addButton = createAddButton(i18nString(UIStrings.addCustomDevice), 'add-custom-device', () =>
    this.#addCustomDevice(),
  );
  readonly #announcement: HTMLElement;
  #editing?: {editor: Editor<EmulatedDevice>; hints: UserAgentClientHintsForm};
  /** Set while the click on a row is being stored. Rebuilding the rows would take the focus away. */
  #isMuted = false;

  constructor() {
    super('devices', styles);
    const custom = this.addListCard(i18nString(UIStrings.customDevices), this.#customList);
    this.#announcement = custom.createChild('div');
    // The region is created once and stays in the card. A commit changes only its label, which
    // screen readers can then announce without interrupting the user.
    ARIAUtils.markAsPoliteLiveRegion(this.#announcement, false);
    this.#addButton.id = 'custom-device-add-button';
    custom.append(this.#addButton);
    this.addListCard(i18nString(UIStrings.defaultDevices), this.#standardList);
    this.#devices.addEventListener('CustomDevicesUpdated', () => this.#devicesUpdated());
    this.#devices.addEventListener('StandardDevicesUpdated', () => this.#devicesUpdated());
  }

  override wasShown(): void {
    super.wasShown();
    // The constructor adds no rows, so the first fill happens here, and each later showing starts
    // from the current devices.
    this.#devicesUpdated();
  }

  #devicesUpdated(): void {
    if (this.#isMuted) {
      return;
    }
    // Both lists are refilled whichever of the two events came, so one handler can serve both.
    // Without the clearing, each update would add the same devices again.
    this.#customList.clear();
    this.#standardList.clear();
    for (const device of this.#devices.custom()) {
      this.#customList.appendItem(device, true);
    }
    for (const device of this.#devices.standard().sort(EmulatedDevice.deviceComparator)) {
      this.#standardList.appendItem(device, false);
    }
  }

  #addCustomDevice(): void {
    // The zero ratio is a mark for "not chosen": beginEdit shows it as an empty field. The two
    // orientations are the same screen turned, 400 by 700 and 700 by 400.
    const device = new EmulatedDevice();
    device.deviceScaleFactor = 0;
    device.vertical = plainOrientation(400, 700);
    device.horizontal = plainOrientation(700, 400);
    // The device is only handed to the list widget here. It joins the stored devices in
    // commitEdit, when `isNew` is set.
    this.#customList.addNewItem(this.#devices.custom().length, device);
  }

  renderItem(device: EmulatedDevice, isCustom: boolean): Element {
    const label = CheckboxLabel.create(device.title, device.show(), undefined, 'show-device');
    label.classList.add('devices-list-item');
    label.checkboxElement.addEventListener('change', () => {
      device.setShow(label.checkboxElement.checked);
      // The flag has to be set before saving and cleared after it. It holds back only update
      // events that are dispatched before the save call returns.
      this.#isMuted = true;
      // Custom and standard devices are saved separately, so the row has to know which of the two
      // it belongs to.
      if (isCustom) {
        this.#devices.saveCustomDevices();
      } else {
        this.#devices.saveStandardDevices();
      }
      this.#isMuted = false;
    });
    return label;
  }

  removeItemRequested(device: EmulatedDevice): void {
    this.#devices.removeCustomDevice(device);
  }

  beginEdit(device: EmulatedDevice): Editor<EmulatedDevice> {
    // Built on the first edit and kept. Since the controls still hold the values of the previous
    // device, each of them has to be overwritten below.
    this.#editing ??= createEditor();
    const {editor, hints} = this.#editing;
    editor.control('title').value = device.title;
    // Zero becomes an empty field instead of "0", so a new device, whose ratio is 0, starts with a
    // blank ratio.
    editor.control('width').value = String(device.vertical.width || '');
    editor.control('height').value = String(device.vertical.height || '');
    editor.control('scale').value = String(device.deviceScaleFactor || '');
    editor.control('user-agent').value = device.userAgent;
    editor.control('ua-type').value = uaTypeOf(device);
    // The form keeps values that a record lacks. Without the reset it would show hints of the device edited before.
    hints.reset();
    // Null metadata becomes undefined, because only undefined triggers the default record in the
    // setter. The flags are left out, so the form shows neither its mobile checkbox nor its update
    // button here.
    hints.value = {metaData: device.userAgentMetadata ?? undefined};
    return editor;
  }

  /**
   * Writes the fields into the device object itself, then stores it. The inputs are read as they
   * are, so validation has to happen before this call.
   */
  commitEdit(device: EmulatedDevice, editor: Editor<EmulatedDevice>, isNew: boolean): void {
    // An empty field gives 0, since Number('') is 0. That is the same value that beginEdit shows
    // as empty.
    const [width, height, ratio] = ['width', 'height', 'scale'].map(name => Number(editor.control(name).value));
    const type = editor.control('ua-type').value as UAType;
    device.title = editor.control('title').value.trim();
    // Only the sizes are replaced; whatever else an orientation holds is kept by the spread. The
    // horizontal size swaps the two numbers: 360 by 640 is stored there as 640 by 360.
    device.vertical = {...device.vertical, width, height};
    device.horizontal = {...device.horizontal, width: height, height: width};
    device.deviceScaleFactor = ratio;
    device.userAgent = editor.control('user-agent').value;
    // Modes that the device had before are dropped in favour of one plain mode for each
    // orientation.
    device.modes = [plainMode(Vertical), plainMode(Horizontal)];
    // The select stores one type, which is split into two independent capabilities here. A type
    // that is neither mobile nor touch leaves the array empty.
    device.capabilities = [...(isMobileType(type) ? ['mobile'] : []), ...(isTouchType(type) ? ['touch'] : [])];
    // `mobile` comes last so that the chosen type wins over the value in the form, whose own
    // checkbox is hidden in this editor. The spread makes a new object, so the device does not
    // share its record with the form.
    device.userAgentMetadata = {...this.#editing!.hints.value.metaData, mobile: isMobileType(type)};
    // An existing device was changed in place above, so saving is enough; adding it again would be
    // wrong for it.
    if (isNew) {
      this.#devices.addCustomDevice(device);
    } else {
      this.#devices.saveCustomDevices();
    }
    this.#addButton.scrollIntoView({block: 'nearest'});
    this.#addButton.focus();
    ARIAUtils.setLabel(this.#announcement, i18nString(UIStrings.deviceAddedOrUpdated, {PH1: device.title}));
  }
}

/**
 * Builds the controls once, without any device values. The names given to the controls are the
 * keys by which beginEdit and commitEdit find them, so they have to change together.
 */
function createEditor(): {editor: Editor<EmulatedDevice>; hints: UserAgentClientHintsForm} {
  const editor = new Editor<EmulatedDevice>();
  const content = editor.contentElement();
  const valid = () => ({valid: true});
  // Validators here look only at the text; the wrapper drops the device and the index that the
  // editor passes along.
  const input = (name: string, title: string, validate: (text: string) => ValidatorResult) =>
    editor.createInput(name, 'text', i18nString(title), (_device, _index, {value}) => validate(value));
  const addRow = (...controls: HTMLElement[]) => content.createChild('div', 'devices-edit-row').append(...controls);

  content.createChild('b').textContent = i18nString(UIStrings.device);
  const name = input('title', UIStrings.deviceName, validateName);
  name.id = 'custom-device-name-field';
  addRow(name);
  const width = input('width', UIStrings.width, DeviceModeModel.widthValidator);
  const height = input('height', UIStrings.height, DeviceModeModel.heightValidator);
  const ratio = input('scale', UIStrings.devicePixelRatio, DeviceModeModel.scaleValidator);
  ratio.classList.add('fixed');
  addRow(width, height, ratio);

  content.createChild('b').textContent = i18nString(UIStrings.userAgentString);
  const userAgent = input('user-agent', UIStrings.userAgentString, valid);
  const type = editor.createSelect('ua-type', UA_TYPES, valid, i18nString(UIStrings.userAgentType));
  type.classList.add('fixed');
  addRow(userAgent, type);

  // The form is checked as one control: the first hint that cannot be written as a header string
  // makes it invalid.
  const hints = editor.createCustomControl('ua-metadata', UserAgentClientHintsForm, (_device, _index, form) =>
    form.validate(),
  );
  // The form draws nothing in its constructor. Assigning empty data renders it with blank fields.
  hints.value = {};
  // The form reports edits with its own event, so the editor has to be told to validate again.
  hints.addEventListener('clienthintschange', () => editor.requestValidation());
  content.append(hints);
  return {editor, hints};
}

/**
 * Spaces around the name do not count, which matches commitEdit, where the title is trimmed before
 * it is stored.
 */
function validateName(text: string): ValidatorResult {
  const {length} = text.trim();
  // The limit itself is already too long: a name of MaxDeviceNameLength characters is refused, one
  // character less is accepted.
  if (length >= MaxDeviceNameLength) {
    return {valid: false, errorMessage: i18nString(UIStrings.nameTooLong, {PH1: MaxDeviceNameLength})};
  }
  return length ? {valid: true} : {valid: false, errorMessage: i18nString(UIStrings.nameCannotBeEmpty)};
}

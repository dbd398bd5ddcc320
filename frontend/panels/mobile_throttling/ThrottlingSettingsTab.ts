/*
 * Shows the settings tab with the CPU calibration card and the editable list of custom network
 * profiles. The tab is the delegate of its list widget, which calls back to draw a row, to start
 * and commit an edit and to remove a profile. The stored setting is the single source of the list:
 * edits and removals write a new array to it, and its change listener redraws the rows. Profiles
 * hold throughput in bytes per second, while the editor shows and reads kbit/s, so values are
 * converted on the way in and out. A negative throughput stands for an empty field.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {type NetworkConditions, networkConditionsEqual, titleOf} from '#core/sdk/network/NetworkConditions.ts';
import {createAddButton, createColumns, ListSettingsTab} from '#panels/settings/ListSettingsTab.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Editor, ListWidget, type ListWidgetDelegate} from '#ui/legacy/lists/ListWidget.ts';
import {CPUThrottlingCard} from './CPUThrottlingCard.ts';
import styles from './throttlingSettingsTab.css?inline';

const UIStrings = {
  networkThrottlingProfiles: 'Network throttling profiles',
  addProfile: 'Add profile',
  dms: '{PH1} `ms`',
  dskbits: '{PH1} `kbit/s`',
  fsmbits: '{PH1} `Mbit/s`',
  on: 'On',
  off: 'Off',
  profileName: 'Profile Name',
  download: 'Download',
  upload: 'Upload',
  latency: 'Latency',
  packetLoss: 'Packet Loss',
  packetQueueLength: 'Packet Queue Length',
  packetReordering: 'Packet Reordering',
  optional: 'optional',
  packet: 'packet',
  invalidName: 'Profile Name characters length must be between 1 to {PH1} inclusive',
  invalidThroughput: '{PH1} must be a number between {PH2} `kbit/s` to {PH3} `kbit/s` inclusive',
  invalidLatency: 'Latency must be an integer between {PH1} `ms` to {PH2} `ms` inclusive',
  invalidPacketLoss: 'Packet Loss must be a number between {PH1} `%` to {PH2} `%` inclusive',
  invalidQueueLength: 'Packet Queue Length must be greater or equal to 0',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/ThrottlingSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * 1000 bits are 125 bytes.
 */
const BYTES_PER_KBIT = 125;
const MAX_TITLE_LENGTH = 49;
/**
 * In kbit/s, as it is compared with the typed text before the conversion to bytes.
 */
const MAX_THROUGHPUT = 10_000_000;
const MAX_LATENCY = 1_000_000;

/** Settings for calibrating the CPU presets and for custom network profiles. */
export class ThrottlingSettingsTab extends ListSettingsTab implements ListWidgetDelegate<NetworkConditions> {
  readonly #setting = moduleSetting<NetworkConditions[]>('custom-network-conditions');
  readonly #cpuCard = new CPUThrottlingCard();
  readonly #list = new ListWidget<NetworkConditions>(this, undefined, true);
  /**
   * Made at the first edit and then used for all later ones.
   */
  #editor?: Editor<NetworkConditions>;

  constructor() {
    super('throttling-conditions', styles);
    this.cards.append(this.#cpuCard.element);
    // The length is read at the click, so the new row goes after the profiles that exist by then.
    // The template's -1 makes the throughput fields start empty.
    const add = () =>
      this.#list.addNewItem(this.#setting.get().length, {
        title: '',
        download: -1,
        upload: -1,
        latency: 0,
        packetLoss: 0,
        packetReordering: false,
      });
    this.addListCard(i18nString(UIStrings.networkThrottlingProfiles), this.#list).append(
      createAddButton(i18nString(UIStrings.addProfile), 'network.add-conditions', add),
    );
    // The methods below never redraw the list after a change themselves; they set the setting and
    // leave the rest to this listener.
    this.#setting.addChangeListener(({data}) => this.#list.showItems(data));
  }

  override wasShown(): void {
    super.wasShown();
    this.#cpuCard.wasShown();
    this.#setting.followOtherWindows();
    // Starts from the stored profiles each time the tab appears.
    this.#list.showItems(this.#setting.get());
  }

  override willHide(): void {
    this.#cpuCard.willHide();
    super.willHide();
  }

  renderItem(profile: NetworkConditions): Element {
    // The defaults cover profiles that lack these optional values. The cells below have the same
    // order as the fields in createEditor().
    const {download, upload, latency, packetLoss = 0, packetQueueLength = 0, packetReordering} = profile;
    return createColumns([
      titleOf(profile),
      throughputText(download),
      throughputText(upload),
      i18nString(UIStrings.dms, {PH1: latency}),
      packetLoss < 0 ? '' : `${packetLoss}%`,
      String(packetQueueLength),
      i18nString(packetReordering ? UIStrings.on : UIStrings.off),
    ]);
  }

  removeItemRequested(profile: NetworkConditions): void {
    // Ends an edit, which would keep the old list in view.
    this.#list.clear();
    this.#replace(profile);
  }

  /** Another window may have changed the list while a profile was being edited here. */
  #replace(profile: NetworkConditions, ...edited: NetworkConditions[]): void {
    // Reads the setting afresh instead of relying on an index from the time when the edit began.
    // The first equal profile is replaced, or removed if there is no edited one. If none is equal,
    // as for a new profile, the index is the length, where nothing can be deleted: [A, B] becomes
    // [A, B, C]. toSpliced() returns a new array and leaves the stored one untouched.
    const profiles = this.#setting.get();
    const index = profiles.findIndex(other => networkConditionsEqual(other, profile));
    this.#setting.set(profiles.toSpliced(index < 0 ? profiles.length : index, 1, ...edited));
  }

  beginEdit(profile: NetworkConditions): Editor<NetworkConditions> {
    // The editor still holds the values of the previous edit, so every control has to be set
    // below, also to an empty value.
    this.#editor ??= createEditor();
    const editor = this.#editor;
    editor.control('title').value = titleOf(profile);
    for (const name of ['download', 'upload'] as const) {
      // Zero stays visible as "0", unlike in the fields below, because here an empty field means
      // -1. 1000 bytes per second are shown as "8".
      editor.control(name).value = profile[name] < 0 ? '' : String(profile[name] / BYTES_PER_KBIT);
    }
    for (const name of ['latency', 'packetLoss', 'packetQueueLength'] as const) {
      // Zero and undefined both become an empty field, which commitEdit() reads as 0 again.
      editor.control(name).value = String(profile[name] || '');
    }
    (editor.control('packetReordering') as HTMLInputElement).checked = Boolean(profile.packetReordering);
    return editor;
  }

  commitEdit(profile: NetworkConditions, editor: Editor<NetworkConditions>, isNew: boolean): void {
    const text = (name: string) => editor.control(name).value.trim();
    // Drops fractions of a kbit: "8.9" becomes 8 and is stored as 1000 bytes per second. The empty
    // text needs its own case, because Number('') is 0 and not -1. Text that isn't a number would
    // give NaN here; it is the validators in createEditor() that refuse it.
    const throughput = (name: string) => (text(name) ? Math.trunc(Number(text(name))) * BYTES_PER_KBIT : -1);
    const edited = {
      title: text('title'),
      download: throughput('download'),
      upload: throughput('upload'),
      latency: Number(text('latency')),
      packetLoss: Number(text('packetLoss')),
      packetQueueLength: Number(text('packetQueueLength')),
      packetReordering: (editor.control('packetReordering') as HTMLInputElement).checked,
    };
    // This must happen before the list changes, because the menus replace active conditions that are missing in it.
    const manager = MultitargetNetworkManager.instance();
    // If the edited profile is the one in force, its new values take effect at once. The blank
    // template of a new profile is never compared.
    if (!isNew && networkConditionsEqual(profile, manager.networkConditions())) {
      manager.setNetworkConditions(edited);
    }
    this.#replace(profile, edited);
  }
}

/**
 * Shows 1000 bytes per second as 8 kbit/s, 187500 as 1.5 Mbit/s and 1562500 as 12 Mbit/s, since
 * from 10000 kbit/s on the decimals are cut off. Negative values give an empty cell.
 */
function throughputText(bytesPerSecond: number): string {
  const kbits = bytesPerSecond / BYTES_PER_KBIT;
  if (kbits < 1000) {
    return kbits < 0 ? '' : i18nString(UIStrings.dskbits, {PH1: kbits});
  }
  return i18nString(UIStrings.fsmbits, {PH1: kbits < 10000 ? (kbits / 1000).toFixed(1) : Math.trunc(kbits / 1000)});
}

function createEditor(): Editor<NetworkConditions> {
  const editor = new Editor<NetworkConditions>();
  const labels: string[] = [];
  const controls: HTMLElement[] = [];
  const add = (
    name: string,
    type: string,
    label: string,
    placeholder: string,
    isValid: (text: string) => boolean,
    errorMessage?: string,
  ) => {
    // The validator judges the trimmed text alone, not the profile or its index. commitEdit()
    // trims in the same way, so what is checked is what gets stored.
    const input = editor.createInput(name, type, placeholder, (_profile, _index, {value}) =>
      isValid(value.trim()) ? {valid: true} : {valid: false, errorMessage},
    );
    ARIAUtils.setLabel(input, i18nString(label));
    labels.push(i18nString(label));
    const cell = document.createElement('div');
    cell.append(input);
    // Only the number fields have a placeholder, and they are optional.
    if (placeholder) {
      cell.createChild('div', 'optional').textContent = i18nString(UIStrings.optional);
      ARIAUtils.setDescription(input, i18nString(UIStrings.optional));
    }
    controls.push(cell);
  };
  // Number('') is 0, so an empty optional field passes. Text such as "abc" becomes NaN, which
  // fails both comparisons.
  const upTo = (max: number) => (text: string) => Number(text) >= 0 && Number(text) <= max;

  // The empty placeholder also leaves out the "optional" mark, which fits a field that must have 1
  // to 49 characters.
  add(
    'title',
    'text',
    UIStrings.profileName,
    '',
    ({length}) => length > 0 && length <= MAX_TITLE_LENGTH,
    i18nString(UIStrings.invalidName, {PH1: MAX_TITLE_LENGTH}),
  );
  for (const name of ['download', 'upload'] as const) {
    add(
      name,
      'text',
      UIStrings[name],
      'kbit/s',
      upTo(MAX_THROUGHPUT),
      i18nString(UIStrings.invalidThroughput, {PH1: i18nString(UIStrings[name]), PH2: 0, PH3: MAX_THROUGHPUT}),
    );
  }
  add(
    'latency',
    'text',
    UIStrings.latency,
    'ms',
    text => upTo(MAX_LATENCY)(text) && Number.isInteger(Number(text)),
    i18nString(UIStrings.invalidLatency, {PH1: 0, PH2: MAX_LATENCY}),
  );
  add(
    'packetLoss',
    'text',
    UIStrings.packetLoss,
    'percent',
    upTo(100),
    i18nString(UIStrings.invalidPacketLoss, {PH1: 0, PH2: 100}),
  );
  // The limit admits every finite number from 0 up, but not "Infinity".
  add(
    'packetQueueLength',
    'text',
    UIStrings.packetQueueLength,
    i18nString(UIStrings.packet),
    upTo(Number.MAX_VALUE),
    i18nString(UIStrings.invalidQueueLength),
  );
  add('packetReordering', 'checkbox', UIStrings.packetReordering, '', () => true);
  // Each call of add() extends both arrays, so a label and its control have the same position in
  // their columns.
  editor.contentElement().append(createColumns(labels), createColumns(controls));
  return editor;
}

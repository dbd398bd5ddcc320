import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {BinaryResourceViewFactory} from '#ui/legacy/components/source_frame/BinaryResourceViewFactory.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import styles from './binaryResourceView.css?inline';

const UIStrings = {
  copiedAsBase: 'Copied as Base64',
  hexViewer: 'Hex Viewer',
  copiedAsHex: 'Copied as Hex',
  copiedAsUtf: 'Copied as UTF-8',
  binaryViewType: 'Binary view type',
  copyToClipboard: 'Copy to clipboard',
  copyAsBase: 'Copy as Base64',
  copyAsHex: 'Copy as Hex',
  copyAsUtf: 'Copy as UTF-8',
} as const;
const str_ = i18n.registerUIStrings('panels/network/BinaryResourceView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const COPIED_MESSAGE_MS = 2000;

/** One representation of the bytes. */
export class BinaryViewObject {
  readonly type: string;
  readonly label: string;
  readonly copiedMessage: string;
  /** The text to copy. */
  readonly content: () => string;
  readonly createViewFn: () => Widget;
  view: Widget | null = null;

  constructor(type: string, label: string, copiedMessage: string, createViewFn: () => Widget, content: () => string) {
    this.type = type;
    this.label = label;
    this.copiedMessage = copiedMessage;
    this.createViewFn = createViewFn;
    this.content = content;
  }

  getView(): Widget {
    this.view ??= this.createViewFn();
    return this.view;
  }
}

/** Shows bytes as Base64, as hex, or decoded as UTF-8. All these views use the last chosen representation. */
export class BinaryResourceView extends VBox {
  readonly #factory: BinaryResourceViewFactory;
  readonly #forms: readonly BinaryViewObject[];
  readonly #typeSetting: Setting<string>;
  readonly #toolbar = new Toolbar();
  readonly #typeComboBox: ToolbarComboBox;
  readonly #copiedText = new ToolbarText();
  #fadeOutTimer = 0;
  #lastView: Widget | null = null;

  constructor(content: StreamingContentData, contentUrl: string, resourceType: ResourceType) {
    super();
    this.registerRequiredCSS(styles);
    const factory = new BinaryResourceViewFactory(content, contentUrl, resourceType);
    this.#factory = factory;
    this.#forms = [
      new BinaryViewObject(
        'base64',
        i18n.lockedString('Base64'),
        i18nString(UIStrings.copiedAsBase),
        () => factory.createBase64View(),
        () => factory.base64(),
      ),
      new BinaryViewObject(
        'hex',
        i18nString(UIStrings.hexViewer),
        i18nString(UIStrings.copiedAsHex),
        () => factory.createHexView(),
        () => factory.hex(),
      ),
      new BinaryViewObject(
        'utf8',
        i18n.lockedString('UTF-8'),
        i18nString(UIStrings.copiedAsUtf),
        () => factory.createUtf8View(),
        () => factory.utf8(),
      ),
    ];
    this.#typeSetting = Settings.instance().createSetting('binary-view-type', 'hex');

    this.#toolbar.className = 'binary-view-toolbar';
    this.#typeComboBox = new ToolbarComboBox(() => this.binaryViewTypeChanged(), i18nString(UIStrings.binaryViewType));
    for (const {label, type} of this.#forms) {
      this.#typeComboBox.createOption(label, type);
    }
    this.#toolbar.appendToolbarItem(this.#typeComboBox);
    const copyButton = new ToolbarButton(i18nString(UIStrings.copyToClipboard), 'copy');
    copyButton.addEventListener('Click', () => this.copySelectedViewToClipboard());
    this.#toolbar.appendToolbarItem(copyButton);
    this.#copiedText.element.classList.add('binary-view-copied-text');
    this.#toolbar.appendToolbarItem(this.#copiedText);
    this.element.append(this.#toolbar);
    this.updateView();
  }

  getCurrentViewObject(): BinaryViewObject | null {
    const type = this.#typeSetting.get();
    const form = this.#forms.find(other => other.type === type);
    console.assert(
      Boolean(form),
      `No binary view found for binary view type found in setting 'binary-view-type': ${type}`,
    );
    return form ?? null;
  }

  override wasShown(): void {
    super.wasShown();
    this.updateView();
  }

  copySelectedViewToClipboard(): void {
    const form = this.getCurrentViewObject();
    if (!form) {
      return;
    }
    void InspectorFrontendHostInstance.copyText(form.content());
    const {classList} = this.#copiedText.element;
    this.#copiedText.setText(form.copiedMessage);
    classList.remove('fadeout');
    window.clearTimeout(this.#fadeOutTimer);
    this.#fadeOutTimer = window.setTimeout(() => classList.add('fadeout'), COPIED_MESSAGE_MS);
  }

  updateView(): void {
    const form = this.getCurrentViewObject();
    const view = form?.getView();
    if (!form || !view || view === this.#lastView) {
      return;
    }
    this.#lastView?.detach();
    this.#lastView = view;
    view.show(this.element, this.#toolbar);
    (this.#typeComboBox.element as HTMLSelectElement).value = form.type;
  }

  binaryViewTypeChanged(): void {
    const type = this.#typeComboBox.selectedOption()?.value;
    if (type && type !== this.#typeSetting.get()) {
      this.#typeSetting.set(type);
      this.updateView();
    }
  }

  /** For the context menus of other views of the bytes. */
  addCopyToContextMenu(contextMenu: ContextMenu, submenuTitle: string): void {
    const section = contextMenu.clipboardSection().appendSubMenuItem(submenuTitle, false, 'copy').footerSection();
    const append = (label: string, content: () => string, jslogContext: string) =>
      section.appendItem(i18nString(label), () => void InspectorFrontendHostInstance.copyText(content()), {
        jslogContext,
      });
    append(UIStrings.copyAsBase, () => this.#factory.base64(), 'copy-as-base');
    append(UIStrings.copyAsHex, () => this.#factory.hex(), 'copy-as-hex');
    append(UIStrings.copyAsUtf, () => this.#factory.utf8(), 'copy-as-utf');
  }
}

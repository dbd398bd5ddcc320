import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {createCustomSetting} from '#ui/legacy/controls/SettingsUI.ts';
import {createOption} from '#ui/legacy/controls/UIUtils.ts';

const UIStrings = {
  auto: 'auto',
  linkHandling: 'Link handling:',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/LinkHandlerSettingUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Opens a place in a resource somewhere else; the line counts from 0. */
export type LinkHandler = (contentProvider: ContentProvider, lineNumber: number) => void;

/** By their titles, in the order of registration. */
export const linkHandlers = new Map<string, LinkHandler>();

/** The title of the handler that a click on a link runs. */
export function linkHandlerSetting(): Setting<string> {
  return Settings.instance().createSetting('open-link-handler', i18nString(UIStrings.auto), 'Global');
}

export function registerLinkHandler(title: string, handler: LinkHandler): void {
  linkHandlers.set(title, handler);
  LinkHandlerSettingUI.instance().update();
}

export function unregisterLinkHandler(title: string): void {
  linkHandlers.delete(title);
  LinkHandlerSettingUI.instance().update();
}

let instance: LinkHandlerSettingUI | undefined;

/** Lets the user choose among the registered handlers. */
export class LinkHandlerSettingUI {
  readonly #select = document.createElement('select');
  readonly #element = createCustomSetting(i18nString(UIStrings.linkHandling), this.#select);

  private constructor() {
    this.#select.addEventListener('change', () => linkHandlerSetting().set(this.#select.value));
    this.update();
  }

  static instance({forceNew = false} = {}): LinkHandlerSettingUI {
    if (!instance || forceNew) {
      instance = new LinkHandlerSettingUI();
    }
    return instance;
  }

  update(): void {
    this.#select.replaceChildren(
      ...[i18nString(UIStrings.auto), ...linkHandlers.keys()].map(title => createOption(title)),
    );
    this.#select.value = linkHandlerSetting().get();
    if (this.#select.selectedIndex === -1) {
      // The chosen handler is not registered now. The setting is kept in case it returns.
      this.#select.selectedIndex = 0;
    }
    this.#select.disabled = !linkHandlers.size;
  }

  settingElement(): HTMLElement {
    return this.#element;
  }
}

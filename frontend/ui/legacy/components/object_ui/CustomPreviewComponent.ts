/*
 * Hosts the custom view of an object in a shadow root and offers a context menu for leaving it.
 * The section inside does the rendering and loads the body. Switching replaces that section with
 * the standard view in the same place, so the outer element remains valid for whoever has inserted
 * it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {CustomPreviewSection, type StandardViews} from './CustomPreviewSection.ts';
import customPreviewStyles from './customPreviewComponent.css?inline';

const UIStrings = {
  showAsJavascriptObject: 'Show as JavaScript object',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/CustomPreviewComponent', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** An object as the app's own formatter shows it. The user can switch to the standard view, but not back. */
export class CustomPreviewComponent {
  readonly object: RemoteObject;
  readonly element = document.createElement('span');
  /**
   * Null once the standard view has taken over. The other methods use this to tell which view is
   * showing.
   */
  customPreviewSection: CustomPreviewSection | null;
  readonly #standardViews: StandardViews;

  constructor(object: RemoteObject, standardViews: StandardViews) {
    this.object = object;
    this.#standardViews = standardViews;
    this.customPreviewSection = new CustomPreviewSection(object, standardViews);
    this.element.className = 'source-code';
    const shadowRoot = createShadowRootWithCoreStyles(this.element, {cssFile: customPreviewStyles});
    this.element.addEventListener('contextmenu', event => this.contextMenuEventFired(event));
    shadowRoot.append(this.customPreviewSection.element());
  }

  expandIfPossible(): void {
    // A body that was loaded before is left alone, so one that the user has collapsed stays
    // collapsed.
    if (this.customPreviewSection && !this.customPreviewSection.cachedContent) {
      void this.customPreviewSection.loadBody();
    }
  }

  contextMenuEventFired(event: Event): void {
    const contextMenu = new ContextMenu(event);
    // After the switch there is nothing left to leave, so only the items for the object itself
    // remain.
    if (this.customPreviewSection) {
      contextMenu.revealSection().appendItem(i18nString(UIStrings.showAsJavascriptObject), () => this.disassemble(), {
        jslogContext: 'show-as-javascript-object',
      });
    }
    contextMenu.appendApplicableItems(this.object);
    void contextMenu.show();
  }

  disassemble(): void {
    // The section is replaced while it is still known, and only then forgotten. A second call does
    // nothing and doesn't even build another view.
    this.customPreviewSection?.element().replaceWith(this.#standardViews.presentation(this.object));
    this.customPreviewSection = null;
  }
}

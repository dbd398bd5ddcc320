/*
 * Adds the manifest row to the sidebar, with a child row for each fixed section of the manifest
 * view. The parent creates the view and shares it with the children, so showing any of these rows
 * opens the same view. A click, Enter or Space also scrolls to the row's part and announces that
 * to screen readers.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Section} from '#ui/legacy/views/ReportView.ts';
import {AppManifestView} from './AppManifestView.ts';

const UIStrings = {
  scrolledToS: 'Scrolled to {PH1}',
  manifest: 'Manifest',
  invokeManifest: 'Manifest: Invoke to scroll to the top of manifest',
  invokeSection: '{PH1}: Invoke to scroll to this section in manifest',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/AppManifestTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Unlike a native button, a list item fires no click for Enter or Space, so both keys are handled
 * here.
 */
function onInvoke(element: HTMLElement, listener: () => void): void {
  element.addEventListener('click', listener);
  element.addEventListener('keydown', event => (event.key === 'Enter' || event.key === ' ') && listener());
}

function scrollTo(element: HTMLElement, title: string): void {
  element.scrollIntoView();
  ARIAUtils.alert(i18nString(UIStrings.scrolledToS, {PH1: title}));
}

/** Looks into shadow roots too. */
function firstControl(root: ParentNode): HTMLElement | undefined {
  // Goes in document order. An element that matches wins over its own shadow content, and a shadow
  // root is searched before the host's light children.
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    const control = element.matches('input, select, button, [tabindex="0"]')
      ? element
      : element.shadowRoot && firstControl(element.shadowRoot);
    if (control) {
      return control;
    }
  }
  return undefined;
}

export class AppManifestTreeElement extends SidebarItemTreeElement {
  readonly #view = new AppManifestView();

  constructor(panel: SidebarHost) {
    super(panel, i18nString(UIStrings.manifest), true, 'manifest', 'document');
    ARIAUtils.setLabel(this.listItemElement, i18nString(UIStrings.invokeManifest));
    onInvoke(this.listItemElement, () => scrollTo(this.#view.getManifestElement(), this.tooltip));
    // Sent with every rendering, so the row gains and loses its expander as pages change.
    this.#view.addEventListener('ManifestDetected', ({data}) => this.setExpandable(data));
    // These sections exist as soon as the view does, so the rows can be made before a manifest is
    // loaded.
    for (const section of this.#view.getStaticSections()) {
      this.appendChild(new ManifestChildTreeElement(panel, this.#view, section));
    }
  }

  override get itemURL(): string {
    return 'manifest://';
  }

  protected override showContent(): void {
    this.showView(this.#view, 'app-manifest');
  }
}

/** Leads to one section of the manifest view. */
export class ManifestChildTreeElement extends SidebarItemTreeElement {
  readonly #view: AppManifestView;

  constructor(panel: SidebarHost, view: AppManifestView, section: Section) {
    const title = section.title();
    super(panel, title, false, section.jslogContext ?? '', 'document');
    this.#view = view;
    ARIAUtils.setLabel(this.listItemElement, i18nString(UIStrings.invokeSection, {PH1: title}));
    onInvoke(this.listItemElement, () => scrollTo(section.getTitleElement(), title));
    this.listItemElement.addEventListener('keydown', event => {
      // Shift+Tab and sections without a control keep the usual focus order. The control is looked
      // up at each key press, because the section's content changes with the manifest.
      const control = event.key === 'Tab' && !event.shiftKey && firstControl(section.getFieldElement());
      if (control) {
        control.focus();
        // Keeps the browser from moving the focus once more, on from the control that just got it.
        event.consume(true);
      }
    });
  }

  override get itemURL(): string {
    return `manifest://${this.titleAsText()}`;
  }

  protected override showContent(): void {
    this.showView(this.#view);
  }
}

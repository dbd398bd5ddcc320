/*
 * Lists the origins whose cookies can be opened in the sidebar. Frames are handed in one at a
 * time, and a map from origin to element makes sure that each origin gets a single entry. An entry
 * remembers its target and origin and passes them to the panel when it is opened or cleared. The
 * map and the tree have to change together, as the map alone decides whether an origin is added.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import * as RelatedIssue from '#models/issues_manager/RelatedIssue.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';

const UIStrings = {
  localFiles: 'Local Files',
  cookiesUsedByFramesFrom: 'Cookies used by frames from {PH1}',
  thirdPartyPhaseout: 'Cookies from {PH1} may have been blocked due to third-party cookie phaseout.',
  clear: 'Clear',
  cookies: 'Cookies',
  noCookiesSet: 'No cookies set',
  description: 'On this page you can view, add, edit, and delete cookies.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cookies/CookieListTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class CookieTreeElement extends SidebarItemTreeElement {
  readonly #target: Target;
  readonly #origin: string;

  constructor(panel: SidebarHost, frame: ResourceTreeFrame, url: ParsedURL) {
    const origin = url.securityOrigin();
    // A URL without an origin is labelled "Local Files".
    super(panel, origin || i18nString(UIStrings.localFiles), false, 'cookies-for-frame', 'cookie');
    this.#target = frame.resourceTreeModel().target();
    this.#origin = origin;
    this.tooltip = i18nString(UIStrings.cookiesUsedByFramesFrom, {PH1: origin});
    // Runs after the ordinary tooltip is set, since the warning replaces it along with the icon.
    if (RelatedIssue.hasThirdPartyPhaseoutCookieIssueForDomain(url.host)) {
      this.setIcon('warning-filled', 'warn-icon');
      this.tooltip = i18nString(UIStrings.thirdPartyPhaseout, {PH1: origin});
    }
    this.setMenuItem(i18nString(UIStrings.clear), 'clear', () => panel.clearCookies(this.#target, origin));
  }

  override get itemURL(): string {
    return `cookies://${this.#origin}`;
  }

  cookieDomain(): string {
    return this.#origin;
  }

  protected override showContent(): void {
    this.resourcesPanel.showCookies(this.#target, this.#origin);
    userMetrics.panelShown('cookies');
  }
}

/** The "Cookies" category, with an element for each origin of the page's frames. */
export class CookieListTreeElement extends SidebarCategoryTreeElement {
  readonly #elements = new Map<string, CookieTreeElement>();

  constructor(panel: SidebarHost) {
    super(panel, {
      name: i18nString(UIStrings.cookies),
      key: 'cookies',
      emptyHeadline: i18nString(UIStrings.noCookiesSet),
      description: i18nString(UIStrings.description),
      link: webDocumentation('HTTP/Guides/Cookies'),
      icon: 'cookie',
    });
  }

  addCookieDocument(frame: ResourceTreeFrame): void {
    // A frame that failed to load is listed under the URL it could not reach, not under that of
    // the error page.
    const url = ParsedURL.fromString(frame.unreachableUrl() || frame.url);
    // Two frames at different paths of one origin share the element made for the first, which also
    // keeps the first frame's target. URLs that can't be parsed and other schemes, such as
    // `data:`, get no entry.
    if (url && ['http', 'https', 'file'].includes(url.scheme) && !this.#elements.has(url.securityOrigin())) {
      const element = new CookieTreeElement(this.resourcesPanel, frame, url);
      this.#elements.set(url.securityOrigin(), element);
      this.appendChild(element);
    }
  }

  /** The entry of the given origin stays, and with it what is being edited there. */
  reset(keptOrigin?: string): void {
    // Without an argument every entry goes, because no origin equals undefined. Deleting the
    // current entry while iterating over a `Map` is well defined. If it stayed in the map,
    // `addCookieDocument` would not add that origin again.
    for (const [origin, element] of this.#elements) {
      if (origin !== keptOrigin) {
        element.remove();
        this.#elements.delete(origin);
      }
    }
  }
}

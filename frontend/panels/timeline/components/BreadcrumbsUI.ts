/*
 * Draws the chain of breadcrumbs as a strip of buttons and reports what the user picks. It leaves
 * the chain alone: a click or a menu item dispatches a BreadcrumbActivatedEvent, and the strip
 * changes when data is assigned again, which schedules a render.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import type {Breadcrumb} from '#models/trace/types/File.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import '#ui/components/icon_button/Icon.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {flattenBreadcrumbs} from './Breadcrumbs.ts';
import styles from './breadcrumbsUI.css?inline';

const UIStrings = {
  fullRange: 'Full range ({PH1})',
  activateBreadcrumb: 'Activate breadcrumb',
  removeChildBreadcrumbs: 'Remove child breadcrumbs',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/BreadcrumbsUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * It doesn't bubble, so a listener has to sit on the strip element itself.
 */
export class BreadcrumbActivatedEvent extends Event {
  static readonly eventName = 'breadcrumbactivated';
  readonly breadcrumb: Breadcrumb;
  /**
   * True from the menu item that removes the children; undefined when a breadcrumb is just
   * activated.
   */
  readonly childBreadcrumbsRemoved?: boolean;

  constructor(breadcrumb: Breadcrumb, childBreadcrumbsRemoved?: boolean) {
    super(BreadcrumbActivatedEvent.eventName);
    this.breadcrumb = breadcrumb;
    this.childBreadcrumbsRemoved = childBreadcrumbsRemoved;
  }
}

export interface BreadcrumbsUIData {
  initialBreadcrumb: Breadcrumb;
  activeBreadcrumb: Breadcrumb;
}

/** The strip of breadcrumbs over the minimap. It appears with the second one, and then stays so that nothing jumps. */
export class BreadcrumbsUI extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: BreadcrumbsUIData | null = null;
  #isShown = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data(data: BreadcrumbsUIData) {
    this.#data = data;
    // The chain can be changed in place, so this renders even when the same objects are assigned
    // again.
    void scheduleRender(this, this.#render);
  }

  #showMenu(event: MouseEvent, crumb: Breadcrumb): void {
    const menu = new ContextMenu(event);
    const section = menu.defaultSection();
    section.appendItem(i18nString(UIStrings.activateBreadcrumb), () =>
      this.dispatchEvent(new BreadcrumbActivatedEvent(crumb)),
    );
    section.appendItem(i18nString(UIStrings.removeChildBreadcrumbs), () =>
      this.dispatchEvent(new BreadcrumbActivatedEvent(crumb, true)),
    );
    void menu.show();
  }

  #renderCrumb(crumb: Breadcrumb, index: number): TemplateResult {
    // The range is in microseconds: 1,500,000 becomes 1500 ms before it is formatted.
    const duration = preciseMillisToString(crumb.window.range / 1000, 2);
    // The active breadcrumb is found by identity, so activeBreadcrumb must be an object from the
    // chain itself; a copy with the same window would highlight nothing. The first button is
    // labelled as the full range, and an arrow follows each one that has a child.
    return html`<button
        class="breadcrumb ${crumb === this.#data?.activeBreadcrumb ? 'active-breadcrumb' : ''}"
        jslog=${VisualLogging.item('timeline.breadcrumb-select').track({click: true})}
        @click=${() => this.dispatchEvent(new BreadcrumbActivatedEvent(crumb))}
        @contextmenu=${(event: MouseEvent) => this.#showMenu(event, crumb)}
      >${index ? duration : i18nString(UIStrings.fullRange, {PH1: duration})}</button>
      ${crumb.child ? html`<rorezuvu-icon name="chevron-right"></rorezuvu-icon>` : nothing}`;
  }

  readonly #render = (): void => {
    const crumbs = this.#data ? flattenBreadcrumbs(this.#data.initialBreadcrumb) : [];
    this.#isShown ||= crumbs.length > 1;
    render(
      html`<div class="breadcrumbs" ?hidden=${!this.#isShown} jslog=${VisualLogging.section('breadcrumbs')}>
        ${crumbs.map((crumb, index) => this.#renderCrumb(crumb, index))}
      </div>`,
      this.#shadow,
    );
    if (crumbs.length > 1) {
      const strip = this.#shadow.querySelector('.breadcrumbs')!;
      // This has to follow the render, since scrollWidth depends on the buttons just drawn. The
      // value exceeds the largest possible offset and the browser clamps it, so the strip ends up
      // scrolled to its end with the narrowest window in view.
      strip.scrollLeft = strip.scrollWidth;
    }
  };
}

customElements.define('rorezuvu-breadcrumbs-ui', BreadcrumbsUI);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-breadcrumbs-ui': BreadcrumbsUI;
  }
  interface HTMLElementEventMap {
    breadcrumbactivated: BreadcrumbActivatedEvent;
  }
}

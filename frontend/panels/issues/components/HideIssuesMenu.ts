/*
 * Shows a button with vertical dots that opens a context menu with a single item. The owner's
 * label and action are stored when `data` is set and read only when the button is pressed, so the
 * menu offers the latest pair. The click and the pressing keys are kept from the surrounding tree
 * row, which would otherwise fold or unfold as well.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {html, render} from '#ui/lit/lit.ts';

const UIStrings = {
  tooltipTitle: 'Hide issues',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/components/HideIssuesMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface HideIssuesMenuData {
  menuItemLabel: string;
  menuItemAction: () => void;
}

/** A button whose menu has the one item that hides or unhides the issues of its row. */
export class HideIssuesMenu extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: HideIssuesMenuData = {menuItemLabel: '', menuItemAction: () => {}};

  set data(data: HideIssuesMenuData) {
    this.#data = data;
    // The `host` option makes Lit call `onMenuOpen` with this element as `this`, which the method
    // needs to reach `#data`.
    render(
      html`<rorezuvu-button
        class="hide-issues-menu-btn"
        .title=${i18nString(UIStrings.tooltipTitle)}
        .iconName=${'dots-vertical'}
        .variant=${'icon'}
        .jslogContext=${'hide-issues'}
        @click=${this.onMenuOpen}
        @keydown=${keepFromTree}
      ></rorezuvu-button>`,
      this.#shadow,
      {host: this},
    );
  }

  onMenuOpen(event: Event): void {
    event.stopPropagation();
    // Placing the menu at the element's lower left corner works for the keyboard too, where there
    // is no pointer position.
    const {left, bottom} = this.getBoundingClientRect();
    const menu = new ContextMenu(event, {x: left, y: bottom});
    const {menuItemLabel, menuItemAction} = this.#data;
    menu.headerSection().appendItem(menuItemLabel, menuItemAction, {jslogContext: 'toggle-similar-issues'});
    void menu.show();
  }
}

/** For a control within a row: the keys that press it must not also fold the row. */
export function keepFromTree(event: KeyboardEvent): void {
  // Other keys, such as the arrows, still reach the tree.
  if (event.key === 'Enter' || event.key === ' ') {
    event.stopPropagation();
  }
}

customElements.define('rorezuvu-hide-issues-menu', HideIssuesMenu);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-hide-issues-menu': HideIssuesMenu;
  }
}

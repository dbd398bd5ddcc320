/*
 * Wraps the menu components in plain data: callers describe grouped choices, each with its own
 * callback, and get a template. No selection is kept here; the caller marks the selected choice at
 * each rendering.
 */
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/menus/SelectMenu.ts';
import '#ui/components/menus/Menu.ts';
import type {SelectMenuItemSelectedEvent} from '#ui/components/menus/SelectMenu.ts';
import {html, type TemplateResult} from '#ui/lit/lit.ts';

export interface MenuChoice {
  label: string;
  jslogContext: string;
  selected?: boolean;
  disabled?: boolean;
  /**
   * Called when the user picks this entry. It has to apply the choice itself.
   */
  choose(): void;
}

/**
 * The id doubles as the logging context of the menu, and the label is the text on its button.
 */
export interface MenuOptions {
  id: string;
  label: string;
  title: string;
  disabled?: boolean;
}

/** A drop-down menu of choices in named groups. */
export function selectMenu(
  {id, label, title, disabled = false}: MenuOptions,
  groups: Array<[name: string, choices: MenuChoice[]]>,
): TemplateResult {
  // The whole choice is the item's value, so the selection event hands it back and its `choose`
  // can be called without a lookup. In the groups below, an empty name puts the choices directly
  // into the menu.
  const item = (choice: MenuChoice) => html`<rorezuvu-menu-item .value=${choice} .selected=${choice.selected ?? false}
    .disabled=${choice.disabled ?? false} title=${choice.label}
    jslog=${VisualLogging.item(choice.jslogContext).track({click: true})}>${choice.label}</rorezuvu-menu-item>`;
  return html`<rorezuvu-select-menu id=${id} title=${title} .buttonTitle=${label} .jslogContext=${id} .disabled=${disabled}
    .showDivider=${true} .showArrow=${true} .sideButton=${false} .showSelectedItem=${true}
    @selectmenuselected=${(event: SelectMenuItemSelectedEvent) => (event.itemValue as MenuChoice).choose()}>
    ${groups.map(([name, choices]) => (name ? html`<rorezuvu-menu-group .name=${name} title=${name}>${choices.map(item)}</rorezuvu-menu-group>` : choices.map(item)))}
  </rorezuvu-select-menu>`;
}

export function hintButton(title: string): TemplateResult {
  return html`<rorezuvu-button .data=${{variant: 'icon', iconName: 'info', title}}></rorezuvu-button>`;
}

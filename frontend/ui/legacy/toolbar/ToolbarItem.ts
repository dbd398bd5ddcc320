import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {Toolbar} from './Toolbar.ts';

/** One element of a toolbar with its title, visibility and enabled state. */
// biome-ignore lint/suspicious/noExplicitAny: an item of any events is an item
export class ToolbarItem<Events = any, E extends HTMLElement = HTMLElement> extends ObjectWrapper<Events> {
  readonly element: E;
  toolbar: Toolbar | null = null;
  /** The item's own state; it works only while its toolbar is enabled too. */
  enabled = true;
  #isVisible = true;
  #title = '';

  constructor(element: E) {
    super();
    this.element = element;
  }

  /** With an action, the tooltip names its keys too. */
  setTitle(title: string, actionId?: string): void {
    if (this.#title === title) {
      return;
    }
    this.#title = title;
    ARIAUtils.setLabel(this.element, title);
    if (actionId) {
      Tooltip.installWithActionBinding(this.element, title, actionId);
    } else {
      Tooltip.install(this.element, title);
    }
  }

  setEnabled(enabled: boolean): void {
    if (this.enabled !== enabled) {
      this.enabled = enabled;
      this.applyEnabledState(enabled && (this.toolbar?.isEnabled() ?? true));
    }
  }

  applyEnabledState(enabled: boolean): void {
    (this.element as HTMLElement & {disabled?: boolean}).disabled = !enabled;
  }

  visible(): boolean {
    return this.#isVisible;
  }

  setVisible(visible: boolean): void {
    if (this.#isVisible === visible) {
      return;
    }
    this.#isVisible = visible;
    this.element.classList.toggle('hidden', !visible);
    if (!(this instanceof ToolbarSeparator)) {
      this.toolbar?.hideSeparatorDupes();
    }
  }

  setCompactLayout(_compact: boolean): void {}
}

export interface CompactLayoutEvents {
  CompactLayoutUpdated: boolean;
}

/** An item whose owner draws it smaller when the toolbar is short of room. */
export class ToolbarItemWithCompactLayout extends ToolbarItem<CompactLayoutEvents> {
  override setCompactLayout(compact: boolean): void {
    this.dispatchEventToListeners('CompactLayoutUpdated', compact);
  }
}

export class ToolbarText extends ToolbarItem {
  constructor(text = '') {
    const element = document.createElement('div');
    element.className = 'toolbar-text';
    super(element);
    this.setText(text);
  }

  text(): string {
    return this.element.textContent ?? '';
  }

  setText(text: string): void {
    this.element.textContent = text;
  }
}

/** A thin line, or a spacer that takes all free room. */
export class ToolbarSeparator extends ToolbarItem {
  constructor(spacer = false) {
    const element = document.createElement('div');
    element.className = spacer ? 'toolbar-spacer' : 'toolbar-divider';
    super(element);
  }
}

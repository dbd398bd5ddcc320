import {isExtendedKebabCase, toKebabCase} from '#core/platform/StringUtilities.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {revealView} from './ViewLocation.ts';

/** Anything that a view location can show as a tab or as an expandable section. */
export interface View {
  viewId(): string;
  title(): string;
  isCloseable(): boolean;
  /** Such a view has a tab only while it was asked for. */
  isTransient(): boolean;
  isPreviewFeature(): boolean;
  iconName(): string | undefined;
  /** What stands above the widget; none for an empty list. */
  toolbarItems(): Promise<ToolbarItem[]>;
  widget(): Promise<Widget>;
  /** Its tab was closed. */
  disposeView(): void | Promise<void>;
}

/** A widget that is its own view. */
export class SimpleView extends VBox implements View {
  readonly #title: string;
  readonly #viewId: string;

  constructor(title: string, useShadowDom?: boolean, viewId?: string) {
    super(useShadowDom);
    if (viewId && !isExtendedKebabCase(viewId)) {
      throw new Error(`Invalid view ID '${viewId}'`);
    }
    this.#title = title;
    this.#viewId = viewId || toKebabCase(title);
  }

  viewId(): string {
    return this.#viewId;
  }

  title(): string {
    return this.#title;
  }

  isCloseable(): boolean {
    return false;
  }

  isTransient(): boolean {
    return false;
  }

  isPreviewFeature(): boolean {
    return false;
  }

  iconName(): string | undefined {
    return undefined;
  }

  async toolbarItems(): Promise<ToolbarItem[]> {
    return [];
  }

  async widget(): Promise<Widget> {
    return this;
  }

  disposeView(): void | Promise<void> {}

  /** Brings the view to the front in the location that holds it. */
  revealView(): Promise<void> {
    return revealView(this);
  }
}

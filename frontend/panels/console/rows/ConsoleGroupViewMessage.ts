/*
 * Holds whether a console group is collapsed and shows it as a triangle in the title row. Clicks
 * and arrow keys lead to `setCollapsed`, which changes the icon and calls `#onToggle`. The rows
 * inside are not touched here. The base class rebuilds the row and its counter, so the overrides
 * of those methods call `#placeIcon` afterwards to put the one icon back.
 */
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import type {RequestResolver} from '#models/logs/RequestResolver.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ConsoleViewMessage} from './ConsoleViewMessage.ts';
import type {ResizeListener} from './SelectableParts.ts';

/** The title row of a group, which expands and collapses the rows inside. */
export class ConsoleGroupViewMessage extends ConsoleViewMessage {
  readonly #onToggle: () => void;
  #collapsed: boolean;
  /**
   * Null while the row has no elements. `toMessageElement` also takes it as the sign that the
   * click listener is still to be added.
   */
  #expandGroupIcon: Icon | null = null;
  #groupEnd: ConsoleViewMessage | null = null;

  constructor(
    message: ConsoleMessage,
    requestResolver: RequestResolver,
    issueResolver: IssueResolver,
    onToggle: () => void,
    onResize: ResizeListener,
  ) {
    super(message, requestResolver, issueResolver, onResize);
    console.assert(message.isGroupStartMessage(), 'Only the start of a group has a title');
    this.#collapsed = message.type === 'startGroupCollapsed';
    this.#onToggle = onToggle;
  }

  /**
   * Also works without elements, since the icon gets its name from the state when it is created.
   * `#onToggle` is called even if the state stays the same.
   */
  setCollapsed(collapsed: boolean): void {
    this.#collapsed = collapsed;
    if (this.#expandGroupIcon) {
      this.#expandGroupIcon.name = this.#iconName();
    }
    this.#onToggle();
  }

  collapsed(): boolean {
    return this.#collapsed;
  }

  /** Whether this group or an enclosing one is collapsed. */
  messagesHidden(): boolean {
    // An open group inside a collapsed one returns true, because the question is passed up through
    // the enclosing groups.
    return this.#collapsed || Boolean(this.consoleGroup()?.messagesHidden());
  }

  setGroupEnd(row: ConsoleViewMessage): void {
    if (row.consoleMessage().type !== 'endGroup') {
      throw new Error('Invalid console message as group end');
    }
    if (this.#groupEnd) {
      throw new Error('Console group already has an end');
    }
    this.#groupEnd = row;
  }

  groupEnd(): ConsoleViewMessage | null {
    return this.#groupEnd;
  }

  override toMessageElement(): HTMLElement {
    const element = super.toMessageElement();
    // The base has already called `updateMessageElement`, but without an icon `#placeIcon` did
    // nothing then. So the new icon is placed here.
    if (!this.#expandGroupIcon) {
      this.#expandGroupIcon = Icon.create(this.#iconName(), 'expand-group-icon');
      this.contentElement().tabIndex = -1;
      this.#placeIcon();
      element.addEventListener('click', () => this.setCollapsed(!this.#collapsed));
    }
    return element;
  }

  override dispose(): void {
    super.dispose();
    this.#expandGroupIcon = null;
  }

  override updateMessageElement(): void {
    // This empties the row element, and the icon goes with the old wrapper.
    super.updateMessageElement();
    this.#placeIcon();
  }

  override setRepeatCount(count: number): void {
    // With a count of 1 the counter is removed together with the icon inside it, which then moves
    // in front of the content.
    super.setRepeatCount(count);
    this.#placeIcon();
  }

  override showRepeatCountElement(): void {
    super.showRepeatCountElement();
    this.#placeIcon();
  }

  override maybeHandleOnKeyDown(event: KeyboardEvent): boolean {
    const isToggle = (event.key === 'ArrowLeft' && !this.#collapsed) || (event.key === 'ArrowRight' && this.#collapsed);
    // An index of -1 means that no part inside the row is focused. Otherwise the arrow keys belong
    // to that part and go to the base class.
    if (isToggle && this.selectableChildren.focusedIndex() === -1) {
      this.setCollapsed(!this.#collapsed);
      return true;
    }
    return super.maybeHandleOnKeyDown(event);
  }

  #iconName(): string {
    return this.#collapsed ? 'triangle-right' : 'triangle-down';
  }

  /** In a group of similar messages, the icon is inside the counter. */
  #placeIcon(): void {
    if (!this.#expandGroupIcon) {
      return;
    }
    if (this.repeatCountElement) {
      // The icon must come first, since the base writes the number into the counter's last child.
      this.repeatCountElement.prepend(this.#expandGroupIcon);
    } else {
      this.getContentElement()?.before(this.#expandGroupIcon);
    }
  }
}

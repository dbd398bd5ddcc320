/*
 * Marks the element of a command's result with a class of its own and, at level "info", puts an
 * icon in front.
 */
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** The value of a command, or what it threw. */
export class ConsoleCommandResult extends ConsoleViewMessage {
  override contentElement(): HTMLElement {
    const element = super.contentElement();
    // The class also records that this was done, so repeated calls for the same element don't add
    // a second icon.
    if (!element.classList.contains('console-user-command-result')) {
      element.classList.add('console-user-command-result');
      if (this.message.level === 'info') {
        const icon = new Icon();
        icon.data = {iconName: 'chevron-left-dot', color: 'var(--icon-default)', width: '16px', height: '16px'};
        icon.classList.add('command-result-icon');
        element.prepend(icon);
      }
    }
    return element;
  }
}

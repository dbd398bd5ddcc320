/*
 * Extends the base row with an icon and, for an app that runs no scripts, a note behind the value.
 * The note is added to the elements and to the text for filters and searches, so both must stay
 * alike.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ConsoleViewMessage} from './ConsoleViewMessage.ts';
import type {RowContext} from './RowContext.ts';

const UIStrings = {
  notRun: '(not run: the workbench runs no code in this app)',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleCommandResult', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The value of a command, or what it threw. */
export class ConsoleCommandResult extends ConsoleViewMessage {
  override contentElement(): HTMLElement {
    const element = super.contentElement();
    // The base returns the same element on repeated calls. The class shows that it is already
    // prepared, or else each call would add another icon.
    if (!element.classList.contains('console-user-command-result')) {
      element.classList.add('console-user-command-result');
      // Errors and warnings already have the icon of their level.
      if (this.message.level === 'info') {
        const icon = new Icon();
        icon.data = {iconName: 'chevron-left-dot', color: 'var(--icon-default)', width: '16px', height: '16px'};
        icon.classList.add('command-result-icon');
        element.prepend(icon);
      }
    }
    return element;
  }

  override buildMessage(): HTMLElement {
    const element = super.buildMessage();
    element.append(this.#note());
    return element;
  }

  /**
   * The base counts matches in this text while the row has no elements, so a note missing here
   * would not be found.
   */
  protected override textBehind(row: RowContext): string {
    return this.#note() + super.textBehind(row);
  }

  /** Running a command announces its script. An app which only reports answers every command with undefined. */
  #note(): string {
    return this.message.runtimeModel()?.debuggerModel().runsNoScripts() ? ` ${i18nString(UIStrings.notRun)}` : '';
  }
}

/*
 * Builds the row of a command as an icon and plain text at once, and highlights shorter commands
 * later. It replaces the content of the base class without calling it, so it registers the element
 * and updates timestamp and search itself.
 */
import {replaceControlCharacters} from '#core/platform/StringUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ConsoleViewMessage, registerRow} from './ConsoleViewMessage.ts';

/** Longer commands are not highlighted. */
const MAX_HIGHLIGHTED_LENGTH = 10_000;

/** What the developer typed into the prompt. */
export class ConsoleCommand extends ConsoleViewMessage {
  override contentElement(): HTMLElement {
    const existing = this.getContentElement();
    if (existing) {
      return existing;
    }
    const element = document.createElement('div');
    element.className = 'console-user-command';
    // Comes before the two updates at the end, which do nothing while the row has no content
    // element.
    this.setContentElement(element);
    registerRow(element, this);

    const icon = new Icon();
    icon.data = {iconName: 'chevron-right', color: 'var(--icon-default)', width: '16px', height: '16px'};
    icon.classList.add('command-result-icon');
    const command = document.createElement('span');
    command.className = 'source-code';
    command.textContent = this.textOf();
    element.append(icon, command);

    // A text of 9,999 characters is highlighted, one of 10,000 is not.
    if (this.text.length < MAX_HIGHLIGHTED_LENGTH) {
      void this.#highlight(command);
    }
    this.updateTimestamp();
    this.updateSearch();
    return element;
  }

  protected override textOf(): string {
    return replaceControlCharacters(this.text);
  }

  async #highlight(command: HTMLElement): Promise<void> {
    const {highlightNode} = await import('#ui/components/code_highlighter/CodeHighlighter.ts');
    await highlightNode(command, 'text/javascript');
    // Highlighting changes the nodes in which matches were marked. If the row was disposed of
    // meanwhile, this does nothing.
    this.updateSearch();
  }
}

import {Card} from '#ui/components/cards/Card.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ListWidget} from '#ui/legacy/lists/ListWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './listSettingsTab.css?inline';
import settingsStyles from './settingsScreen.css?inline';

/** A tab of the settings screen whose cards hold lists that the user edits. */
export abstract class ListSettingsTab extends VBox {
  protected readonly cards: HTMLElement;
  readonly #styles: string[];

  /** The style sheet applies to the tab and its lists. */
  protected constructor(jslogContext: string, ownStyles: string) {
    super(true);
    this.#styles = [styles, ownStyles];
    this.registerRequiredCSS(settingsStyles, ...this.#styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane(jslogContext)}`);
    this.cards = this.contentElement
      .createChild('div', 'settings-card-container-wrapper')
      .createChild('div', 'settings-card-container');
  }

  /** Returns the card's content, for what is to follow the list. */
  protected addListCard<T>(heading: string, list: ListWidget<T>): HTMLElement {
    const card = new Card();
    card.heading = heading;
    this.cards.append(card);
    const content = card.createChild('div');
    list.element.classList.add('settings-list');
    list.registerRequiredCSS(...this.#styles);
    list.show(content);
    return content;
  }
}

export function createAddButton(label: string, jslogContext: string, add: () => void): HTMLElement {
  return createTextButton(label, add, {className: 'add-button', icon: 'plus', jslogContext});
}

/** A row of a list's table, or of its editor. A text that is cut shows whole as a tooltip. */
export function createColumns(cells: ReadonlyArray<string | Node>): HTMLElement {
  const row = document.createElement('div');
  row.className = 'columns';
  row.role = 'row';
  for (const content of cells) {
    const cell = row.createChild('div', 'cell');
    cell.role = 'cell';
    cell.append(content);
    if (typeof content === 'string') {
      Tooltip.install(cell, content);
    }
  }
  return row;
}

import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {Card} from '#ui/components/cards/Card.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

/** A tab of the settings screen that shows its settings on cards. */
export abstract class SettingsCardTab<T> extends VBox {
  protected readonly containerElement: HTMLElement;
  /** The control of each thing that can be set here. */
  protected readonly controls = new Map<T, HTMLElement>();

  protected constructor(id: string) {
    super();
    this.element.classList.add('settings-tab-container');
    this.element.id = id;
    this.containerElement = this.contentElement
      .createChild('div', 'settings-card-container-wrapper')
      .createChild('div');
  }

  /** Draws the eye to the object's control, if the tab has one. */
  highlightObject(object: T): void {
    const control = this.controls.get(object);
    if (control) {
      PanelUtils.highlightElement(control);
    }
  }

  protected addCard(heading: string, rows: Iterable<Node>): Card {
    const card = new Card();
    card.heading = heading;
    card.append(...rows);
    this.containerElement.append(card);
    return card;
  }
}

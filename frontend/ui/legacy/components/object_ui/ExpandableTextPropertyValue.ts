/*
 * Shows the beginning of a long text in a given element, followed by one button for the rest and
 * one for copying. The constructor builds all of this at once and picks the kind of placeholder by
 * the length of the text; the buttons and the context menu then lead to the same two methods. What
 * a placeholder hides is also kept in a map shared by the whole module, so that other code holding
 * just the DOM node can read it.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {countWtf8Bytes} from '#core/platform/StringUtilities.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ObjectPropertyValue} from './ObjectPropertyValue.ts';

const UIStrings = {
  showMoreS: 'Show more ({PH1})',
  longTextWasTruncatedS: 'long text was truncated ({PH1})',
  copy: 'Copy',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/ExpandableTextPropertyValue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Weak keys let an entry go together with its placeholder, so nothing has to delete it when the
 * text is expanded or the row is dropped.
 */
const collapsedTexts = new WeakMap<Node, string>();

/** The hidden rest of a long text, if the node is its placeholder. */
export function collapsedTextOf(node: Node): string | undefined {
  return collapsedTexts.get(node);
}

/** A long text of which only the beginning is shown, until more is asked for. */
export class ExpandableTextPropertyValue extends ObjectPropertyValue {
  readonly text: string;
  readonly maxLength: number;
  /**
   * The limit is exclusive: a text of exactly 10,000,000 characters can't be expanded. As a field
   * initializer it is set right after super() returns, which the constructor needs when it calls
   * #isDisplayable().
   */
  readonly maxDisplayableTextLength = 10_000_000;
  /** Shows the rest; null once that was done. */
  expandElement: HTMLElement | null;
  readonly expandElementText: string;
  readonly copyButtonText = i18nString(UIStrings.copy);

  constructor(element: HTMLElement, text: string, maxLength: number) {
    super(element);
    this.text = text;
    this.maxLength = maxLength;

    const container = element.createChild('span');
    const beginning = text.slice(0, maxLength);
    container.textContent = beginning;
    Tooltip.install(container, `${beginning}\u2026`);

    // The size is that of the whole text in bytes, not of the hidden part.
    const size = {PH1: bytesToString(countWtf8Bytes(text))};
    if (this.#isDisplayable()) {
      this.expandElementText = i18nString(UIStrings.showMoreS, size);
      this.expandElement = createButton(this.expandElementText, 'expand', () => this.expandText());
    } else {
      this.expandElementText = i18nString(UIStrings.longTextWasTruncatedS, size);
      this.expandElement = document.createElement('span');
      this.expandElement.className = 'undisplayable-text';
      // The label goes into a data attribute, as for the buttons, so the textContent of the
      // container stays the bare beginning.
      this.expandElement.dataset['text'] = this.expandElementText;
    }
    // Recorded for both kinds of placeholder, so the rest can be read even where it is too long to
    // be shown.
    collapsedTexts.set(this.expandElement, text.slice(maxLength));
    container.append(
      this.expandElement,
      createButton(this.copyButtonText, 'copy', () => this.copyText()),
    );
  }

  #isDisplayable(): boolean {
    return this.text.length < this.maxDisplayableTextLength;
  }

  override appendApplicableItems(_event: Event, contextMenu: ContextMenu, _object: RemoteObject): void {
    const section = contextMenu.clipboardSection();
    // Once the text is expanded the element is null and the item is left out; copying is offered
    // in either case.
    if (this.#isDisplayable() && this.expandElement) {
      section.appendItem(this.expandElementText, () => this.expandText(), {jslogContext: 'show-more'});
    }
    section.appendItem(this.copyButtonText, () => this.copyText(), {jslogContext: 'copy'});
  }

  expandText(): void {
    if (this.expandElement && this.#isDisplayable()) {
      // The rest goes in before the placeholder is removed, because before() does nothing on a
      // node without a parent. Setting the field to null then makes a second call harmless,
      // whether it comes from the button or from the menu.
      this.expandElement.before(this.text.slice(this.maxLength));
      this.expandElement.remove();
      this.expandElement = null;
    }
  }

  copyText(): void {
    void InspectorFrontendHostInstance.copyText(this.text);
  }
}

/** The style sheet draws the label, so that it doesn't become part of the surrounding text. */
function createButton(text: string, jslogContext: string, onClick: () => void): HTMLElement {
  const button = document.createElement('button');
  button.className = 'expandable-inline-button';
  button.dataset['text'] = text;
  button.setAttribute('jslog', `${VisualLogging.action(jslogContext).track({click: true})}`);
  button.addEventListener('click', event => {
    event.consume();
    onClick();
  });
  return button;
}

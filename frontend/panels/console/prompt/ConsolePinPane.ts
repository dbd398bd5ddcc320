/*
 * Keeps a set of pins in step with their elements and with a stored list, and evaluates them in
 * repeated rounds. `addPin` and `removePin` change the set, the DOM and the setting together, and
 * the constructor restores stored expressions through `addPin` as well. `doUpdate` asks for its
 * own successor, so the rounds go on by themselves until the pane is hidden or has no pins.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import {ConsolePin} from './ConsolePin.ts';
import styles from './consolePinPane.css?inline';

const UIStrings = {
  removeExpression: 'Remove expression',
  removeAllExpressions: 'Remove all expressions',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsolePinPane', UIStrings);
/**
 * Binds the string table, so that callers pass just the string they want.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The least time between two evaluations of the expressions, in milliseconds. */
const UPDATE_INTERVAL = 250;
/** The next round doesn't wait longer than this for a slow expression, in milliseconds. */
const LONGEST_PASS = 1000;

/** The live expressions above the messages. Their values are updated while they are visible. */
export class ConsolePinPane extends ThrottledWidget {
  readonly liveExpressionButton: ToolbarButton;
  readonly focusOut: () => void;
  /** In order of creation. */
  readonly pins = new Set<ConsolePin>();
  readonly pinsSetting = Settings.instance().createListSetting<string>('console-pins', 'string', 'Local');

  /**
   * The button gets the focus when the last expression is removed. `focusOut` is called when the focus leaves an
   * expression.
   */
  constructor(liveExpressionButton: ToolbarButton, focusOut: () => void) {
    super(true, UPDATE_INTERVAL);
    this.liveExpressionButton = liveExpressionButton;
    this.focusOut = focusOut;
    this.registerRequiredCSS(objectValueStyles, styles);
    this.contentElement.classList.add('console-pins', 'monospace');
    this.contentElement.addEventListener('contextmenu', event => void this.#showContextMenu(event));
    // The list is read once, before the loop. This matters because `addPin` saves as it goes: with
    // two stored expressions, the first save passes a list of one.
    for (const expression of this.pinsSetting.get()) {
      this.addPin(expression);
    }
  }

  /**
   * The pin must be in the set before `savePins`, which writes what the set holds, and in the DOM
   * before it can take the focus. Adding the same expression twice gives two pins, since the set
   * compares pins and not texts.
   */
  addPin(expression: string, userGesture = false): void {
    const pin = new ConsolePin(expression, this, this.focusOut);
    this.contentElement.append(pin.element);
    this.pins.add(pin);
    this.savePins();
    if (userGesture) {
      pin.focus();
    }
    this.update();
  }

  removePin(pin: ConsolePin): void {
    const pins = [...this.pins];
    const index = pins.indexOf(pin);
    // Must be found before the pin leaves the set. The next pin is preferred, then the previous
    // one; for a sole pin both are undefined and the button gets the focus.
    const neighbour = pins[index + 1] ?? pins[index - 1];
    this.pins.delete(pin);
    pin.element.remove();
    pin.dispose();
    this.savePins();
    (neighbour ?? this.liveExpressionButton).focus();
  }

  removeAllPins(): void {
    // Goes through a copy because `removePin` changes the set. The focus passes from pin to pin
    // until the last removal hands it to the button.
    for (const pin of [...this.pins]) {
      this.removePin(pin);
    }
  }

  override willHide(): void {
    super.willHide();
    for (const pin of this.pins) {
      pin.setHovered(false);
    }
  }

  /**
   * Stores the expressions as the pins hold them at this moment, so a pin whose expression changes
   * later needs another call.
   */
  savePins(): void {
    this.pinsSetting.set(Array.from(this.pins, pin => pin.expression));
  }

  override async doUpdate(): Promise<void> {
    // Returning before `update` ends the chain of rounds. A later `addPin` starts it again.
    if (!this.pins.size || !this.isShowing()) {
      return;
    }
    // Schedules the next round only when this one has ended.
    this.update();
    const {promise: timeIsUp, resolve} = Promise.withResolvers<void>();
    const timer = window.setTimeout(resolve, LONGEST_PASS);
    // The round ends when all previews are done or after 1000 ms, whichever comes first. A slow
    // evaluation is not cancelled by this; the pane just stops waiting for it.
    await Promise.race([Promise.all(Array.from(this.pins, pin => pin.updatePreview())), timeIsUp]);
    window.clearTimeout(timer);
  }

  async #showContextMenu(event: MouseEvent): Promise<void> {
    const menu = new ContextMenu(event);
    const pinElement = (event.target as Element).closest('.console-pin');
    // `closest` gives null for a click beside the pins. That matches no element, so the menu then
    // offers just the removal of all expressions.
    const pin = [...this.pins].find(({element}) => element === pinElement);
    if (pin) {
      menu.editSection().appendItem(i18nString(UIStrings.removeExpression), () => this.removePin(pin), {
        jslogContext: 'remove-expression',
      });
      pin.appendToContextMenu(menu);
    }
    menu.editSection().appendItem(i18nString(UIStrings.removeAllExpressions), () => this.removeAllPins(), {
      jslogContext: 'remove-all-expressions',
    });
    await menu.show();
  }
}

/*
 * Builds the context menu for one mouse event in the Console and shows it. Items about a row are
 * derived from the element under the pointer, its message and the network log, while commands on
 * the whole Console call back through the handlers, so the code needs no access to the view
 * itself. A click in the prompt takes a short way out before any of these items is added.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {clickedText} from './format/ParameterFormatter.ts';
import {CurrentConsoleRow} from './forward/CurrentConsoleRow.ts';
import {type ConsoleViewMessage, getMessageForElement} from './rows/ConsoleViewMessage.ts';

const UIStrings = {
  /** @example {index.js} PH1 */
  hideMessagesFromS: 'Hide messages from {PH1}',
  copyConsole: 'Copy console',
  saveAs: 'Save as...',
  copyVisibleStyledSelection: 'Copy visible styled selection',
  replayXhr: 'Replay XHR',
} as const;
const str_ = i18n.registerUIStrings('panels/console/consoleMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ConsoleMenuHandlers {
  /** The prompt's menu has no items of the Console. */
  isInPrompt: boolean;
  /**
   * Receives the address as the message holds it, not the shortened name that the menu item shows.
   */
  hideMessagesFrom(url: string): void;
  copyConsole(): void;
  saveConsole(): void;
  /** Missing while nothing is selected. */
  copySelectionWithStyles?: () => void;
}

/** Shows the context menu of the Console and of the row under the pointer. */
export async function showConsoleMenu(event: MouseEvent, handlers: ConsoleMenuHandlers): Promise<void> {
  const menu = new ContextMenu(event);
  // The menu is still shown here, just without the Console's additions.
  if (handlers.isInPrompt) {
    await menu.show();
    return;
  }
  // A click beside the rows finds no wrapper. The items for a row are then skipped, but the
  // general commands below are still added.
  const wrapper = (event.target as Node).enclosingNodeOrSelfWithClass('console-message-wrapper');
  const row = wrapper && getMessageForElement(wrapper);
  if (row) {
    // The explain action is appended by its id alone and is not handed the row, so the row is
    // published in `Context` first.
    Context.instance().setFlavor(CurrentConsoleRow, row);
    if (!wrapper.classList.contains('has-insight') && row.shouldShowInsights()) {
      menu.headerSection().appendAction(row.getExplainActionId(), undefined, true);
    }
    appendMessageItems(menu, row, handlers);
  }
  // Depends on the event rather than on the row, so it is checked even if no row was found.
  const text = clickedText(event);
  if (text) {
    menu.appendApplicableItems(text);
  }

  menu.defaultSection().appendAction('console.clear');
  menu.defaultSection().appendAction('console.clear.history');
  menu.saveSection().appendItem(i18nString(UIStrings.copyConsole), () => handlers.copyConsole(), {
    jslogContext: 'copy-console',
  });
  menu.saveSection().appendItem(i18nString(UIStrings.saveAs), () => handlers.saveConsole(), {jslogContext: 'save-as'});
  if (handlers.copySelectionWithStyles) {
    menu
      .clipboardSection()
      .appendItem(i18nString(UIStrings.copyVisibleStyledSelection), handlers.copySelectionWithStyles, {
        jslogContext: 'copy-visible-styled-selection',
      });
  }
  await menu.show();
}

function appendMessageItems(menu: ContextMenu, row: ConsoleViewMessage, handlers: ConsoleMenuHandlers): void {
  // A message without an address gets no item for hiding, and one without a known request gets
  // none for replaying. The two checks are independent.
  const message = row.consoleMessage();
  const {url} = message;
  // If the address cannot be parsed, its label comes from `displayNameForURL` instead.
  if (url) {
    menu.headerSection().appendItem(
      i18nString(UIStrings.hideMessagesFromS, {
        PH1: ParsedURL.fromString(url)?.displayName ?? displayNameForURL(url),
      }),
      () => handlers.hideMessagesFrom(url),
      {jslogContext: 'hide-messages-from'},
    );
  }
  const request = NetworkLog.requestForConsoleMessage(message);
  // The found request is kept by the callback, so the item replays exactly the one that was
  // checked here.
  if (request && NetworkManager.canReplayRequest(request)) {
    menu.debugSection().appendItem(i18nString(UIStrings.replayXhr), () => NetworkManager.replayRequest(request), {
      jslogContext: 'replay-xhr',
    });
  }
}

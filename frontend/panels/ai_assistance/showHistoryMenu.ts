/*
 * Builds and opens the menu of past conversations. The caller owns the list and supplies what
 * happens on opening and clearing; the menu itself changes no conversation.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Conversation} from '#models/ai_assistance/Conversation.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';

const UIStrings = {
  clearChatHistory: 'Clear local chats',
  noPastConversations: 'No past conversations',
} as const;
const str_ = i18n.registerUIStrings('panels/ai_assistance/showHistoryMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface HistoryMenuOptions {
  conversations: readonly Conversation[];
  current?: Conversation;
  open(conversation: Conversation): void;
  clear(): void;
}

/** Lists all conversations with a question, newest first, below the clicked button. */
export function showHistoryMenu(event: Event, {conversations, current, open, clear}: HistoryMenuOptions): void {
  const {left, bottom} = (event.target as Element).getBoundingClientRect();
  const menu = new ContextMenu(event, {useSoftMenu: true, x: left, y: bottom});
  // filter returns a new array, so reverse leaves the caller's list in its order, oldest first.
  const listed = conversations.filter(({isEmpty, title}) => !isEmpty && title).reverse();
  for (const conversation of listed) {
    // The filter above guarantees the title. The current conversation is recognized by identity,
    // and without one no entry is checked.
    menu.defaultSection().appendCheckboxItem(conversation.title!, () => open(conversation), {
      checked: conversation === current,
    });
  }
  if (!listed.length) {
    // Tells the user that the list is empty; it can't be chosen, and clearing is disabled in the
    // same case.
    menu.defaultSection().appendItem(i18nString(UIStrings.noPastConversations), () => {}, {disabled: true});
  }
  menu.footerSection().appendItem(i18nString(UIStrings.clearChatHistory), clear, {
    disabled: !listed.length,
    jslogContext: 'clear-local-chats',
  });
  void menu.show();
}

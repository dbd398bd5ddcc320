import * as i18n from '#core/i18n/i18n.ts';
import {type ActionDelegate, type KeyBinding, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {registerProvider} from './ProviderRegistration.ts';

const UIStrings = {
  openFile: 'Open file',
  runCommand: 'Run command',
  run: 'Run',
  command: 'Command',
  help: 'Help',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/quick_open-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The command menu and the file opener, with the two prefixes that need no panel. */
export function register(): void {
  registerProvider({
    prefix: '>',
    iconName: 'chevron-right',
    provider: async () => new (await import('./CommandMenuProvider.ts')).CommandMenuProvider(),
    helpTitle: i18nLazyString(UIStrings.runCommand),
    titlePrefix: i18nLazyString(UIStrings.run),
    titleSuggestion: i18nLazyString(UIStrings.command),
  });
  registerProvider({
    prefix: '?',
    iconName: 'help',
    provider: async () => new (await import('./HelpQuickOpen.ts')).HelpQuickOpen('help'),
    helpTitle: i18nLazyString(UIStrings.help),
    titlePrefix: i18nLazyString(UIStrings.help),
  });

  registerActionExtension({
    actionId: 'quick-open.show-command-menu',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.runCommand),
    loadActionDelegate: () =>
      loadWhileTyping(async () => new (await import('./CommandMenuProvider.ts')).ShowActionDelegate()),
    bindings: [...withCommandKey('Shift+P'), {shortcut: 'F1', keybindSets: ['vsCode']}],
  });
  registerActionExtension({
    actionId: 'quick-open.show',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.openFile),
    loadActionDelegate: () => loadWhileTyping(async () => new (await import('./QuickOpen.ts')).ShowActionDelegate()),
    order: 100,
    bindings: [...withCommandKey('P'), ...withCommandKey('O')],
  });
  registerItem({location: 'mainMenu/default', actionId: 'quick-open.show-command-menu'});
  registerItem({location: 'mainMenu/default', actionId: 'quick-open.show'});
}

/** What is typed before the dialog is there would otherwise reach the panel below it, where letters are shortcuts. */
async function loadWhileTyping(load: () => Promise<ActionDelegate>): Promise<ActionDelegate> {
  const replayKeys = holdKeys(document.documentElement, true);
  try {
    return await load();
  } finally {
    // Once the delegate has opened the dialog.
    setTimeout(replayKeys);
  }
}

function withCommandKey(keys: string): KeyBinding[] {
  const keybindSets = ['rorEzuvuDefault', 'vsCode'];
  return [
    {platform: 'windows,linux', shortcut: `Ctrl+${keys}`, keybindSets},
    {platform: 'mac', shortcut: `Meta+${keys}`, keybindSets},
  ];
}

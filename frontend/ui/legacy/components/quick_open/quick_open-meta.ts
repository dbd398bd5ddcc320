/*
 * Registers two query prefixes, two actions with their shortcuts and two entries of the main menu.
 * The classes that do the work are imported inside the functions handed over, so registering loads
 * none of them; each is fetched when its function is called. Since a quick open dialog reads the
 * providers when it is made, register() has to run before the first one opens.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type KeyBinding, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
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
/**
 * Gives functions instead of texts, as the fields of a registration require.
 */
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
  // Without a titleSuggestion, nothing grey follows the prompt when the query is just "?".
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
    loadActionDelegate: async () => new (await import('./CommandMenuProvider.ts')).ShowActionDelegate(),
    opensTextField: true,
    bindings: [...withCommandKey('Shift+P'), {shortcut: 'F1', keybindSets: ['vsCode']}],
  });
  // The delegate in QuickOpen.ts compares the id with this very string and returns false for
  // others, so both places must change together.
  registerActionExtension({
    actionId: 'quick-open.show',
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.openFile),
    loadActionDelegate: async () => new (await import('./QuickOpen.ts')).ShowActionDelegate(),
    opensTextField: true,
    order: 100,
    bindings: [...withCommandKey('P'), ...withCommandKey('O')],
  });
  registerItem({location: 'mainMenu/default', actionId: 'quick-open.show-command-menu'});
  registerItem({location: 'mainMenu/default', actionId: 'quick-open.show'});
}

/**
 * Makes one binding for each platform group: "P" becomes Ctrl+P on Windows and Linux, and Meta+P
 * on the Mac.
 */
function withCommandKey(keys: string): KeyBinding[] {
  const keybindSets = ['rorEzuvuDefault', 'vsCode'];
  return [
    {platform: 'windows,linux', shortcut: `Ctrl+${keys}`, keybindSets},
    {platform: 'mac', shortcut: `Meta+${keys}`, keybindSets},
  ];
}

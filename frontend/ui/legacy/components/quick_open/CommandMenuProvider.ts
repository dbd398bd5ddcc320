/*
 * Supplies the quick-open list with the commands that can be run at the moment. Attaching takes a
 * snapshot of the action registry and the command menu, merged and sorted; the item methods then
 * read that snapshot by index until detaching empties it. An index therefore means something only
 * between those two calls. Choosing an item runs its command, and the delegate at the end opens
 * the list with the ">" prefix.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import {characterScore} from '#models/text_utils/TextDiff.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {type Command, CommandMenu} from './CommandMenu.ts';
import {FilteredListWidget} from './FilteredListWidget.ts';
import {Provider} from './Provider.ts';
import {QuickOpenImpl} from './QuickOpen.ts';

const UIStrings = {
  noCommandsFound: 'No commands found',
  deprecated: '— deprecated',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/CommandMenuProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const CATEGORY_ICONS: Readonly<Record<string, string>> = {
  Appearance: 'palette',
  Console: 'terminal',
  Debugger: 'bug',
  Drawer: 'keyboard-full',
  Elements: 'code',
  Global: 'global',
  Grid: 'grid-on',
  Help: 'help',
  Mobile: 'devices',
  Navigation: 'refresh',
  Network: 'arrow-up-down',
  Panel: 'frame',
  Performance: 'performance',
  Persistence: 'override',
  Recorder: 'record-start',
  Rendering: 'tonality',
  Resources: 'bin',
  Screenshot: 'photo-camera',
  Settings: 'gear',
  Sources: 'label',
};

const SCORE_BONUS = {PANEL: 2, DRAWER: 1};

/** Every action, view and setting option that applies now. */
export class CommandMenuProvider extends Provider {
  #commands: Command[] = [];

  constructor() {
    super('command');
  }

  override attach(): void {
    const commands = ActionRegistry.instance()
      .availableActions()
      .filter(action => action.category() && action.title())
      .map(action => CommandMenu.createActionCommand({action}));
    // The NUL character keeps different pairs apart: "ab" with "c" and "a" with "bc" would
    // otherwise give the same name. Actions are entered first, so a menu command with the same
    // category and title as an action is left out.
    const listed = new Set(commands.map(({category, title}) => `${category}\0${title}`));
    for (const command of CommandMenu.instance().commands()) {
      const name = `${command.category}\0${command.title}`;
      if (command.available() && !listed.has(name)) {
        listed.add(name);
        commands.push(command);
      }
    }
    // Titles decide only within one category, where the first comparison gives 0.
    this.#commands = commands.sort((a, b) => compare(a.category, b.category) || compare(a.title, b.title));
  }

  override detach(): void {
    this.#commands = [];
  }

  override itemCount(): number {
    return this.#commands.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this.#commands[itemIndex].key;
  }

  override itemScoreAt(itemIndex: number, query: string): number {
    const {title, englishTitle, isPanelOrDrawer} = this.#commands[itemIndex];
    // Both the shown and the English title count, so a command can be found by either name. The
    // set avoids scoring the same text twice when the two are equal.
    const scores = [...new Set([title, englishTitle])].map(text =>
      characterScore(query.toLowerCase(), text.toLowerCase()),
    );
    // The better title wins before the bonus is added: scores of 3 and 5 give 5, which becomes 7
    // for a panel and 6 for a drawer.
    return Math.max(...scores) + (isPanelOrDrawer ? SCORE_BONUS[isPanelOrDrawer] : 0);
  }

  override renderItem(itemIndex: number, query: string, titleElement: Element, subtitleElement: Element): void {
    const command = this.#commands[itemIndex];
    const box = titleElement.parentElement!;
    const icon = new Icon();
    // The table is keyed by English names, so the lookup must not use the category that is
    // displayed.
    icon.name = CATEGORY_ICONS[command.englishCategory];
    // An icon without an image would be a filled square.
    icon.style.visibility = icon.name ? '' : 'hidden';
    box.before(icon);
    titleElement.textContent = command.title;
    // The marks are made inside the text just set, so setting the text afterwards would wipe them
    // out.
    FilteredListWidget.highlightRanges(titleElement, query, true);
    subtitleElement.textContent = command.shortcut;
    if (command.deprecationWarning) {
      const tag = box.createChild('span', 'deprecated-tag');
      tag.textContent = i18nString(UIStrings.deprecated);
      tag.title = command.deprecationWarning;
    }
    // The tag goes beside the box, not into it, so that it is a separate part of the row.
    box.parentElement!.createChild('span', 'tag').textContent = command.category;
  }

  override jslogContextAt(itemIndex: number): string {
    return this.#commands[itemIndex].jslogContext;
  }

  override selectItem(itemIndex: number | null): void {
    if (itemIndex !== null) {
      void this.#commands[itemIndex].execute();
      userMetrics.actionTaken(Action.SelectCommandFromCommandMenu);
    }
  }

  override notFoundText(): string {
    return i18nString(UIStrings.noCommandsFound);
  }
}

export class ShowActionDelegate implements ActionDelegate {
  handleAction(): boolean {
    InspectorFrontendHostInstance.bringToFront();
    QuickOpenImpl.show('>');
    return true;
  }
}

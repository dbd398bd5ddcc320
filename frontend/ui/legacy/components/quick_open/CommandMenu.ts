/*
 * Turns registered views, setting options and actions into uniform commands with a title, a search
 * key and a handler. View and setting commands are gathered once, when the menu is created; action
 * commands are built on request through the static factory. Each factory resolves the category in
 * the current language and in English and refuses an item without one. Running a command first
 * records its user action, if it has one, and then calls the handler, which shows the view,
 * executes the action or applies the setting.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {getLocalizedSettingsCategory} from '#core/common/settings/SettingRegistration.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {Action as UserAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {type Action, getLocalizedActionCategory} from '#ui/legacy/actions/ActionRegistration.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {
  getLocalizedViewLocationCategory,
  getRegisteredLocationResolvers,
  getRegisteredViewExtensions,
  type ViewLocationCategory,
} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  oneOrMoreSettingsHaveChanged: 'One or more settings have changed which requires a reload to take effect',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/CommandMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ISSUES_OPENED_FROM_COMMAND_MENU = 5;

export interface CommandOptions {
  category: string;
  title: string;
  /** Further words by which the command is found. */
  keys: string;
  shortcut: string;
  jslogContext: string;
  executeHandler: () => unknown;
  /**
   * Without it the command is always available.
   */
  availableHandler?: () => boolean;
  userActionCode?: number;
  deprecationWarning?: string;
  isPanelOrDrawer?: 'PANEL' | 'DRAWER';
  /** The category and the title in English, where the interface speaks another language. */
  englishCategory?: string;
  englishTitle?: string;
}

export class Command {
  readonly category: string;
  readonly title: string;
  readonly englishCategory: string;
  readonly englishTitle: string;
  readonly key: string;
  readonly shortcut: string;
  readonly jslogContext: string;
  readonly deprecationWarning?: string;
  readonly isPanelOrDrawer?: 'PANEL' | 'DRAWER';
  readonly #options: CommandOptions;

  constructor(options: CommandOptions) {
    this.#options = options;
    this.category = options.category;
    this.title = options.title;
    this.englishCategory = options.englishCategory ?? options.category;
    this.englishTitle = options.englishTitle ?? options.title;
    // The English words are added only if the title differs, so that a translated command is found
    // by both. With the title 'Öffnen' and the English title 'Open', the key ends in the English
    // category and 'Open'. The null characters keep the parts from running into each other.
    const english = this.englishTitle === this.title ? '' : `\0${this.englishCategory}\0${this.englishTitle}`;
    this.key = `${this.category}\0${this.title}\0${options.keys}${english}`;
    this.shortcut = options.shortcut;
    this.jslogContext = options.jslogContext;
    this.deprecationWarning = options.deprecationWarning;
    this.isPanelOrDrawer = options.isPanelOrDrawer;
  }

  /**
   * Asked anew on every call, as the answer may change during the life of a command.
   */
  available(): boolean {
    return this.#options.availableHandler?.() ?? true;
  }

  execute(): unknown {
    // A missing code and the code 0 both mean that nothing is recorded.
    if (this.#options.userActionCode) {
      userMetrics.actionTaken(this.#options.userActionCode);
    }
    return this.#options.executeHandler();
  }
}

let instance: CommandMenu | undefined;

/** The commands that show a view or change a setting. Actions come and go, so the provider adds those. */
export class CommandMenu {
  /**
   * Collected in the constructor, so views or settings registered later appear only after an
   * instance is forced anew.
   */
  readonly #commands = [...viewCommands(), ...settingCommands()];

  static instance({forceNew = false} = {}): CommandMenu {
    // Forcing replaces the shared instance; whoever kept the former one still holds its old list.
    if (!instance || forceNew) {
      instance = new CommandMenu();
    }
    return instance;
  }

  static createCommand(options: CommandOptions): Command {
    return new Command(options);
  }

  /**
   * Makes a command for one value of a setting, not for the setting as a whole. Throws if the
   * setting has no category, so callers filter those out beforehand.
   */
  static createSettingCommand<T>(setting: Setting<T>, title: string, value: T, englishTitle?: string): Command {
    const category = setting.category();
    if (!category) {
      throw new Error(`Creating '${title}' setting command failed. Setting has no category.`);
    }
    return new Command({
      ...categoryTexts(() => getLocalizedSettingsCategory(category)),
      title,
      englishTitle,
      keys: setting.tags() ?? '',
      shortcut: '',
      jslogContext: toKebabCase(`${setting.name}-${value}`),
      deprecationWarning: setting.deprecation?.warning,
      // Choosing the value already set would do nothing, so of an on and off pair only the one
      // that changes something is available.
      availableHandler: () => setting.get() !== value,
      executeHandler: () => applySetting(setting, value),
    });
  }

  static createActionCommand({action, userActionCode}: {action: Action; userActionCode?: number}): Command {
    const category = action.category();
    if (!category) {
      throw new Error(`Creating '${action.title()}' action command failed. Action has no category.`);
    }
    return new Command({
      ...categoryTexts(() => getLocalizedActionCategory(category)),
      title: action.title(),
      englishTitle: i18n.inEnglish(() => action.title()),
      keys: action.tags() ?? '',
      shortcut: ShortcutRegistry.instance().shortcutTitleForAction(action.id()) ?? '',
      jslogContext: action.id(),
      isPanelOrDrawer: category === 'DRAWER' ? category : undefined,
      userActionCode,
      executeHandler: () => action.execute(),
    });
  }

  static createRevealViewCommand(options: {
    id: string;
    title: string;
    englishTitle?: string;
    tags: string;
    category?: ViewLocationCategory;
    userActionCode?: number;
  }): Command {
    const {id, title, englishTitle, tags, category, userActionCode} = options;
    if (!category) {
      throw new Error(`Creating '${title}' reveal view command failed. Reveal view has no category.`);
    }
    // A location category without a localized text is shown by its own name.
    return new Command({
      ...categoryTexts(() => getLocalizedViewLocationCategory(category) ?? category),
      title,
      englishTitle,
      keys: tags,
      shortcut: '',
      jslogContext: id,
      isPanelOrDrawer: category === 'PANEL' || category === 'DRAWER' ? category : undefined,
      userActionCode,
      // The view manager is fetched when the command runs, not when it is made. Opening the issues
      // view is also counted with its origin.
      executeHandler: () => {
        if (id === 'issues-pane') {
          userMetrics.issuesPanelOpenedFrom(ISSUES_OPENED_FROM_COMMAND_MENU);
        }
        return ViewManager.instance().showView(id, true);
      },
    });
  }

  commands(): readonly Command[] {
    return this.#commands;
  }
}

/**
 * Takes a function because the text is needed twice, once as it is and once evaluated in English;
 * a finished string could not be translated back.
 */
function categoryTexts(text: () => string): {category: string; englishCategory: string} {
  return {category: text(), englishCategory: i18n.inEnglish(text)};
}

function viewCommands(): Command[] {
  // Views know only the name of their location, so the category is found through the resolvers,
  // indexed here by that name.
  const categories = new Map(getRegisteredLocationResolvers().map(({name, category}) => [name, category]));
  return getRegisteredViewExtensions().flatMap(view => {
    // Views whose location has no category are dropped here, which keeps the factory from throwing
    // and the whole menu from failing.
    const category = categories.get(view.location() ?? '');
    return category
      ? CommandMenu.createRevealViewCommand({
          id: view.viewId(),
          title: view.commandPrompt(),
          englishTitle: i18n.inEnglish(() => view.commandPrompt()),
          tags: view.tags() ?? '',
          category,
        })
      : [];
  });
}

function settingCommands(): Command[] {
  const settings = Settings.instance();
  // Gives one command for each option, so a boolean setting with two options yields two. Settings
  // without options or without a category yield none.
  return settings
    .getRegisteredSettings()
    .flatMap(({settingName, category, options = []}) =>
      category
        ? options.map(({title, value}) =>
            CommandMenu.createSettingCommand(
              settings.moduleSetting(settingName),
              title(),
              value,
              i18n.inEnglish(title),
            ),
          )
        : [],
    );
}

async function applySetting<T>(setting: Setting<T>, value: T): Promise<void> {
  const {deprecation} = setting;
  // A setting disabled by deprecation is shown to the user instead of being changed. If the
  // deprecation is tied to an experiment, this holds only while that experiment is enabled.
  if (deprecation?.disabled && (!deprecation.experiment || deprecation.experiment.isEnabled())) {
    await reveal(setting);
    return;
  }
  setting.set(value);
  if (setting.name === 'emulate-page-focus') {
    userMetrics.actionTaken(UserAction.ToggleEmulateFocusedPageFromCommandMenu);
  }
  // Comes after the value is set, so the warning speaks of a change that has been made. The branch
  // above returns early and never warns.
  if (setting.reloadRequired()) {
    InspectorView.instance().displayReloadRequiredWarning(i18nString(UIStrings.oneOrMoreSettingsHaveChanged));
  }
}

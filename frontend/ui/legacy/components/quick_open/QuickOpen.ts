/*
 * Opens a dialog in which the start of the query decides where the list comes from. Each dialog
 * reads the registered providers once, when it is made, so a provider has to be registered before
 * that. The list widget hands queries to a callback, which finds the prefix, sets the words around
 * the prompt and loads the provider when the prefix has changed. The action delegate starts all
 * this with an empty query.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {FilteredListWidget} from './FilteredListWidget.ts';
import {getRegisteredProviders, type ProviderRegistration} from './ProviderRegistration.ts';

const UIStrings = {
  typeToSeeAvailableCommands: 'Type ? to see available commands',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/QuickOpen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Earlier queries of all dialogs, oldest first. */
export const history: string[] = [];

/** One prompt for many jobs: the start of the query chooses the provider. */
export class QuickOpenImpl {
  readonly #providers = new Map<string, ProviderRegistration>();
  /** Longest first. */
  readonly #prefixes: string[];
  readonly #widget = new FilteredListWidget(null, history, query => this.#queryChanged(query));
  #prefix: string | null = null;

  private constructor() {
    for (const registration of getRegisteredProviders()) {
      if (registration.prefix !== undefined) {
        // A later registration with the same prefix replaces the earlier one.
        this.#providers.set(registration.prefix, registration);
      }
    }
    // Every query starts with the empty prefix, so that must be tried last: ">a" matches both ">"
    // and "", and has to find ">".
    this.#prefixes = [...this.#providers.keys()].sort((a, b) => b.length - a.length);
  }

  static show(query: string): void {
    const widget = new QuickOpenImpl().#widget;
    widget.setHintElement(i18nString(UIStrings.typeToSeeAvailableCommands));
    widget.showAsDialog();
    widget.setQuery(query);
  }

  async #queryChanged(query: string): Promise<void> {
    const prefix = this.#prefixes.find(prefix => query.startsWith(prefix));
    if (prefix === undefined) {
      return;
    }
    const {provider, titlePrefix, titleSuggestion} = this.#providers.get(prefix)!;
    this.#widget.setPrefix(prefix);
    this.#widget.setCommandPrefix(titlePrefix());
    // The suggestion is shown for ">" but not for ">a"; a missing one also becomes the empty
    // string.
    this.#widget.setCommandSuggestion((query === prefix && titleSuggestion?.()) || '');
    if (prefix === this.#prefix) {
      return;
    }
    this.#prefix = prefix;
    this.#widget.setProvider(null);
    try {
      const loaded = await provider();
      // The user may have typed another prefix during the loading. A provider that comes too late
      // is dropped, so it can't replace the list of the newer prefix.
      if (prefix === this.#prefix) {
        this.#widget.setProvider(loaded);
      }
    } catch (error) {
      console.error(error);
    }
  }
}

export class ShowActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    if (actionId !== 'quick-open.show') {
      return false;
    }
    QuickOpenImpl.show('');
    return true;
  }
}

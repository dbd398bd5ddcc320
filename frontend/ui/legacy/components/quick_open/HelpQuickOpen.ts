/*
 * Lists the registered quick-open providers by title and opens quick open again with the prefix of
 * the chosen one. The entries are built once, together with the object, and only their logging
 * contexts may change later.
 */
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Provider} from './Provider.ts';
import {getRegisteredProviders} from './ProviderRegistration.ts';
import {QuickOpenImpl} from './QuickOpen.ts';

const HELP_PREFIX = '?';

/** Lists the prefixes. */
export class HelpQuickOpen extends Provider {
  readonly #entries = getRegisteredProviders().map(({prefix = '', iconName, helpTitle, provider}) => {
    // Each entry starts with this object's own context, which is already right for the help row.
    // The others keep it until their provider has loaded, or for good if loading fails.
    const entry = {prefix, iconName, title: helpTitle(), jslogContext: this.jslogContext};
    if (prefix !== HELP_PREFIX) {
      // The row is listed at once; only its logging context waits for the provider's code.
      provider().then(({jslogContext}) => Object.assign(entry, {jslogContext}), console.error);
    }
    return entry;
  });

  override itemCount(): number {
    return this.#entries.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this.#entries[itemIndex].prefix;
  }

  override itemScoreAt(itemIndex: number): number {
    // Shorter prefixes come first: one character scores -1, two score -2.
    return -this.#entries[itemIndex].prefix.length;
  }

  override renderItem(itemIndex: number, _query: string, titleElement: Element): void {
    const {iconName, title} = this.#entries[itemIndex];
    const icon = new Icon();
    icon.data = {iconName, color: 'var(--icon-default)', width: '18px'};
    titleElement.parentElement?.before(icon);
    titleElement.textContent = title;
  }

  override jslogContextAt(itemIndex: number): string {
    return this.#entries[itemIndex].jslogContext;
  }

  override selectItem(itemIndex: number | null): void {
    if (itemIndex !== null) {
      QuickOpenImpl.show(this.#entries[itemIndex].prefix);
    }
  }
}

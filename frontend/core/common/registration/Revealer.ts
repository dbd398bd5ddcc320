/*
 * Connects objects with the panels that can show them, without importing those panels. Features
 * register the classes they handle together with a loader; `reveal` and `revealDestination` then
 * look up the matching registrations by `instanceof` in one shared registry. Revealing demands
 * exactly one match, whereas naming the destination is content with the first match that has a
 * name.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  elementsPanel: 'Elements panel',
  stylesSidebar: 'styles sidebar',
  changesDrawer: 'Changes drawer',
  issuesView: 'Issues view',
  networkPanel: 'Network panel',
  applicationPanel: 'Application panel',
  securityPanel: 'Security panel',
  sourcesPanel: 'Sources panel',
  timelinePanel: 'Performance panel',
  memoryInspectorPanel: 'Memory inspector panel',
  developerResourcesPanel: 'Developer Resources panel',
  animationsPanel: 'Animations panel',
} as const;
const str_ = i18n.registerUIStrings('core/common/Revealer', UIStrings);
/**
 * With the first argument bound, callers pass just the string.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Where a revealed object appears, as link menus name it ("Reveal in …"). */
export const RevealerDestination = Object.freeze({
  DEVELOPER_RESOURCES_PANEL: i18nLazyString(UIStrings.developerResourcesPanel),
  ELEMENTS_PANEL: i18nLazyString(UIStrings.elementsPanel),
  STYLES_SIDEBAR: i18nLazyString(UIStrings.stylesSidebar),
  CHANGES_DRAWER: i18nLazyString(UIStrings.changesDrawer),
  ISSUES_VIEW: i18nLazyString(UIStrings.issuesView),
  NETWORK_PANEL: i18nLazyString(UIStrings.networkPanel),
  TIMELINE_PANEL: i18nLazyString(UIStrings.timelinePanel),
  APPLICATION_PANEL: i18nLazyString(UIStrings.applicationPanel),
  SOURCES_PANEL: i18nLazyString(UIStrings.sourcesPanel),
  SECURITY_PANEL: i18nLazyString(UIStrings.securityPanel),
  MEMORY_INSPECTOR_PANEL: i18nLazyString(UIStrings.memoryInspectorPanel),
  ANIMATIONS_PANEL: i18nLazyString(UIStrings.animationsPanel),
});

/** Any class, including abstract ones and those with a private constructor. */
export interface ContextType<T = unknown> {
  /**
   * A class's `prototype` has the type of its instances, which is how T is inferred from the
   * listed classes.
   */
  readonly prototype: T;
  /**
   * Lets TypeScript accept a value of this type on the right of `instanceof`.
   */
  [Symbol.hasInstance](value: unknown): boolean;
}

export interface Revealer<T> {
  reveal(object: T, omitFocus?: boolean): Promise<void>;
}

export interface RevealerRegistration<T = unknown> {
  /** The classes whose instances this revealer can show. */
  contextTypes(): ReadonlyArray<ContextType<T>>;
  /**
   * May be left out; `revealDestination` then goes on to the next match.
   */
  destination?: () => string;
  loadRevealer(): Promise<Revealer<T>>;
}

/** Shows the object in a panel that can show it, and loads that panel if necessary. */
export async function reveal(object: unknown, omitFocus = false): Promise<void> {
  await RevealerRegistry.instance().reveal(object, omitFocus);
}

export function registerRevealer<T>(registration: RevealerRegistration<T>): void {
  // T is given up here. From now on only the `instanceof` test on `contextTypes` ensures that a
  // revealer gets objects it can handle.
  RevealerRegistry.instance().register(registration as RevealerRegistration);
}

/** The name of the place where the object would be shown, if that is known. */
export function revealDestination(object: unknown): string | null {
  // Several matches are no error here, unlike in `reveal`, so a name may be returned for an object
  // whose reveal would fail.
  for (const {destination} of RevealerRegistry.instance().getApplicableRegisteredRevealers(object)) {
    if (destination) {
      return destination();
    }
  }
  return null;
}

let registryInstance: RevealerRegistry | undefined;

export class RevealerRegistry {
  readonly registeredRevealers: RevealerRegistration[] = [];

  static instance(): RevealerRegistry {
    // Created on first use, so registration works whichever module is evaluated first.
    registryInstance ??= new RevealerRegistry();
    return registryInstance;
  }

  static removeInstance(): void {
    // The registrations go with the instance: the next call of `instance()` starts with an empty
    // registry.
    registryInstance = undefined;
  }

  register(registration: RevealerRegistration): void {
    this.registeredRevealers.push(registration);
  }

  async reveal(object: unknown, omitFocus: boolean): Promise<void> {
    // Loads every match before counting them, so a loader that fails rejects the call with its own
    // error, ahead of the checks below.
    const revealers = await Promise.all(
      this.getApplicableRegisteredRevealers(object).map(registration => registration.loadRevealer()),
    );
    if (revealers.length < 1) {
      throw new Error(`No revealers found for ${object}`);
    }
    // There is no ranking by class: if one revealer is registered for a class and another for its
    // base class, an instance of the subclass matches both and is refused.
    if (revealers.length > 1) {
      throw new Error(`Conflicting reveals found for ${object}`);
    }
    await revealers[0].reveal(object, omitFocus);
  }

  getApplicableRegisteredRevealers(object: unknown): RevealerRegistration[] {
    return this.registeredRevealers.filter(registration =>
      registration.contextTypes().some(contextType => object instanceof contextType),
    );
  }
}

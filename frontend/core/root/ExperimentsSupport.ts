/*
 * Decides whether an experiment is on, and keeps the registry behind that answer. A name must be
 * registered before it can be asked for, switched or put into one of the sets. The answer combines
 * the user's stored choice with three sets of names held in memory. Stored choices are read once,
 * when the registry is created, whereas a write first reads the page's storage again. An
 * `Experiment` carries the descriptive data and passes questions about its state back to the
 * registry.
 */
import {pageStorage} from './pageStorage.ts';

const STORAGE_KEY = 'experiments';

/** Stores which experiments the user switched on or off, as one JSON object in the page's local storage. */
export class ExperimentStorage {
  /** As this window knows them. Other windows may have switched some since. */
  readonly #experiments = readStored();

  /**
   * Gives the JSON value as it was stored, which need not be a boolean, or undefined if there is
   * no choice.
   */
  get(name: string): unknown {
    return this.#experiments.get(name);
  }

  set(name: string, enabled: boolean): void {
    // This window's copy changes too, so the choice holds here even if the page has no storage.
    this.#experiments.set(name, enabled);
    // Starts from a fresh read instead of the copy, so that switches made by other windows
    // survive.
    write(readStored().set(name, enabled));
  }

  /**
   * Rewrites only the page's storage; the copy in this window keeps the dropped names.
   */
  cleanUpStaleExperiments(isKnown: (name: string) => boolean): void {
    write(new Map([...readStored()].filter(([name]) => isKnown(name))));
  }
}

function readStored(): Map<string, unknown> {
  try {
    // A page without storage and a storage without the key both count as an empty object.
    const stored: unknown = JSON.parse(pageStorage()?.getItem(STORAGE_KEY) ?? '{}');
    // `typeof null` is 'object' too, and an array would turn its indices into names. The throw
    // leads to the catch below, so these cases end like broken JSON.
    if (stored === null || typeof stored !== 'object' || Array.isArray(stored)) {
      throw new TypeError('not an object');
    }
    return new Map(Object.entries(stored));
  } catch {
    console.error("Failed to parse localStorage['experiments']");
    return new Map();
  }
}

function write(experiments: ReadonlyMap<string, unknown>): void {
  pageStorage()?.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(experiments)));
}

/** A function if the title depends on the language, which isn't known when experiments are registered. */
export type ExperimentTitle = string | (() => string);

export class Experiment {
  readonly name: string;
  readonly unstable: boolean;
  readonly docLink: string;
  readonly feedbackLink: string;
  readonly #title: ExperimentTitle;
  readonly #experiments: ExperimentsSupport;

  constructor(
    experiments: ExperimentsSupport,
    name: string,
    title: ExperimentTitle,
    unstable: boolean,
    docLink: string,
    feedbackLink: string,
  ) {
    this.#experiments = experiments;
    this.name = name;
    this.#title = title;
    this.unstable = unstable;
    this.docLink = docLink;
    this.feedbackLink = feedbackLink;
  }

  get title(): string {
    // A function is called at every read, so the title follows the language known by then.
    return typeof this.#title === 'string' ? this.#title : this.#title();
  }

  isEnabled(): boolean {
    return this.#experiments.isEnabled(this.name);
  }

  setEnabled(enabled: boolean): void {
    this.#experiments.setEnabled(this.name, enabled);
  }
}

/** The registry of experiments. Every operation throws for a name that is not registered. */
export class ExperimentsSupport {
  /**
   * In registration order. It is not readonly because clearForTest() puts a new array in its
   * place.
   */
  #experiments: Experiment[] = [];
  readonly #names = new Set<string>();
  readonly #enabledTransiently = new Set<string>();
  readonly #enabledByDefault = new Set<string>();
  readonly #enabledByServer = new Set<string>();
  readonly #storage = new ExperimentStorage();

  /** The experiments that the settings screen offers. */
  allConfigurableExperiments(): Experiment[] {
    return this.#experiments.filter(({name}) => !this.#enabledTransiently.has(name));
  }

  register(name: string, title: ExperimentTitle, unstable = false, docLink = '', feedbackLink = ''): void {
    if (this.#names.has(name)) {
      throw new Error(`Duplicate registration of experiment '${name}'`);
    }
    this.#names.add(name);
    this.#experiments.push(new Experiment(this, name, title, Boolean(unstable), docLink, feedbackLink));
  }

  /** An experiment that the user switched off stays off, whatever the defaults say. */
  isEnabled(name: string): boolean {
    this.#check(name);
    // Only a stored `false` overrules the sets. For example, stored `false` plus a default gives
    // false, a stored "yes" gives true, and with nothing stored a name in any set gives true.
    const stored = this.#storage.get(name);
    if (stored === false) {
      return false;
    }
    return (
      [this.#enabledTransiently, this.#enabledByDefault, this.#enabledByServer].some(set => set.has(name)) ||
      Boolean(stored)
    );
  }

  setEnabled(name: string, enabled: boolean): void {
    this.#check(name);
    this.#storage.set(name, enabled);
  }

  enableExperimentsTransiently(names: readonly string[]): void {
    this.#addAll(this.#enabledTransiently, names);
  }

  enableExperimentsByDefault(names: readonly string[]): void {
    this.#addAll(this.#enabledByDefault, names);
  }

  setServerEnabledExperiments(names: readonly string[]): void {
    this.#addAll(this.#enabledByServer, names);
  }

  /**
   * Uses the transient set, so the experiment also leaves allConfigurableExperiments(), and a
   * stored `false` still wins.
   */
  enableForTest(name: string): void {
    this.#addAll(this.#enabledTransiently, [name]);
  }

  /**
   * Takes back the transient switch only; a default, the server or a stored choice can still keep
   * the experiment on.
   */
  disableForTest(name: string): void {
    this.#check(name);
    this.#enabledTransiently.delete(name);
  }

  clearForTest(): void {
    this.#experiments = [];
    for (const set of [this.#names, this.#enabledTransiently, this.#enabledByDefault, this.#enabledByServer]) {
      set.clear();
    }
  }

  /** Forgets what was stored for experiments that no longer exist. */
  cleanUpStaleExperiments(): void {
    // Has to run after all registrations, because the choice for a name not registered by then is
    // deleted.
    this.#storage.cleanUpStaleExperiments(name => this.#names.has(name));
  }

  /**
   * Only adds; names from earlier calls stay. Names are checked one by one, so those ahead of an
   * unknown name are already in the set when this throws.
   */
  #addAll(set: Set<string>, names: readonly string[]): void {
    for (const name of names) {
      this.#check(name);
      set.add(name);
    }
  }

  #check(name: string): void {
    if (!this.#names.has(name)) {
      throw new Error(`Unknown experiment '${name}'`);
    }
  }
}

/*
 * Lists shipped and user-defined variables, reads and writes their values through a
 * platform-specific `SystemVariables`, and keeps two JSON files: the user's own variables and the
 * history of values. Every public operation is queued, so a read of a file and the write that
 * depends on it are not interleaved with another operation of the same store. Input is checked
 * before anything is changed, and each operation resolves to a freshly read state.
 */
import {homedir} from 'node:os';
import {join} from 'node:path';
import defaults from './environment-variables.json';
import {MacVariables} from './MacVariables.ts';
import {runTool, type ToolRunner} from './runTool.ts';
import type {EnvironmentValue, SystemVariables} from './SystemVariables.ts';
import {UserFile} from './UserFile.ts';
import {WindowsVariables} from './WindowsVariables.ts';

/**
 * `WindowsVariables` puts names into a regular expression unescaped, which works because nothing
 * but letters, digits and underscores gets through.
 */
export const ENVIRONMENT_KEY_PATTERN = /^[A-Z_][A-Z0-9_]*$/;
const MAX_DESCRIPTION = 100;

export interface EnvironmentVariable {
  key: string;
  description: string;
  /** Added by the user, who can delete it again. */
  custom: boolean;
}

export interface EnvironmentState {
  platform: string;
  /** Whether values can be written here. */
  supported: boolean;
  /** New values reach only programs that are started afterwards. */
  restartRequired: true;
  variables: EnvironmentVariable[];
  /** All values that a variable ever had, the latest first; deleted variables keep theirs. */
  history: Record<string, string[]>;
  values: Record<string, EnvironmentValue>;
}

export interface EnvironmentOptions {
  /** Holds the user's own variables and the history. */
  directory: string;
  platform?: string;
  run?: ToolRunner;
  env?: NodeJS.ProcessEnv;
  home?: string;
}

type Entry = Omit<EnvironmentVariable, 'custom'>;

/**
 * Evaluated on import, so a malformed list keeps the module from loading. `isEntry` uses the
 * pattern above, which therefore has to be defined first.
 */
export const ENVIRONMENT_VARIABLES: readonly Entry[] = readDefaults(defaults);
export const ENVIRONMENT_KEYS: ReadonlySet<string> = new Set(ENVIRONMENT_VARIABLES.map(({key}) => key));

/**
 * The environment variables with which the system starts the user's programs. Operations run one after another. Their
 * error messages are written for the user.
 */
export class EnvironmentStore {
  readonly #platform: string;
  readonly #system: SystemVariables;
  readonly #customFile: UserFile<Entry[]>;
  readonly #historyFile: UserFile<Record<string, string[]>>;
  /**
   * The end of the queue. It never rejects, so the next operation can simply be chained to it.
   */
  #last: Promise<unknown> = Promise.resolve();

  constructor(options: EnvironmentOptions) {
    const {directory, platform = process.platform, run = runTool, env = process.env, home = homedir()} = options;
    this.#platform = platform;
    this.#system =
      platform === 'win32'
        ? new WindowsVariables(run, env)
        : platform === 'darwin'
          ? new MacVariables(run, env, home)
          : new OwnVariables(platform, env);
    this.#customFile = new UserFile(
      join(directory, 'environment-variables.user.json'),
      readCustomVariables,
      '[environment] ignored invalid user variable config',
    );
    this.#historyFile = new UserFile(
      join(directory, 'environment-values.history.json'),
      readHistory,
      '[environment] ignored invalid value history',
    );
  }

  getEnvironmentState(): Promise<EnvironmentState> {
    return this.#inTurn(() => this.#getState());
  }

  /** Takes a map from names to values; null removes a variable from the system. */
  setEnvironmentValues(values: unknown): Promise<EnvironmentState> {
    return this.#inTurn(() => this.#setValues(values));
  }

  /** The variable takes the value that the system already has under this name, if any. */
  addEnvironmentVariable(variable: unknown): Promise<EnvironmentState> {
    return this.#inTurn(async () => {
      // Runs inside the queued function, so bad input gives a rejected promise rather than an
      // exception at the call.
      const entry = validateVariable(variable);
      // Fails when the file exists but can't be read; going on would replace its content with this
      // single entry.
      const custom = await this.#customFile.readToChange();
      if (ENVIRONMENT_KEYS.has(entry.key) || custom.some(({key}) => key === entry.key)) {
        throw new Error(`${entry.key} 已存在`);
      }
      await this.#customFile.write({version: 1, variables: [...custom, entry]});
      return this.#getState();
    });
  }

  deleteEnvironmentVariable(key: unknown): Promise<EnvironmentState> {
    return this.#inTurn(async () => {
      if (typeof key !== 'string' || !ENVIRONMENT_KEY_PATTERN.test(key)) {
        throw new Error('环境变量名称无效');
      }
      if (ENVIRONMENT_KEYS.has(key)) {
        throw new Error('默认环境变量不能删除');
      }
      // Read before the value is removed, so an unreadable file stops the deletion while the
      // system is still unchanged.
      const custom = await this.#customFile.readToChange();
      if (!custom.some(entry => entry.key === key)) {
        throw new Error(`${key} 不存在`);
      }
      // A variable that stays in the system stays listed.
      await this.#setValues({[key]: null});
      await this.#customFile.write({version: 1, variables: custom.filter(entry => entry.key !== key)});
      // The state returned by `#setValues` still lists the variable, so it is built again.
      return this.#getState();
    });
  }

  /**
   * Starts the operation once the previous one has settled. The caller sees a failure, while the
   * queue swallows it and goes on. An operation must call the private methods, not the public
   * ones: a queued call awaited from inside would wait for its own end.
   */
  #inTurn<T>(operation: () => Promise<T>): Promise<T> {
    const result = this.#last.then(operation);
    this.#last = result.catch(() => {});
    return result;
  }

  async #getState(): Promise<EnvironmentState> {
    const variables = await this.#getVariables();
    const history = await this.#historyFile.read();
    // The reads run side by side, but `Promise.all` keeps the order of the variables.
    const values = await Promise.all(variables.map(async ({key}) => [key, await this.#system.read(key)]));
    return {
      platform: this.#platform,
      supported: this.#platform === 'win32' || this.#platform === 'darwin',
      restartRequired: true,
      variables,
      history,
      values: Object.fromEntries(values),
    };
  }

  async #getVariables(): Promise<EnvironmentVariable[]> {
    const custom = await this.#customFile.read();
    // Shipped variables come first. A user's entry with a shipped name is left out, so no name is
    // listed twice.
    return [
      ...ENVIRONMENT_VARIABLES.map(entry => ({...entry, custom: false})),
      ...custom.filter(({key}) => !ENVIRONMENT_KEYS.has(key)).map(entry => ({...entry, custom: true})),
    ];
  }

  /**
   * Checks all entries, then takes them one by one: read the old value, write the new one, save
   * the history. A failure stops the loop but does not undo the entries before it.
   */
  async #setValues(values: unknown): Promise<EnvironmentState> {
    if (!values || typeof values !== 'object') {
      throw new TypeError('环境变量配置必须是对象');
    }
    const known = new Set((await this.#getVariables()).map(({key}) => key));
    const entries: [string, string | null][] = [];
    for (const [key, value] of Object.entries(values)) {
      if (!known.has(key)) {
        throw new Error(`不允许修改环境变量 ${key}`);
      }
      if (typeof value !== 'string' && value !== null) {
        throw new TypeError(`${key} 必须是字符串或 null`);
      }
      // For null, `?.` gives undefined, which becomes null again. An empty or blank string becomes
      // an empty value, which is not a removal.
      entries.push([key, value?.trim() ?? null]);
    }
    // Before the first write to the system, so a history that can't be read stops the change in
    // time.
    const history = await this.#historyFile.readToChange();
    for (const [key, value] of entries) {
      // Has to precede the write: this is how a value that was set outside this program gets into
      // the history.
      const current = await this.#system.read(key);
      await this.#system.write(key, value);
      // A set keeps the place of the first occurrence, so the order here is new, current, older.
      // With a history of `b`, `a` and a current `b`, writing `a` gives `a`, `b`.
      const seen = new Set([
        ...(value === null ? [] : [value]),
        ...(current.exists ? [current.value.trim()] : []),
        ...(history[key] ?? []),
      ]);
      // Empty only when a variable is removed that neither exists nor has a history.
      if (seen.size > 0) {
        history[key] = [...seen];
        // Saved after each variable, so a later failure does not lose what was already changed.
        await this.#historyFile.write({version: 1, history});
      }
    }
    await this.#system.announce();
    return this.#getState();
  }
}

/** For platforms where values can't be written: shows the values that this program was started with. */
class OwnVariables implements SystemVariables {
  readonly #platform: string;
  readonly #env: NodeJS.ProcessEnv;

  constructor(platform: string, env: NodeJS.ProcessEnv) {
    this.#platform = platform;
    this.#env = env;
  }

  async read(key: string): Promise<EnvironmentValue> {
    // `in` tells an empty variable from a missing one, which the value alone would not.
    return {exists: key in this.#env, value: this.#env[key] ?? ''};
  }

  async write(): Promise<void> {
    throw new Error(`暂不支持 ${this.#platform} 的用户级环境变量写入`);
  }

  async announce(): Promise<void> {}
}

function isEntry(value: unknown): value is Entry {
  // The fallback lets null and undefined be destructured; they then fail the checks on the fields.
  const {key, description} = (value ?? {}) as Partial<Entry>;
  return typeof key === 'string' && ENVIRONMENT_KEY_PATTERN.test(key) && typeof description === 'string';
}

function validateVariable(variable: unknown): Entry {
  if (!isEntry(variable)) {
    throw new Error('环境变量名称只能包含大写字母、数字和下划线，且不能以数字开头');
  }
  // Copies just the two known fields, so others in the input never reach the file.
  return {key: variable.key, description: variable.description.trim().slice(0, MAX_DESCRIPTION)};
}

/** The variables that the program is shipped with. */
export function readDefaults({variables}: {variables?: unknown}): readonly Entry[] {
  if (!Array.isArray(variables) || !variables.every(isEntry)) {
    throw new Error('environment-variables.json 格式无效');
  }
  // Duplicates collapse in the set: two entries with one name give size 1, which is less than 2.
  if (new Set(variables.map(({key}) => key)).size < variables.length) {
    throw new Error('environment-variables.json 包含重复变量');
  }
  // The list is shared by the whole program, so both it and its entries are frozen copies.
  return Object.freeze(variables.map(entry => Object.freeze({...entry})));
}

function readCustomVariables(content: unknown): Entry[] {
  const {variables} = (content ?? {}) as {variables?: unknown};
  // A bad entry throws, which makes `UserFile` treat the whole file as invalid. No file, or one
  // without a list, gives an empty list.
  return Array.isArray(variables) ? variables.map(validateVariable) : [];
}

function readHistory(content: unknown): Record<string, string[]> {
  const {history} = (content ?? {}) as {history?: unknown};
  if (!history || typeof history !== 'object' || Array.isArray(history)) {
    return {};
  }
  return Object.fromEntries(
    Object.entries(history).flatMap(([key, values]) => {
      // Skips what is wrong instead of throwing, so one bad entry does not cost the rest of the
      // history.
      if (!ENVIRONMENT_KEY_PATTERN.test(key) || !Array.isArray(values)) {
        return [];
      }
      // Trimmed before the set removes duplicates, so ` a` and `a` count as one.
      const texts = values.filter(value => typeof value === 'string').map(text => text.trim());
      return [[key, [...new Set(texts)]]];
    }),
  );
}

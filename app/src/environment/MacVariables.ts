/*
 * Reads and writes session variables with `launchctl` and keeps a launch agent file for each one
 * set. The file makes the value return at login and also proves that a variable exists when its
 * value is empty. `write` keeps the `env` object in step, as `read` consults it for the same
 * question.
 */
import {existsSync} from 'node:fs';
import {mkdir, rm, writeFile} from 'node:fs/promises';
import {dirname, join} from 'node:path';
import type {ToolRunner} from './runTool.ts';
import {ABSENT, type EnvironmentValue, type SystemVariables} from './SystemVariables.ts';

const LAUNCHCTL = '/bin/launchctl';

/** The variables of the user's login session. A launch agent for each variable sets it again at every login. */
export class MacVariables implements SystemVariables {
  readonly #run: ToolRunner;
  readonly #env: NodeJS.ProcessEnv;
  readonly #home: string;
  /**
   * The launchd domain of the user's graphical session. `getuid` is missing on Windows, hence the
   * optional call.
   */
  readonly #domain = `gui/${process.getuid?.()}`;

  constructor(run: ToolRunner, env: NodeJS.ProcessEnv, home: string) {
    this.#run = run;
    this.#env = env;
    this.#home = home;
  }

  async read(key: string): Promise<EnvironmentValue> {
    // A failed call gives undefined, which ends as `ABSENT` below.
    const output = await this.#run(LAUNCHCTL, ['getenv', key]).catch(() => undefined);
    const value = output?.toString().trim();
    // `launchctl` prints nothing for an empty variable and for a missing one.
    const exists = value === '' ? key in this.#env || existsSync(this.launchAgentPath(key)) : value !== undefined;
    return exists ? {exists, value: value!} : ABSENT;
  }

  async write(key: string, value: string | null): Promise<void> {
    const agent = this.launchAgentPath(key);
    // Fails when no agent is loaded, which is fine.
    await this.#run(LAUNCHCTL, ['bootout', this.#domain, agent]).catch(() => {});
    if (value === null) {
      // Removing the agent file afterwards matters as much: left in place, it would set the
      // variable again at the next login.
      await this.#require(['unsetenv', key], `无法删除 ${key}`);
      await rm(agent, {force: true});
      // `read` takes a name in `env` as proof that an empty variable exists, so a leftover would
      // make the removed one reappear as empty.
      delete this.#env[key];
      return;
    }
    await mkdir(dirname(agent), {recursive: true});
    // Must be on disk before `bootstrap`, which loads the agent from this path.
    await writeFile(agent, launchAgent(key, value), {mode: 0o600});
    await this.#require(['setenv', key, value], `无法写入 ${key}`);
    await this.#require(['bootstrap', this.#domain, agent], `无法持久化 ${key}`);
    // Reached only when both the session and the agent have the value.
    this.#env[key] = value;
  }

  async announce(): Promise<void> {}

  launchAgentPath(key: string): string {
    return join(this.#home, 'Library/LaunchAgents', `${labelOf(key)}.plist`);
  }

  /**
   * Runs a step that must succeed. The tool's own error is kept as the cause behind the user's
   * message.
   */
  async #require(args: string[], message: string): Promise<void> {
    try {
      await this.#run(LAUNCHCTL, args);
    } catch (cause) {
      throw new Error(message, {cause});
    }
  }
}

/**
 * Lower-casing can't make two names collide, since the store accepts no lower-case letters in
 * them.
 */
const labelOf = (key: string) => `com.nvramp.rorezuvu.env.${key.toLowerCase()}`;

function launchAgent(key: string, value: string): string {
  const strings = [LAUNCHCTL, 'setenv', key, value].map(text => `<string>${xmlEscape(text)}</string>`).join('');
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0"><dict><key>Label</key><string>${labelOf(key)}</string><key>ProgramArguments</key><array>${strings}</array><key>RunAtLoad</key><true/></dict></plist>
`;
}

/**
 * The ampersand goes first. Later, it would also hit the entities just made: `<` would become
 * `&lt;` and then `&amp;lt;`.
 */
function xmlEscape(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&apos;');
}

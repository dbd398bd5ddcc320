/*
 * Reads and writes the user's environment in the registry by running `reg.exe` and parsing what it
 * prints. Both `read` and `write` go through `#query`, which decodes the output with a decoder
 * found on first use. Writing alone does not tell running programs anything; `announce` does that
 * through PowerShell and is meant to follow a batch of writes.
 */
import type {ToolRunner} from './runTool.ts';
import {ABSENT, type EnvironmentValue, type SystemVariables} from './SystemVariables.ts';

const KEY = 'HKCU\\Environment';
const CODE_PAGES = 'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Nls\\CodePage';

/** Removing this variable changes nothing, but makes Windows broadcast that the environment has changed. */
const ANNOUNCE = `
[Environment]::SetEnvironmentVariable('NVRA_ROREZUVU_REFRESH', $null, 'User')
$send = Add-Type -Namespace Workbench -Name Broadcast -PassThru -MemberDefinition '
[System.Runtime.InteropServices.DllImport("user32.dll", CharSet = System.Runtime.InteropServices.CharSet.Unicode)]
public static extern System.IntPtr SendMessageTimeout(
  System.IntPtr window, uint message, System.UIntPtr wParam, string lParam, uint flags, uint timeout, out System.UIntPtr result);'
$result = [UIntPtr]::Zero
$null = $send::SendMessageTimeout([IntPtr]0xFFFF, 0x001A, [UIntPtr]::Zero, 'Environment', 2, 5000, [ref]$result)
`;

/** The user's variables in the registry. */
export class WindowsVariables implements SystemVariables {
  readonly #run: ToolRunner;
  readonly #env: NodeJS.ProcessEnv;
  /**
   * Holds the promise, not its result, so parallel reads share a single lookup of the code page.
   */
  #decode?: Promise<(output: Buffer) => string>;

  constructor(run: ToolRunner, env: NodeJS.ProcessEnv) {
    this.#run = run;
    this.#env = env;
  }

  async read(key: string): Promise<EnvironmentValue> {
    const entry = await this.#query(key);
    return entry ? {exists: true, value: entry.value} : ABSENT;
  }

  async write(key: string, value: string | null): Promise<void> {
    const entry = await this.#query(key);
    if (value === null) {
      // `reg.exe` fails when asked to delete a missing value, so removing an absent variable skips
      // the call.
      if (entry) {
        await this.#require(['delete', KEY, '/v', key, '/f'], `无法删除 ${key}`);
      }
      delete this.#env[key];
      return;
    }
    // Keeps the type of values that refer to other variables (REG_EXPAND_SZ).
    const type = entry?.type ?? 'REG_SZ';
    // `/f` overwrites without asking; otherwise the tool would prompt when the value exists.
    await this.#require(['add', KEY, '/v', key, '/t', type, '/d', value, '/f'], `无法写入 ${key}`);
    this.#env[key] = value;
  }

  async announce(): Promise<void> {
    // The values are already stored, so a failure here is not passed on.
    await this.#run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', ANNOUNCE]).catch(() => {});
  }

  async #query(key: string): Promise<{type: string; value: string} | undefined> {
    // The tool also fails when the value doesn't exist, so failure and absence look the same.
    const output = await this.#run('reg.exe', ['query', KEY, '/v', key]).catch(() => undefined);
    if (!output) {
      return undefined;
    }
    this.#decode ??= this.#findDecoder();
    const text = (await this.#decode)(output);
    // Finds the value's line below the key's heading. In `MY_VARIABLE    REG_SZ    a b` the type
    // is `REG_SZ` and the value `a b`, without trailing blanks. An empty value leaves the second
    // group unset. Case is ignored, as in Windows names, and values of other types count as
    // absent.
    const line = new RegExp(`^\\s*${key}\\s+(REG_SZ|REG_EXPAND_SZ)(?:[ \\t]+(.*?))?[ \\t]*\\r?$`, 'im').exec(text);
    return line ? {type: line[1].toUpperCase(), value: line[2] ?? ''} : undefined;
  }

  /** Console tools write in the code page of the console, not in UTF-8. */
  async #findDecoder(): Promise<(output: Buffer) => string> {
    const {default: iconv} = await import('iconv-lite');
    const output = await this.#run('reg.exe', ['query', CODE_PAGES, '/v', 'OEMCP']).catch(() => '');
    // Latin-1 will do, as only ASCII is searched. An answer of 936 gives `cp936`; no match gives
    // `cpundefined`, which is no encoding and so falls back to UTF-8.
    const page = `cp${/OEMCP\s+REG_SZ\s+(\d+)/.exec(output.toString('latin1'))?.[1]}`;
    return text => iconv.decode(text, iconv.encodingExists(page) ? page : 'utf8');
  }

  /**
   * Turns a failed call into the message for the user, with the original error as its cause.
   */
  async #require(args: string[], message: string): Promise<void> {
    try {
      await this.#run('reg.exe', args);
    } catch (cause) {
      throw new Error(message, {cause});
    }
  }
}

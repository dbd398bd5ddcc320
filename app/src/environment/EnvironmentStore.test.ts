/*
 * Runs the store on a temporary folder with fake tool runners, so neither the registry nor
 * `launchctl` is touched. `createWindows` keeps the registry in a map and answers like `reg.exe`;
 * the macOS test does the same for a login session, and the Linux cases only pass an `env` object.
 * Every test starts with an empty folder and a silenced `console.warn`, and both are undone
 * afterwards.
 */
import {mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import iconv from 'iconv-lite';
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {type EnvironmentOptions, EnvironmentStore, readDefaults} from './EnvironmentStore.ts';
import type {ToolRunner} from './runTool.ts';

let directory: string;
let warn: ReturnType<typeof vi.spyOn>;
/**
 * These two are the shipped variables. Some expectations below count on there being no others,
 * such as the list lengths of 2.
 */
const ENDPOINT = 'NVRA_ROREZUVU_ENDPOINT';
const TOKEN = 'NVRA_ROREZUVU_TOKEN';
/**
 * The blanks around the description show that it is trimmed when stored.
 */
const MINE = {key: 'MY_VARIABLE', description: ' mine '};
/**
 * A function, since `directory` changes before every test.
 */
const historyFile = () => join(directory, 'environment-values.history.json');
const userFile = () => join(directory, 'environment-variables.user.json');

beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'workbench-test-'));
  warn = vi.spyOn(console, 'warn').mockReturnValue();
});

afterEach(() => {
  rmSync(directory, {recursive: true});
  vi.restoreAllMocks();
});

/** The registry as `reg.exe` shows it, on a machine whose console writes Chinese in its old code page. */
function createWindows(values: Record<string, [type: string, value: string]> = {}) {
  const runs: string[] = [];
  const run: ToolRunner = async (program, args) => {
    // The PowerShell script is long, so only the program name is recorded. For `reg.exe` the first
    // four arguments are enough to show the command and the variable.
    runs.push(program === 'powershell.exe' ? program : args.slice(0, 4).join(' '));
    // Follows the positions in `add KEY /v name /t type /d value /f`. The shorter `query` and
    // `delete` share the first four, which leaves only `key` of use.
    const [command, , , key, , type, , value] = args;
    // The lookup of the code page is a `query` too, so it must be answered before the general
    // case.
    if (args.at(-1) === 'OEMCP') {
      return Buffer.from('\r\n    OEMCP    REG_SZ    936\r\n');
    }
    if (command === 'add') {
      values[key] = [type, value];
    } else if (command === 'delete') {
      delete values[key];
    } else if (command === 'query') {
      if (!values[key]) {
        // `reg.exe` fails for a missing value, and the store has to take that as absent.
        throw new Error('status 1');
      }
      // In this encoding the Chinese value would come out garbled if the output were decoded as
      // UTF-8.
      return iconv.encode(
        `\r\nHKEY_CURRENT_USER\\Environment\r\n    ${[key, ...values[key]].join('    ')}\r\n\r\n`,
        'gbk',
      );
    }
    return Buffer.alloc(0);
  };
  return {values, runs, options: {directory, platform: 'win32', run, env: {}} satisfies EnvironmentOptions};
}

describe('values', () => {
  test('are written, read again, and remembered with the latest first', async () => {
    // The blank inside the value checks that parsing does not stop at the first word.
    const {values, runs, options} = createWindows({[ENDPOINT]: ['REG_SZ', '旧 值']});
    const store = new EnvironmentStore(options);
    expect((await store.getEnvironmentState()).values).toEqual({
      [ENDPOINT]: {exists: true, value: '旧 值'},
      [TOKEN]: {exists: false, value: ''},
    });
    // The blank and the line break are trimmed away. An empty string is written as an empty
    // variable, not removed.
    await store.setEnvironmentValues({[ENDPOINT]: ' ws://a\n', [TOKEN]: ''});
    expect(values).toEqual({[ENDPOINT]: ['REG_SZ', 'ws://a'], [TOKEN]: ['REG_SZ', '']});
    // Two variables were written but announced once.
    expect(runs.filter(name => name === 'powershell.exe')).toHaveLength(1);
    const state = await store.setEnvironmentValues({[ENDPOINT]: '旧 值', [TOKEN]: null});
    expect(state.history).toEqual({[ENDPOINT]: ['旧 值', 'ws://a'], [TOKEN]: ['']});
    expect(values).toEqual({[ENDPOINT]: ['REG_SZ', '旧 值']});
    expect(statSync(historyFile()).mode & 0o777).toBe(0o600);
  });

  test('that name other variables go on doing so', async () => {
    // The type must survive the overwrite, or `%TEMP%` would become plain text.
    const {values, options} = createWindows({[TOKEN]: ['REG_EXPAND_SZ', '%USERPROFILE%']});
    await new EnvironmentStore(options).setEnvironmentValues({[TOKEN]: '%TEMP%'});
    expect(values[TOKEN]).toEqual(['REG_EXPAND_SZ', '%TEMP%']);
  });

  test('are all checked before the first is written', async () => {
    const {runs, options} = createWindows();
    const store = new EnvironmentStore(options);
    // The last two cases start with a valid token, which must not be written before the bad entry
    // is found.
    for (const [values, message] of [
      [undefined, '环境变量配置必须是对象'],
      [{[TOKEN]: 'x', PATH: 'y'}, '不允许修改环境变量 PATH'],
      [{[TOKEN]: 'x', [ENDPOINT]: 5}, `${ENDPOINT} 必须是字符串或 null`],
    ] as const) {
      await expect(store.setEnvironmentValues(values)).rejects.toThrow(message);
    }
    // Not even a query ran: the checks come before any use of the system.
    expect(runs).toEqual([]);
  });

  test('before one that cannot be written stay, and so does their history', async () => {
    const {options} = createWindows();
    // Lets the endpoint through and fails on the token, which is second in the map.
    const run: ToolRunner = (program, args) =>
      args[0] === 'add' && args[3] === TOKEN ? Promise.reject(new Error('denied')) : options.run(program, args);
    const store = new EnvironmentStore({...options, run});
    await expect(store.setEnvironmentValues({[ENDPOINT]: 'a', [TOKEN]: 'b'})).rejects.toThrow(`无法写入 ${TOKEN}`);
    // The endpoint was written before the failure, so its value is remembered. The token never got
    // that far.
    expect((await store.getEnvironmentState()).history).toEqual({[ENDPOINT]: ['a']});
  });

  test('cannot be written on other systems', async () => {
    const store = new EnvironmentStore({directory, platform: 'linux', env: {[TOKEN]: 'x'}});
    expect(await store.getEnvironmentState()).toMatchObject({supported: false, values: {[TOKEN]: {value: 'x'}}});
    await expect(store.setEnvironmentValues({[TOKEN]: 'y'})).rejects.toThrow('暂不支持 linux 的用户级环境变量写入');
    // The write fails before the history is saved, so no file appears.
    expect(readdirSync(directory)).toEqual([]);
  });
});

describe("the user's own variables", () => {
  test('are added, deleted with their value, and find their history again', async () => {
    const {values, options} = createWindows();
    const store = new EnvironmentStore(options);
    // Trimmed first and cut afterwards: the leading blank does not use up one of the 100
    // characters.
    const {variables} = await store.addEnvironmentVariable({...MINE, description: ` ${'长'.repeat(150)}`});
    expect(variables.at(-1)).toEqual({key: 'MY_VARIABLE', description: '长'.repeat(100), custom: true});
    await store.setEnvironmentValues({MY_VARIABLE: 'v'});
    // Only the shipped variables are left. The history stays, as the last line of this test shows.
    expect((await store.deleteEnvironmentVariable('MY_VARIABLE')).variables).toHaveLength(2);
    expect(values).toEqual({});
    expect((await store.addEnvironmentVariable(MINE)).history['MY_VARIABLE']).toEqual(['v']);
  });

  // A lower-case name, a leading digit and a missing description all end in the same message.
  test.each([
    ['add', {key: 'my', description: ''}, '环境变量名称只能包含大写字母'],
    ['add', {key: '1A', description: ''}, '环境变量名称只能包含大写字母'],
    ['add', {key: 'A'}, '环境变量名称只能包含大写字母'],
    ['add', {key: TOKEN, description: ''}, `${TOKEN} 已存在`],
    ['delete', 'a', '环境变量名称无效'],
    ['delete', TOKEN, '默认环境变量不能删除'],
    ['delete', 'OTHER', 'OTHER 不存在'],
  ])('%s %j fails with "%s"', async (operation, argument, message) => {
    const store = new EnvironmentStore({directory, platform: 'linux', env: {}});
    await expect(
      operation === 'add' ? store.addEnvironmentVariable(argument) : store.deleteEnvironmentVariable(argument),
    ).rejects.toThrow(message);
  });

  test('asked for twice at once are added once', async () => {
    const store = new EnvironmentStore({directory, platform: 'linux', env: {}});
    // The second call waits for the first and then finds the name in the file. If they overlapped,
    // both could read the file before either had written it.
    const results = await Promise.allSettled([store.addEnvironmentVariable(MINE), store.addEnvironmentVariable(MINE)]);
    expect(results.map(({status}) => status)).toEqual(['fulfilled', 'rejected']);
  });
});

describe('files', () => {
  test('that cannot be understood are kept beside the new ones', async () => {
    // One bad entry makes the whole file invalid, so the good `OK` is not listed either.
    writeFileSync(userFile(), '{"variables": [{"key": "OK", "description": ""}, {"key": "bad"}]}');
    const store = new EnvironmentStore({directory, platform: 'linux', env: {}});
    expect((await store.getEnvironmentState()).variables).toHaveLength(2);
    expect(warn).toHaveBeenCalledWith('[environment] ignored invalid user variable config', expect.any(String));
    await store.addEnvironmentVariable(MINE);
    // The name of the copy ends in a random id, so it is found by its middle part.
    const kept = readdirSync(directory).find(name => name.includes('invalid'))!;
    expect(readFileSync(join(directory, kept), 'utf8')).toContain('"OK"');
    // The new file starts from an empty list; `OK` lives on only in the copy.
    expect(JSON.parse(readFileSync(userFile(), 'utf8'))).toEqual({
      version: 1,
      variables: [{key: 'MY_VARIABLE', description: 'mine'}],
    });
  });

  test('that cannot be read are not written either', async () => {
    const {values, options} = createWindows();
    // A folder instead of the file makes reading fail, also for root.
    mkdirSync(historyFile());
    const store = new EnvironmentStore(options);
    // Showing the state tolerates the failed read, while the change below refuses to go on.
    expect((await store.getEnvironmentState()).history).toEqual({});
    await expect(store.setEnvironmentValues({[TOKEN]: 'x'})).rejects.toThrow('无法读取');
    expect(values).toEqual({});
  });

  test('give what is right in them', async () => {
    // ` a` is trimmed and then equals the later `a`, and 5 is no text. `small` is no valid name,
    // and the endpoint has no list.
    writeFileSync(
      historyFile(),
      JSON.stringify({history: {[TOKEN]: [' a', 5, 'a', 'b'], small: ['x'], [ENDPOINT]: 'y'}}),
    );
    const store = new EnvironmentStore({directory, platform: 'linux', env: {}});
    expect((await store.getEnvironmentState()).history).toEqual({[TOKEN]: ['a', 'b']});
  });
});

test('on macOS an agent makes a value last', async () => {
  const runs: string[] = [];
  const session: Record<string, string> = {};
  // For `setenv`, `getenv` and `unsetenv` the second argument is the variable's name; for the
  // other commands it is the domain, which is ignored here.
  const run: ToolRunner = async (program, [command, key, value]) => {
    runs.push(`${program} ${command}`);
    if (command === 'setenv') {
      session[key] = value;
    } else if (command === 'unsetenv') {
      delete session[key];
    }
    // Prints an empty line for empty and missing variables alike, so the store has to tell them
    // apart by other means.
    return Buffer.from(command === 'getenv' ? `${session[key] ?? ''}\n` : '');
  };
  const store = new EnvironmentStore({directory, platform: 'darwin', run, env: {}, home: directory});
  // Holds all five characters that need escaping in XML.
  const value = `<"a" & 'b'>`;
  expect((await store.setEnvironmentValues({[TOKEN]: value, [ENDPOINT]: ''})).values).toEqual({
    [TOKEN]: {exists: true, value},
    [ENDPOINT]: {exists: true, value: ''},
  });
  // The calls for the token: read the old value for the history, unload the old agent, set the
  // value, load the new agent.
  expect(runs.slice(0, 4)).toEqual(
    ['getenv', 'bootout', 'setenv', 'bootstrap'].map(command => `/bin/launchctl ${command}`),
  );
  const agents = join(directory, 'Library/LaunchAgents');
  // The third line of the file, after the XML declaration and the document type.
  expect(readFileSync(join(agents, 'com.nvramp.rorezuvu.env.nvra_rorezuvu_token.plist'), 'utf8').split('\n')[2]).toBe(
    '<plist version="1.0"><dict><key>Label</key><string>com.nvramp.rorezuvu.env.nvra_rorezuvu_token</string>' +
      '<key>ProgramArguments</key><array><string>/bin/launchctl</string><string>setenv</string>' +
      `<string>${TOKEN}</string><string>&lt;&quot;a&quot; &amp; &apos;b&apos;&gt;</string></array>` +
      '<key>RunAtLoad</key><true/></dict></plist>',
  );
  expect((await store.setEnvironmentValues({[TOKEN]: null})).values[TOKEN].exists).toBe(false);
  // The agent of the removed token is gone; the one of the empty endpoint stays.
  expect(readdirSync(agents)).toHaveLength(1);
});

test('the defaults that the program is shipped with are checked', () => {
  // A missing list is an error here, unlike in the user's file, where it means no variables.
  expect(() => readDefaults({})).toThrow('environment-variables.json 格式无效');
  expect(() => readDefaults({variables: [MINE, MINE]})).toThrow('environment-variables.json 包含重复变量');
});

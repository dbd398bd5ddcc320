/*
 * Checks generated commands by what they do: a request is turned into a command, the command is
 * run, and what reaches a local HTTP server is compared with the request. Commands for a POSIX
 * shell run in bash; those for the Windows prompt are first split by readers that imitate Windows
 * and then passed to curl as arguments; PowerShell scripts are only read, apart from a few
 * comparisons of exact text. The server appends to the shared array "received", which is emptied
 * before each test. Commands run in a scratch folder, where a new file would show that a part of a
 * request was executed.
 */
import {execFile, spawnSync} from 'node:child_process';
import {mkdtemp, readdir, rm, writeFile} from 'node:fs/promises';
import {createServer, type Server} from 'node:http';
import type {AddressInfo} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterAll, beforeAll, beforeEach, describe, expect, it} from 'vitest';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {FetchStyle, generateCurlCommand, generateFetchCall, generatePowerShellCommand} from './copyCommands.ts';

/**
 * Only a failure to start the program sets "error". One that starts but rejects "--version" counts
 * as present.
 */
const isMissing = (program: string): boolean => Boolean(spawnSync(program, ['--version']).error);
const cannotRun = isMissing('curl') || isMissing('bash');

/**
 * A request as the server got it. The raw bytes are kept beside the text, because decoding
 * replaces bytes that aren't valid UTF-8.
 */
interface Sent {
  method: string;
  path: string;
  headers: Record<string, string>;
  body: string;
  bytes: Buffer;
}

let server: Server;
let origin: string;
let folder: string;
let received: Sent[] = [];

beforeAll(async () => {
  server = createServer((message, response) => {
    const chunks: Buffer[] = [];
    message.on('data', chunk => chunks.push(chunk));
    message.on('end', () => {
      const headers: Record<string, string> = {};
      for (const [name, value] of Object.entries(message.headers)) {
        // Node.js gives header values with one character per byte. Turning them back into bytes
        // and reading these as UTF-8 restores "李" from its three characters.
        headers[name] = Buffer.from(String(value), 'latin1').toString();
      }
      // Joined before decoding, since a character may be split between two chunks.
      const bytes = Buffer.concat(chunks);
      // Recorded before the response is sent, so the entry exists by the time a client has its
      // answer.
      received.push({method: message.method ?? '', path: message.url ?? '', headers, body: String(bytes), bytes});
      response.end('ok');
    });
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  folder = await mkdtemp(join(tmpdir(), 'copied-'));
  // A file whose content would appear if a command took a value for a file name.
  await writeFile(join(folder, 'session'), 'localhost\tFALSE\t/\tFALSE\t0\tsecret\tfile');
});
afterAll(async () => {
  server.close();
  await rm(folder, {recursive: true});
});
beforeEach(() => {
  received = [];
});

/**
 * Headers given as an array can repeat a name or differ only in its case, as "accept" and "Accept"
 * do below.
 */
interface Given {
  url?: string;
  method?: string;
  headers?: Record<string, string> | Array<[string, string]>;
  body?: string;
}

/**
 * A path is completed with the address of the server, so this can only be called once beforeAll
 * has run. Other addresses are taken as they are, even without a scheme.
 */
function createRequest({url = '/', method = 'GET', headers = {}, body}: Given = {}): NetworkRequest {
  const request = NetworkRequest.create('1', url.startsWith('/') ? origin + url : url, '', null, '', null);
  request.requestMethod = method;
  const entries = Array.isArray(headers) ? headers : Object.entries(headers);
  request.setRequestHeaders(entries.map(([name, value]) => ({name, value})));
  // An empty string is a body too, and differs from none: only undefined becomes null here.
  request.setRequestFormData(body !== undefined, body ?? null);
  return request;
}

/**
 * Rejects if the program fails or runs out of time, with its error output in the message.
 */
function run(file: string, args: readonly string[], input?: string): Promise<void> {
  return new Promise((resolve, reject) => {
    // The locale "C" makes quoting hardest. The time limit is for a command that waits for more input.
    const options = {cwd: folder, env: {PATH: process.env.PATH, LC_ALL: 'C', PATHX: 'leaked'}, timeout: 25_000};
    const child = execFile(file, args, options, (error, _output, message) =>
      error ? reject(new Error(`${error.message} ${message}`)) : resolve(),
    );
    // The input is closed even if there is none, so a program that reads it gets an end instead of
    // waiting.
    child.stdin?.end(input ?? '');
  });
}

// ---- How Windows reads a command line

/**
 * Parses a line as the Windows command prompt does: carets escape, quotes protect, percent signs refer to variables,
 * and a line feed ends the command.
 */
function readByCommandPrompt(line: string): string[] {
  const commands = [''];
  let isQuoted = false;
  // The names that count as set variables. A reference to another name stays as it is, which is
  // what carets rely on: in "^%^PATHX^%" the name reads "^PATHX^".
  const variables = new Set(['PATH', 'PATHX', '=ExitCode', 'a']);
  // Variables are replaced before carets and quotes are looked at, so quotes don't protect a
  // percent sign. The optional part after the colon covers forms such as "%PATH:~0,3%".
  const expanded = line.replace(/%([^%:]+)(?::[^%]*)?%/g, (all, name) => (variables.has(name) ? 'EXPANDED' : all));
  // The double negation matches control characters other than the line feed.
  expect(line, 'the prompt drops carriage returns, and takes other control characters for keys').not.toMatch(
    /[^\P{Cc}\n]/u,
  );
  for (let i = 0; i < expanded.length; i++) {
    let character = expanded[i];
    // The caret disappears and the next character loses its meaning, so an escaped quote doesn't
    // switch isQuoted. Within quotes a caret is an ordinary character.
    if (character === '^' && !isQuoted) {
      character = expanded[++i];
      if (character === '\n') {
        // For a caret and two line feeds, the first feed is skipped and the second is kept as
        // text. That is how a line break gets into an argument.
        character = expanded[++i]; // The command continues on the next line, whose first character is escaped.
      }
    } else if (character === '"') {
      // The quote also stays in the text, because readArguments() needs it afterwards.
      isQuoted = !isQuoted;
    } else if (character === '\n' || (!isQuoted && '&|<>'.includes(character))) {
      // An operator that isn't escaped starts another command, so text that escapes its quoting
      // shows up as an additional entry.
      commands.push('');
      continue;
    }
    commands[commands.length - 1] += character;
  }
  return commands.map(command => command.trim());
}

/** Splits a command line into arguments as Windows programs do: backslashes are special only before a quote. */
function readArguments(command: string): string[] {
  const args: string[] = [];
  // Null means that no argument has begun, unlike an empty string, which is an argument written as
  // two quotes.
  let argument: string | null = null;
  let isQuoted = false;
  // Takes a run of backslashes together with the quote after it, or else a single character.
  // Backslashes without a quote behind them thus pass one by one as plain text.
  for (const [token, backslashes, quote] of command.matchAll(/(\\*)(")|./gs)) {
    if (quote) {
      // Two backslashes stand for one, and repeat() rounds down: three before a quote leave one,
      // and the odd one makes the quote literal.
      argument = (argument ?? '') + '\\'.repeat(backslashes.length / 2);
      if (backslashes.length % 2) {
        argument += '"';
      } else {
        isQuoted = !isQuoted;
      }
    } else if (/\s/.test(token) && !isQuoted) {
      args.push(...(argument === null ? [] : [argument]));
      argument = null;
    } else {
      argument = (argument ?? '') + token;
    }
  }
  return [...args, ...(argument === null ? [] : [argument])];
}

/**
 * Runs curl with the arguments that Windows would give it. If the line pipes a body from
 * PowerShell, the base64 in it is decoded here and becomes the input of curl.
 */
async function runOnWindows(line: string): Promise<void> {
  const commands = readByCommandPrompt(line);
  const [, base64] = commands[0].match(/^powershell .*FromBase64String\('([A-Za-z0-9+/=]*)'\)/) ?? [];
  // The only second command allowed is curl behind the PowerShell part. Any other split means that
  // an operator from the request took effect.
  expect(commands).toHaveLength(base64 === undefined ? 1 : 2);
  const [program, ...args] = readArguments(commands.at(-1) as string);
  expect(program).toBe('curl');
  await run('curl', ['-s', ...args], base64 && Buffer.from(base64, 'base64').toString());
}

// ---- How PowerShell reads one

/** The values of all strings in double quotes. */
function readPowerShellTexts(script: string): string[] {
  const texts: string[] = [];
  let rest = script;
  for (let start = rest.indexOf('"'); start !== -1; start = rest.indexOf('"')) {
    // The string ends at the first quote without a backtick before it; a backtick always takes the
    // next character along.
    const [text] = rest.slice(start).match(/^"(?:`.|[^`"])*"/s) ?? [''];
    const value = text.slice(1, -1).replace(/\$\(\[char\](\d+)\)|`(.)|(.)/gs, (_, code, escaped, plain) => {
      // A dollar sign left bare would start an expansion. Only the form with a character code is
      // accepted, and it is matched before this.
      expect(plain, 'nothing else is expanded').not.toBe('$');
      expect(escaped ?? '`').toMatch(/[`$"]/);
      // The codes are UTF-16 units: "🌶" comes as 55356 and 57142, which make one character again
      // when joined.
      return code ? String.fromCharCode(code) : (escaped ?? plain);
    });
    texts.push(value);
    rest = rest.slice(start + text.length);
  }
  return texts;
}

// ---- What apps send

const EVIL = `"'; touch canary; $(touch canary) \`touch canary\` & echo x > canary | %PATHX% %PATH:~0,3% %=ExitCode% !! \\ ^ \\" ~ #`;
/**
 * Each entry has a name, the request and, where the server should get something else, the parts
 * that differ. EVIL combines quotes, operators, substitutions and variables of several shells; its
 * commands would create a file called "canary" if one of them ran.
 */
const cases: Array<[string, Given, Partial<Sent>?]> = [
  ['only an address', {url: '/a?b=c&d=%20e%PATHX%[1]{x,y}'}],
  ['an address with quotes', {url: `/it's?q="!$(touch`}, {path: `/it's?q="!$(touch`}],
  ['an address as the code wrote it', {url: '/a b\nc'}, {path: '/a%20b%0Ac'}],
  ['an address in Chinese', {url: '/茶?q=值'}, {path: '/%E8%8C%B6?q=%E5%80%BC'}],
  ['all that is special to shells', {method: 'POST', headers: {'x-evil': EVIL}, body: EVIL}],
  ['all of it in lines', {method: 'PUT', body: `${EVIL}\n${EVIL}\n\n%\n`}],
  ['carriage returns and tabs', {method: 'POST', body: '--b\r\n\tx: "1"\r\n\r\n%41'}],
  ['characters that no argument holds', {method: 'POST', body: "a\0b%s\\n'\x1b\x03!\x7f"}],
  ['a hyphen before them', {method: 'POST', body: '--boundary\0'}],
  ['Chinese, emoji and C1 controls', {method: 'POST', headers: {'x-name': '李'}, body: '不要辣\u0085🌶!'}],
  ['JSON', {method: 'POST', body: JSON.stringify({path: 'C:\\', note: 'a\nb "c"'})}],
  ['a body that looks like a file', {method: 'POST', body: '@session'}],
  ['an empty body', {method: 'POST', body: ''}],
  ['a body with GET', {body: '{}', headers: {'content-length': '2'}}],
  ['the length of an unknown body', {method: 'POST', headers: {'content-length': '7', 'x-a': '1'}}],
  ['nothing but headers', {method: 'HEAD'}],
  ['an empty header', {headers: {'x-empty': '', 'x-full': '1'}}],
  ['a header that looks like a file', {headers: {'@session': '1', 'x-a': '1'}}, {headers: {'x-a': '1'}}],
  ['a header in two lines', {headers: {'x-a': '1\r\nx-b: 2'}}, {headers: {'x-a': '1  x-b: 2'}}],
  ['cookies', {headers: {Cookie: 'a="1; 2"; b=$HOME'}}],
  ['a cookie without a value', {headers: {cookie: 'session'}}],
];

describe.each(cases)('a request with %s', (_name, given, changed) => {
  // The defaults repeat those of createRequest(), except that a missing body is compared as an
  // empty one, since the server can't tell them apart.
  const {url = '/', method = 'GET', headers = {}, body = ''} = given;
  const expectSent = () => {
    expect(received).toHaveLength(1);
    const [sent] = received;
    // The empty object comes last to override the headers in "changed". It matches any headers,
    // which are then compared one by one below.
    expect(sent).toMatchObject({method, path: url, body, ...changed, headers: {}});
    const typeOf = (all: object) => Object.entries(all).find(([name]) => /^content-type$/i.test(name))?.[1];
    // If the request has no content type, none may arrive: curl would add the one for forms to a
    // body by itself.
    expect(typeOf(sent.headers)).toBe(typeOf(headers));
    // The length is left out, since the client that repeats the request works it out from the body
    // it sends.
    const expected =
      changed?.headers ?? Object.fromEntries(Object.entries(headers).filter(([k]) => k !== 'content-length'));
    for (const [name, value] of Object.entries(expected)) {
      expect(sent.headers[name.toLowerCase()]).toBe(value);
    }
    // Catches headers that got lost or were added, for example if a line break in "1\r\nx-b: 2"
    // had started a second header.
    expect(Object.keys(sent.headers).filter(name => name.startsWith('x-'))).toEqual(
      Object.keys(expected).filter(name => name.startsWith('x-')),
    );
  };

  it.skipIf(cannotRun)('is sent again by a shell', async () => {
    await run('bash', ['--norc', '-c', await generateCurlCommand(createRequest(given), 'unix')]);
    expectSent();
    // The file from the setup must still be alone; "canary" would be listed beside it.
    expect(await readdir(folder)).toEqual(['session']);
  });

  it.skipIf(cannotRun)('is sent again by the command prompt', async () => {
    await runOnWindows(await generateCurlCommand(createRequest(given), 'win'));
    expectSent();
    expect(await readdir(folder)).toEqual(['session']);
  });

  it('is what PowerShell reads', async () => {
    const script = await generatePowerShellCommand(createRequest(given));
    const texts = readPowerShellTexts(script);
    expect(texts).toContain(origin + (changed?.path ?? url));
    if (given.body !== undefined) {
      // The body is the last argument of the script, so its string comes last too.
      expect(texts.at(-1)).toBe(body);
    }
    // Other headers may go elsewhere in the script, as cookies do, so only those starting with
    // "x-" are looked for.
    const expected = Object.entries(changed?.headers ?? headers).filter(([name]) => name.startsWith('x-'));
    expect(texts).toEqual(expect.arrayContaining(expected.flat()));
  });
});

it.skipIf(cannotRun)('sends every byte of an uploaded file again', async () => {
  // The values 0 to 255, many of which form no valid UTF-8, so a detour through text would change
  // them.
  const bytes = Buffer.from(Array.from({length: 256}, (_, i) => i));
  const request = createRequest({method: 'POST'});
  request.setBinaryRequestFormData(bytes.toString('base64'));
  await run('bash', ['--norc', '-c', await generateCurlCommand(request, 'unix')]);
  expect(received[0].bytes).toEqual(bytes);
  // Code made by new Function sees only globals, so this calls the real fetch of Node.js. Its
  // request is the second to arrive, hence index 1 below.
  await new Function(`return ${await generateFetchCall(request, FetchStyle.NODE_JS)}`)();
  expect(received[1].bytes).toEqual(bytes);
  for (const command of [await generateCurlCommand(request, 'win'), await generatePowerShellCommand(request)]) {
    expect(command).toContain(bytes.toString('base64'));
  }
});

it.skipIf(cannotRun)('sends a body again that is longer than an argument of a program may be', async () => {
  // Three characters, of which "茶" takes three bytes: 135,000 characters or 225,000 bytes. The
  // hyphen in front and the percent signs would mean something to printf if they weren't escaped.
  const body = '-茶%'.repeat(45_000);
  // The script goes in as input, because as an argument of "-c" it would itself exceed the limit.
  await run('bash', ['--norc'], await generateCurlCommand(createRequest({method: 'POST', body}), 'unix'));
  // Comparing to a boolean keeps a failure from printing the whole body.
  expect(received[0].body === body).toBe(true);
});

it('runs nothing that is hidden in the bytes of a body', async () => {
  const request = createRequest({method: 'POST'});
  // Starts like base64 and goes on with a quote and a statement, which would run if the text were
  // pasted into the code unchanged.
  request.setBinaryRequestFormData(`/w=="'); globalThis.ran = true; //`);
  // The stub takes the place of fetch, so the generated code runs without sending anything.
  await new Function('fetch', await generateFetchCall(request, FetchStyle.BROWSER))(() => {});
  expect(globalThis).not.toHaveProperty('ran');
  for (const command of [await generatePowerShellCommand(request), await generateCurlCommand(request, 'win')]) {
    expect(command).not.toContain('ran =');
  }
});

it.skipIf(cannotRun || isMissing('dash'))("runs nothing of a request in a shell that does not know $'…'", async () => {
  const evil = "'; touch canary; #";
  const request = createRequest({method: 'POST', headers: {'x-evil': evil}, body: evil});
  // Such a shell may send something garbled or fail, and either is fine here. What counts is that
  // no file appears.
  await run('dash', ['-c', await generateCurlCommand(request, 'unix')]).catch(() => {});
  expect(await readdir(folder)).toEqual(['session']);
});

it.skipIf(cannotRun)('takes no address for an option', async () => {
  // The address doesn't start with a slash, so createRequest() leaves it alone and the command
  // begins with "-x" unless it is marked as an address.
  const command = await generateCurlCommand(createRequest({url: `-x${origin}`}), 'unix');
  // As an option, it would name a proxy that receives the request.
  await run('bash', ['--norc', '-c', `${command} http://127.0.0.1:1/`]).catch(() => {});
  // If "-x" were taken for an option, the request for the second address would arrive at this
  // server as its proxy.
  expect(received).toEqual([]);
});

it('calls fetch as the app did', async () => {
  const given = {
    url: '/?a="b"',
    method: 'POST',
    headers: [
      ['X-B', ' 2 '],
      ['accept', 'a'],
      ['Accept', 'b'],
      ['Cookie', 'id="1"; tea=茶'],
      ['X-Name', '李'],
      ['Referer', 'http://shop.example/'],
      [':authority', 'x'],
    ] as Array<[string, string]>,
    body: `${EVIL}\n\u2028`,
  };
  // Passes fetch as a parameter, so the same code can call the real function or a stub.
  const call = (code: string, fetch: (...args: unknown[]) => unknown) => new Function('fetch', `return ${code}`)(fetch);

  await call(
    await generateFetchCall(createRequest(given), FetchStyle.NODE_JS),
    fetch as (...args: unknown[]) => unknown,
  );
  // The two "accept" headers are combined, the spaces around "2" are gone and ":authority" is
  // dropped.
  expect(received).toMatchObject([
    {
      method: 'POST',
      body: given.body,
      headers: {accept: 'a, b', 'x-b': '2', 'x-name': '李', cookie: 'id="1"; tea=茶', referer: 'http://shop.example/'},
    },
  ]);

  const browserCall = await generateFetchCall(createRequest(given), FetchStyle.BROWSER);
  // The stub returns its arguments. Scripts in a page can't set cookies or the referrer as
  // headers, so the cookie shows only as "include" and the referrer as an option. "李" becomes
  // three characters, one for each of its bytes in UTF-8.
  expect(call(browserCall, (...args) => args)).toEqual([
    `${origin}/?a="b"`,
    {
      headers: {accept: 'a, b', 'x-b': '2', 'x-name': 'æ\x9d\x8e'},
      referrer: 'http://shop.example/',
      body: given.body,
      method: 'POST',
      mode: 'cors',
      credentials: 'include',
    },
  ]);
  // Undefined options vanish from the JSON while null stays, so there is a body but no headers.
  // Without cookies or authorization, the credentials are "omit".
  expect(await generateFetchCall(createRequest({url: 'https://a.example/'}), FetchStyle.BROWSER)).toBe(
    'fetch("https://a.example/", {\n  "body": null,\n  "method": "GET",\n  "mode": "cors",\n  "credentials": "omit"\n});',
  );
  // A space isn't allowed in a header name, so generating fails instead of giving code that would
  // fail later.
  await expect(generateFetchCall(createRequest({headers: {'a b': '1'}}), FetchStyle.BROWSER)).rejects.toThrow('a b');
});

it('reads well', async () => {
  const request = createRequest({url: 'https://a.example/x%20y', headers: {accept: '*/*', 'x-mood': 'wow!'}});
  // Adds "--insecure" as the last argument. With the address and two headers that makes four, and
  // from three on each gets its own line.
  request.setSecurityState('insecure');
  // Only the header with "!" needs the longer form of quoting; the others stay in plain quotes.
  expect(await generateCurlCommand(request, 'unix')).toBe(
    "curl 'https://a.example/x%20y' \\\n  -H 'accept: */*' \\\n  -H $'x-mood: wow\\u0021' \\\n  --insecure",
  );
  // In "%20" the caret stands before the percent sign and also after it, so no variable name can
  // be read there.
  expect(await generateCurlCommand(request, 'win')).toBe(
    'curl ^"https://a.example/x^%^20y^" ^\n  -H ^"accept: */*^" ^\n  -H ^"x-mood: wow^!^" ^\n  --insecure',
  );
  const withCookie = createRequest({
    url: 'https://a.example/',
    method: 'POST',
    headers: {cookie: 'a=1', 'user-agent': 'Shop', accept: '*/*', 'x-a': '$1', 'X-A': '2'},
    body: 'é',
  });
  // The user agent and the cookie move into the session, and "x-a" and "X-A" share one entry,
  // since keys of a PowerShell table ignore case. "é" is outside ASCII, so it is written as code
  // 233 and the body is passed as UTF-8 bytes.
  expect(await generatePowerShellCommand(withCookie)).toBe(
    [
      '$session = New-Object Microsoft.PowerShell.Commands.WebRequestSession',
      '$session.UserAgent = "Shop"',
      '$session.Cookies.Add((New-Object System.Net.Cookie("a", "1", "/", "a.example")))',
      'Invoke-WebRequest -UseBasicParsing -Uri "https://a.example/" `',
      '-Method "POST" `',
      '-WebSession $session `',
      '-Headers @{',
      '"accept"="*/*"',
      '  "x-a"="`$1, 2"',
      '} `',
      '-Body ([System.Text.Encoding]::UTF8.GetBytes("$([char]233)"))',
    ].join('\n'),
  );
});

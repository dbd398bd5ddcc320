import {toBase64} from '#core/platform/StringUtilities.ts';
import {encodeURL} from '#core/sdk/network/encodeURL.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

// Generates commands that repeat a request. Whatever the request contains, a command only sends that request and runs
// nothing else.

export const FetchStyle = Object.freeze({BROWSER: 0, NODE_JS: 1});
export type FetchStyle = (typeof FetchStyle)[keyof typeof FetchStyle];

/** The shell that a command is for: the Windows command prompt or a POSIX shell. */
export type CurlPlatform = 'win' | 'unix';

/** The characters of a valid header name. */
const TOKEN = /^[\w!#$%&'*+.^`|~-]+$/;

const wordsOf = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/));

function headerOf(request: NetworkRequest, wanted: string): string | undefined {
  return request.requestHeaders().find(({name}) => name.toLowerCase() === wanted)?.value;
}

/** The headers in the form that HTTP/1 can send: without pseudo-headers, and each on one line. */
function sendableHeaders(request: NetworkRequest, excluded: ReadonlySet<string>): NameValue[] {
  return request
    .requestHeaders()
    .filter(({name}) => TOKEN.test(name) && !excluded.has(name.toLowerCase()))
    .map(({name, value}) => ({name, value: value.replace(/[\r\n\0]/g, ' ')}));
}

// ---- fetch

/** Headers that scripts can't set with `fetch`. */
const NOT_FOR_FETCH = wordsOf(`
  method path scheme version accept-charset accept-encoding access-control-request-headers
  access-control-request-method connection content-length cookie cookie2 date dnt expect host keep-alive origin referer
  te trailer transfer-encoding upgrade via user-agent`);

/** Stands for a body that no text can hold. */
const BYTES = '\0';

/** Throws if `fetch` would reject a header. */
export async function generateFetchCall(request: NetworkRequest, style: FetchStyle): Promise<string> {
  const bytes = await request.requestBinaryFormData();
  const body = bytes === null ? await request.requestFormData() : BYTES;
  const headers = fetchHeaders(request.requestHeaders());
  const referrer = headerOf(request, 'referer');
  const referrerPolicy = request.referrerPolicy() || undefined;
  const cookie = headerOf(request, 'cookie');
  const {requestMethod: method} = request;

  if (style === FetchStyle.NODE_JS) {
    const hasReferrer = referrer !== undefined;
    const allHeaders = {
      ...headers,
      cookie,
      ...(hasReferrer && {Referer: referrer, 'Referrer-Policy': referrerPolicy}),
    };
    const policy = hasReferrer ? undefined : referrerPolicy;
    return fetchCall(request, bytes, {headers: allHeaders, referrerPolicy: policy, body, method});
  }
  const hasCredentials =
    cookie !== undefined ||
    headerOf(request, 'authorization') !== undefined ||
    request.includedRequestCookies().length > 0;
  const credentials = hasCredentials ? 'include' : 'omit';
  return fetchCall(request, bytes, {headers, referrer, referrerPolicy, body, method, mode: 'cors', credentials});
}

function fetchCall(
  request: NetworkRequest,
  bytes: string | null,
  {headers, ...options}: {headers: Record<string, string | undefined>} & Record<string, unknown>,
): string {
  const sent = Object.entries(headers).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, asBytes(value)]],
  );
  const init = {headers: sent.length ? Object.fromEntries(sent) : undefined, ...options};
  const text = JSON.stringify(init, null, 2);
  const body = `"body": Uint8Array.from(atob("${bytes}"), byte => byte.charCodeAt(0))`;
  const call = bytes === null ? text : text.replace(`"body": ${JSON.stringify(BYTES)}`, body);
  return `fetch(${JSON.stringify(request.url())}, ${call});`;
}

/** The value in UTF-8 with a character for each byte. `fetch` accepts no others in headers. */
const asBytes = (value: string): string => String.fromCharCode(...new TextEncoder().encode(value));

/** Headers by lower-case name with combined values, as `fetch` stores them. */
function fetchHeaders(headers: readonly NameValue[]): Record<string, string> {
  const values = new Map<string, string>();
  for (const {name, value} of headers) {
    const key = name.toLowerCase();
    if (NOT_FOR_FETCH.has(key) || key.includes(':')) {
      continue;
    }
    const text = value.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, '');
    if (!TOKEN.test(name) || /[\0\r\n]/.test(text)) {
      throw new TypeError(`Invalid header: ${name}`);
    }
    const before = values.get(key);
    values.set(key, before === undefined ? text : `${before}, ${text}`);
  }
  return Object.fromEntries([...values].sort(([a], [b]) => (a < b ? -1 : 1)));
}

// ---- curl

const NOT_FOR_CURL = wordsOf('accept-encoding host method path scheme version authority protocol');

interface Shell {
  quote(text: string): string;
  /** Continues the command on the next line. */
  readonly lineEnd: string;
  /** Whether an argument can hold the text. */
  canHold(text: string): boolean;
  /** A command that writes the text to its output, or the bytes if they are more than a text. */
  print(text: string, bytes: string | null): string;
}

/** Linux allows 128 KiB for one argument, and a character takes up to three bytes. */
const MAX_ARGUMENT_LENGTH = 40_000;

const POSIX_SHELL: Shell = {
  quote: text => (/[\p{Cc}!']/u.test(text) ? `$'${text.replace(/[\p{Cc}\\!']/gu, escapeForPosix)}'` : `'${text}'`),
  lineEnd: ' \\',
  canHold: text => text.length <= MAX_ARGUMENT_LENGTH && !text.includes('\0'),
  // A hyphen at the beginning would stand for an option.
  print: (text, bytes) =>
    bytes === null
      ? `printf '${text.replace(/^-|[\p{Cc}\\%']/gu, escapeForPrintf)}'`
      : `printf '${atob(bytes).replace(/^-|[^ -~]|[\\%']/g, byte => octal(byte.charCodeAt(0)))}'`,
};

function escapeForPosix(character: string): string {
  switch (character) {
    case '\\':
      return '\\\\';
    case "'":
      // Shells without $'…', such as dash, would end the string at an escaped quote and run the rest as a command.
      return '\\047';
    case '\n':
      return '\\n';
    case '\r':
      return '\\r';
  }
  // The meaning of "\u" beyond ASCII depends on the locale.
  const code = character.charCodeAt(0);
  return code < 0x80 ? `\\u${code.toString(16).padStart(4, '0')}` : octalBytes(character);
}

function escapeForPrintf(character: string): string {
  return character === '%' || character === '\\' ? character.repeat(2) : octalBytes(character);
}

function octalBytes(character: string): string {
  return Array.from(new TextEncoder().encode(character), octal).join('');
}

function octal(byte: number): string {
  return `\\${byte.toString(8).padStart(3, '0')}`;
}

/**
 * Two parsers read the line. The command prompt must not see quotes, operators or variables, hence the carets, also
 * after each percent sign. Then the program splits its arguments at quotes, where backslashes are special only before a
 * quote.
 */
const COMMAND_PROMPT: Shell = {
  quote: text => {
    const argument = text
      .replace(/(\\*)("|$)/g, (_match, backslashes: string, quote: string) => backslashes.repeat(2) + (quote && '\\"'))
      .replace(/[^\P{Cc}\n]/gu, ' ')
      .replace(/(?<=%)[^\n]|[^\w\s:=+~'/.,?;()*`-]/gu, '^$&')
      .replace(/\n/g, '^\n\n');
    return `^"${argument}^"`;
  },
  lineEnd: ' ^',
  // The command prompt drops carriage returns and treats other control characters as keys.
  canHold: text => !/[^\P{Cc}\n]/u.test(text),
  print: (text, bytes) => {
    const content = `$b=[Convert]::FromBase64String('${bytes ?? toBase64(text)}')`;
    return `powershell -NoProfile -Command "${content};[Console]::OpenStandardOutput().Write($b,0,$b.Length)"`;
  },
};

export async function generateCurlCommand(request: NetworkRequest, platform: CurlPlatform): Promise<string> {
  const shell = platform === 'win' ? COMMAND_PROMPT : POSIX_SHELL;
  const body = await request.requestFormData();
  const hasBody = body !== null;
  // Unescaped brackets and braces would expand into several URLs.
  const url = shell.quote(encodeURL(request.url())).replace(/[[\]{}]/g, '\\$&');
  // Without a scheme, the URL could be read as an option.
  const args = [/^[a-z][\w+.-]*:\/\//i.test(request.url()) ? url : `--url ${url}`];

  const {requestMethod: method} = request;
  if (method === 'HEAD' && !hasBody) {
    args.push('--head'); // With "-X HEAD" it would wait for a body.
  } else if (method && method !== (hasBody ? 'POST' : 'GET')) {
    args.push(`-X ${shell.quote(method)}`);
  }
  for (const {name, value} of sendableHeaders(request, NOT_FOR_CURL)) {
    const key = name.toLowerCase();
    if (key === 'content-length' && (hasBody || value.trim() !== '0')) {
      continue; // Without the body, the server would wait for it.
    }
    if (!value.trim()) {
      args.push(`-H ${shell.quote(`${name};`)}`);
    } else if (key === 'cookie' && value.includes('=')) {
      args.push(`-b ${shell.quote(value)}`);
    } else {
      args.push(`-H ${shell.quote(`${name}: ${value}`)}`); // Without "=", "-b" would read a file of that name.
    }
  }
  if (hasBody && headerOf(request, 'content-type') === undefined) {
    args.push(`-H ${shell.quote('Content-Type:')}`); // Else it would say that the body is a form.
  }
  const bytes = await request.requestBinaryFormData();
  const isPiped = hasBody && (bytes !== null || !shell.canHold(body));
  if (hasBody) {
    args.push(isPiped ? '--data-binary @-' : `--data-raw ${shell.quote(body)}`);
  }
  if (request.securityState() === 'insecure') {
    args.push('--insecure');
  }
  const command = `curl ${joinArguments(args, shell.lineEnd)}`;
  return isPiped ? `${shell.print(body, bytes)} | ${command}` : command;
}

function joinArguments(args: readonly string[], lineEnd: string): string {
  return args.join(args.length >= 3 ? `${lineEnd}\n  ` : ' ');
}

// ---- PowerShell

const NOT_FOR_POWERSHELL = wordsOf(`
  host connection proxy-connection content-length expect range content-type user-agent cookie`);

export async function generatePowerShellCommand(request: NetworkRequest): Promise<string> {
  const body = await request.requestFormData();
  const args = [`-Uri ${quoteForPowerShell(encodeURL(request.url()))}`];
  const {requestMethod: method} = request;
  if (method && method !== 'GET') {
    args.push(`-Method ${quoteForPowerShell(method)}`);
  }

  const userAgent = headerOf(request, 'user-agent');
  const session = [
    ...(userAgent === undefined ? [] : [`$session.UserAgent = ${quoteForPowerShell(userAgent)}`]),
    ...sentCookies(request).map(cookie => {
      const cookieArguments = cookie.map(quoteForPowerShell).join(', ');
      return `$session.Cookies.Add((New-Object System.Net.Cookie(${cookieArguments})))`;
    }),
  ];
  if (session.length) {
    session.unshift('$session = New-Object Microsoft.PowerShell.Commands.WebRequestSession');
    args.push('-WebSession $session');
  }

  // A PowerShell table must not repeat a key, in whatever case.
  const headers = new Map<string, NameValue>();
  for (const {name, value} of sendableHeaders(request, NOT_FOR_POWERSHELL)) {
    const before = headers.get(name.toLowerCase());
    headers.set(name.toLowerCase(), before ? {name: before.name, value: `${before.value}, ${value}`} : {name, value});
  }
  if (headers.size) {
    const entries = Array.from(
      headers.values(),
      ({name, value}) => `${quoteForPowerShell(name)}=${quoteForPowerShell(value)}`,
    );
    args.push(`-Headers @{\n${entries.join('\n  ')}\n}`);
  }
  const contentType = headerOf(request, 'content-type');
  if (contentType !== undefined) {
    args.push(`-ContentType ${quoteForPowerShell(contentType)}`);
  }
  const bytes = await request.requestBinaryFormData();
  if (bytes !== null) {
    args.push(`-Body ([Convert]::FromBase64String("${bytes}"))`);
  } else if (body !== null) {
    const text = quoteForPowerShell(body);
    const isPlain = /^[ -~]*$/.test(body);
    args.push(`-Body ${isPlain ? text : `([System.Text.Encoding]::UTF8.GetBytes(${text}))`}`);
  }
  const script = session.map(line => `${line}\n`).join('');
  return `${script}Invoke-WebRequest -UseBasicParsing ${args.join(args.length >= 3 ? ' `\n' : ' ')}`;
}

function quoteForPowerShell(text: string): string {
  const escaped = text.replace(/[`$"]/g, '`$&').replace(/[^ -~]/g, unit => `$([char]${unit.charCodeAt(0)})`);
  return `"${escaped}"`;
}

/** The name, value, path and domain of each cookie. */
function sentCookies(request: NetworkRequest): string[][] {
  const cookies = request.includedRequestCookies().map(({cookie}) => cookie);
  return cookies.map(cookie => [cookie.name(), cookie.value(), '/', cookie.domain() ?? request.domain]);
}

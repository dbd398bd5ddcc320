import {toBase64} from '#core/platform/StringUtilities.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

// Texts that repeat a request elsewhere. Whatever the request holds, a command sends just that and runs nothing else.

export const FetchStyle = Object.freeze({BROWSER: 0, NODE_JS: 1});
export type FetchStyle = (typeof FetchStyle)[keyof typeof FetchStyle];

/** The shell that a command is for: the Windows command prompt or a POSIX shell. */
export type CurlPlatform = 'win' | 'unix';

/** What an HTTP header may be called. */
const TOKEN = /^[\w!#$%&'*+.^`|~-]+$/;

const wordsOf = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/));

function headerOf(request: NetworkRequest, wanted: string): string | undefined {
  return request.requestHeaders().find(({name}) => name.toLowerCase() === wanted)?.value;
}

/** The headers as HTTP can carry them: without those of HTTP/2's own, and each on one line. */
function sendableHeaders(request: NetworkRequest, excluded: ReadonlySet<string>): NameValue[] {
  return request
    .requestHeaders()
    .filter(({name}) => TOKEN.test(name) && !excluded.has(name.toLowerCase()))
    .map(({name, value}) => ({name, value: value.replace(/[\r\n\0]/g, ' ')}));
}

/** An app may report an address as its code wrote it; on the wire it has no blanks. */
function sendableUrl(request: NetworkRequest): string {
  return request.url().replace(/[\s\p{Cc}]/gu, encodeURIComponent);
}

// ---- fetch

/** What `fetch` doesn't let scripts set. */
const NOT_FOR_FETCH = wordsOf(`
  method path scheme version accept-charset accept-encoding access-control-request-headers
  access-control-request-method connection content-length cookie cookie2 date dnt expect host keep-alive origin referer
  te trailer transfer-encoding upgrade via user-agent`);

/** Fails for a header that `fetch` would refuse. */
export async function generateFetchCall(request: NetworkRequest, style: FetchStyle): Promise<string> {
  const body = await request.requestFormData();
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
    return fetchCall(request, {
      headers: allHeaders,
      referrerPolicy: hasReferrer ? undefined : referrerPolicy,
      body,
      method,
    });
  }
  const hasCredentials =
    cookie !== undefined ||
    headerOf(request, 'authorization') !== undefined ||
    request.includedRequestCookies().length > 0;
  const credentials = hasCredentials ? 'include' : 'omit';
  return fetchCall(request, {headers, referrer, referrerPolicy, body, method, mode: 'cors', credentials});
}

function fetchCall(
  request: NetworkRequest,
  {headers, ...options}: {headers: object} & Record<string, unknown>,
): string {
  const hasHeaders = Object.values(headers).some(value => value !== undefined);
  const init = {headers: hasHeaders ? headers : undefined, ...options};
  return `fetch(${JSON.stringify(request.url())}, ${JSON.stringify(init, null, 2)});`;
}

/** Lower case, by name, and one entry for each name, as `fetch` itself keeps them. */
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
  /** Ends a line that goes on. */
  readonly lineEnd: string;
  /** Whether an argument can hold the text. */
  canHold(text: string): boolean;
  /** A command that writes the text to its output. */
  print(text: string): string;
}

const POSIX_SHELL: Shell = {
  quote: text => (/[\p{Cc}!']/u.test(text) ? `$'${text.replace(/[\p{Cc}\\!']/gu, escapeForPosix)}'` : `'${text}'`),
  lineEnd: ' \\',
  canHold: text => !text.includes('\0'),
  print: text => `printf '${text.replace(/[\p{Cc}\\%']/gu, escapeForPrintf)}'`,
};

function escapeForPosix(character: string): string {
  switch (character) {
    case '\\':
      return '\\\\';
    case "'":
      // A shell that doesn't know $'…', such as dash, would end the text at an escaped quote and run what follows.
      return '\\047';
    case '\n':
      return '\\n';
    case '\r':
      return '\\r';
  }
  // What "\u" means beyond ASCII depends on the locale.
  const code = character.charCodeAt(0);
  return code < 0x80 ? `\\u${code.toString(16).padStart(4, '0')}` : octalBytes(character);
}

function escapeForPrintf(character: string): string {
  return character === '%' || character === '\\' ? character.repeat(2) : octalBytes(character);
}

function octalBytes(character: string): string {
  return Array.from(new TextEncoder().encode(character), byte => `\\${byte.toString(8).padStart(3, '0')}`).join('');
}

/**
 * Two readers take a line of the command prompt apart. The prompt itself must not see a quote or an operator, hence the
 * carets, also behind each percent sign, so that no name of a variable fits. The program then finds its arguments by
 * quotes, and there backslashes count only in front of one.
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
  // The prompt drops carriage returns and takes other control characters for keys.
  canHold: text => !/[^\P{Cc}\n]/u.test(text),
  print: text => {
    const bytes = `$b=[Convert]::FromBase64String('${toBase64(text)}')`;
    return `powershell -NoProfile -Command "${bytes};[Console]::OpenStandardOutput().Write($b,0,$b.Length)"`;
  },
};

export async function generateCurlCommand(request: NetworkRequest, platform: CurlPlatform): Promise<string> {
  const shell = platform === 'win' ? COMMAND_PROMPT : POSIX_SHELL;
  const body = await request.requestFormData();
  const hasBody = body !== null;
  // Brackets and braces would stand for several addresses.
  const url = shell.quote(sendableUrl(request)).replace(/[[\]{}]/g, '\\$&');
  // What has no scheme in front may read as an option.
  const args = [/^[a-z][\w+.-]*:\/\//i.test(request.url()) ? url : `--url ${url}`];

  const {requestMethod: method} = request;
  if (method === 'HEAD' && !hasBody) {
    args.push('--head'); // With "-X" it would wait for a body.
  } else if (method && method !== (hasBody ? 'POST' : 'GET')) {
    args.push(`-X ${shell.quote(method)}`);
  }
  for (const {name, value} of sendableHeaders(request, NOT_FOR_CURL)) {
    const key = name.toLowerCase();
    if (key === 'content-length' && (hasBody || value.trim() !== '0')) {
      continue; // Of a body that isn't known the server would wait for it.
    }
    if (!value.trim()) {
      args.push(`-H ${shell.quote(`${name};`)}`);
    } else if (key === 'cookie' && value.includes('=')) {
      args.push(`-b ${shell.quote(value)}`);
    } else {
      args.push(`-H ${shell.quote(`${name}: ${value}`)}`); // Without "=", "-b" would read a file of that name.
    }
  }
  const isPiped = hasBody && !shell.canHold(body);
  if (hasBody) {
    args.push(isPiped ? '--data-binary @-' : `--data-raw ${shell.quote(body)}`);
  }
  if (request.securityState() === 'insecure') {
    args.push('--insecure');
  }
  const command = `curl ${joinArguments(args, shell.lineEnd)}`;
  return isPiped ? `${shell.print(body)} | ${command}` : command;
}

function joinArguments(args: readonly string[], lineEnd: string): string {
  return args.join(args.length >= 3 ? `${lineEnd}\n  ` : ' ');
}

// ---- PowerShell

const NOT_FOR_POWERSHELL = wordsOf(`
  host connection proxy-connection content-length expect range content-type user-agent cookie`);

export async function generatePowerShellCommand(request: NetworkRequest): Promise<string> {
  const body = await request.requestFormData();
  const args = [`-Uri ${quoteForPowerShell(sendableUrl(request))}`];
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

  // A name may stand in the table only once, in whatever case.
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
  if (body !== null) {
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

/** Name, value, path and domain of each. */
function sentCookies(request: NetworkRequest): string[][] {
  const cookies = request.includedRequestCookies().map(({cookie}) => cookie);
  return cookies.map(cookie => [cookie.name(), cookie.value(), '/', cookie.domain() ?? request.domain]);
}

import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import type {NameValue} from './NetworkRequest.ts';

const UIStrings = {
  deprecatedSyntaxFoundPleaseUse: 'Deprecated syntax found. Please use: <name>;dur=<duration>;desc=<description>',
  duplicateParameterSIgnored: 'Duplicate parameter "{PH1}" ignored.',
  extraneousTrailingCharacters: 'Extraneous trailing characters.',
  noValueFoundForParameterS: 'No value found for parameter "{PH1}".',
  unableToParseSValueS: 'Unable to parse "{PH1}" value "{PH2}".',
  unrecognizedParameterS: 'Unrecognized parameter "{PH1}".',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/network/ServerTiming', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface Entry {
  name: string;
  dur?: number;
  desc?: string;
}
type ParameterParser = (entry: Entry, value: string | null) => void;

const TOKEN = /\s*([\w!#$%&'*+\-.^`|~]+)\s*/y;
const QUOTED = /"((?:[^\\"]|\\.)*)"/sy;

/** One metric that a server measured. Its value is in milliseconds. */
export class ServerTiming {
  readonly metric: string;
  readonly value: number | null;
  readonly description: string;

  constructor(metric: string, value: number | null, description: string) {
    this.metric = metric;
    this.value = value;
    this.description = description;
  }

  /** The metrics by their names; null without a Server-Timing header. */
  static parseHeaders(headers: readonly NameValue[]): ServerTiming[] | null {
    const values = headers.filter(({name}) => name.toLowerCase() === 'server-timing').map(({value}) => value);
    if (!values.length) {
      return null;
    }
    return values
      .flatMap(value => ServerTiming.createFromHeaderValue(value))
      .map(({name, dur = null, desc = ''}) => new ServerTiming(name, dur, desc))
      .sort((a, b) => compare(a.metric.toLowerCase(), b.metric.toLowerCase()));
  }

  static createFromHeaderValue(text: string): Entry[] {
    const reader = new HeaderReader(text);
    const entries: Entry[] = [];
    for (let name = reader.token(); name !== null; name = reader.token()) {
      if (reader.isNext('=')) {
        ServerTiming.showWarning(i18nString(UIStrings.deprecatedSyntaxFoundPleaseUse));
      }
      const entry: Entry = {name};
      while (reader.consume(';')) {
        const parameter = reader.token()?.toLowerCase();
        if (parameter) {
          readParameter(reader, entry, parameter);
        }
      }
      entries.push(entry);
      if (!reader.consume(',')) {
        break;
      }
    }
    if (!reader.atEnd()) {
      ServerTiming.showWarning(i18nString(UIStrings.extraneousTrailingCharacters));
    }
    return entries;
  }

  static getParserForParameter(name: string): ParameterParser | null {
    switch (name) {
      case 'dur':
        return (entry, value) => {
          const duration = Number.parseFloat(value ?? '0');
          entry.dur = Number.isFinite(duration) ? duration : 0;
          if (entry.dur !== duration) {
            ServerTiming.showWarning(i18nString(UIStrings.unableToParseSValueS, {PH1: name, PH2: value ?? ''}));
          }
        };
      case 'desc':
        return (entry, value) => {
          entry.desc = value ?? '';
        };
      default:
        return null;
    }
  }

  /** Appears on the workbench's own console, not on the app's. */
  static showWarning(message: string): void {
    Console.instance().warn(`ServerTiming: ${message}`);
  }
}

function readParameter(reader: HeaderReader, entry: Entry, name: string): void {
  let value: string | null = null;
  if (reader.consume('=')) {
    value = reader.value();
    reader.skipToSeparator();
  }
  const parse = ServerTiming.getParserForParameter(name);
  if (!parse) {
    ServerTiming.showWarning(i18nString(UIStrings.unrecognizedParameterS, {PH1: name}));
  } else if (Object.hasOwn(entry, name)) {
    ServerTiming.showWarning(i18nString(UIStrings.duplicateParameterSIgnored, {PH1: name}));
  } else {
    if (value === null) {
      ServerTiming.showWarning(i18nString(UIStrings.noValueFoundForParameterS, {PH1: name}));
    }
    parse(entry, value);
  }
}

class HeaderReader {
  readonly #text: string;
  #position = 0;

  constructor(text: string) {
    this.#text = text;
  }

  atEnd(): boolean {
    return this.#position >= this.#text.length;
  }

  isNext(character: string): boolean {
    return this.#text[this.#position] === character;
  }

  consume(character: string): boolean {
    this.#skipBlanks();
    const found = this.isNext(character);
    this.#position += found ? 1 : 0;
    return found;
  }

  token(): string | null {
    return this.#match(TOKEN);
  }

  /** A token or a quoted text. Null if there is none or if the closing quote is missing. */
  value(): string | null {
    this.#skipBlanks();
    if (!this.isNext('"')) {
      return this.token();
    }
    const quoted = this.#match(QUOTED);
    if (quoted === null) {
      this.#position = this.#text.length;
      return null;
    }
    return quoted.replace(/\\(.)/gs, '$1');
  }

  skipToSeparator(): void {
    const distance = this.#text.slice(this.#position).search(/[,;]/);
    this.#position += Math.max(0, distance);
  }

  #skipBlanks(): void {
    while (/\s/.test(this.#text[this.#position] ?? '')) {
      this.#position++;
    }
  }

  #match(pattern: RegExp): string | null {
    pattern.lastIndex = this.#position;
    const match = pattern.exec(this.#text);
    if (!match) {
      return null;
    }
    this.#position = pattern.lastIndex;
    return match[1];
  }
}

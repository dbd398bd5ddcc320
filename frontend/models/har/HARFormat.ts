// The records of a HAR 1.2 file. Their constructors throw at the first invalid field; the code that reads the file
// reports the error.

type Constructor<T> = new (data: unknown) => T;

/**
 * A missing value gives an invalid date and so throws. Null and numbers are read as milliseconds
 * since 1970, null as 0.
 */
function date(value: unknown): Date {
  const result = new Date(value as string);
  if (Number.isNaN(result.getTime())) {
    throw new Error('Invalid date format');
  }
  return result;
}

/**
 * A missing field throws, because undefined converts to NaN. Null and an empty string convert to
 * 0, and numeric text such as `"12"` is accepted.
 */
function number(value: unknown): number {
  const result = Number(value);
  if (Number.isNaN(result)) {
    throw new Error('Casting to number results in NaN');
  }
  return result;
}

/**
 * Converts instead of checking: a number becomes its digits, and a missing required field becomes
 * the word `undefined` without an error.
 */
const text = String;
/**
 * Undefined alone counts as missing. Null would become the text `null`, so a field that may hold
 * null has to be converted to undefined first, as `error` is in the response.
 */
const optionalText = (value: unknown): string | undefined => (value === undefined ? undefined : text(value));
/**
 * A missing field is accepted, but a present one that is not numeric still throws.
 */
const optionalNumber = (value: unknown): number | undefined => (value === undefined ? undefined : number(value));
/**
 * Tests truthiness, so any non-empty string, even `"false"`, counts as true. The extension flags
 * are compared with `true` instead.
 */
const optionalFlag = (value: unknown): boolean | undefined => (value === undefined ? undefined : Boolean(value));
/**
 * Unlike the helpers above, this one skips every falsy value, so null is fine for an optional
 * record. Anything else must be an object, or the constructor throws.
 */
const optional = <T>(type: Constructor<T>, value: unknown): T | undefined => (value ? new type(value) : undefined);
/**
 * Something other than an array counts as an empty list, but one invalid element makes the whole
 * list throw.
 */
const list = <T>(type: Constructor<T>, value: unknown): T[] =>
  Array.isArray(value) ? value.map(element => new type(element)) : [];
/**
 * Arrays pass this test, too.
 */
const isObject = (value: unknown): boolean => typeof value === 'object' && value !== null;

type Raw = Readonly<Record<string, unknown>>;

/**
 * Base of all records. Field initialisers of a subclass run after this constructor has returned,
 * so `raw` is checked and set before they read it. A subclass with extensions replaces `custom` in
 * the same way; the others keep the empty map.
 */
class HARBase {
  protected readonly raw: Raw;
  /** Extensions of the format: the fields that start with an underscore, stored here without it. */
  readonly custom: ReadonlyMap<string, unknown> = new Map();

  constructor(data: unknown) {
    if (!isObject(data)) {
      throw new Error('First parameter is expected to be an object');
    }
    this.raw = data as Raw;
  }

  static readonly safeDate = date;
  static readonly safeNumber = number;
  static readonly optionalNumber = optionalNumber;
  static readonly optionalString = optionalText;

  /**
   * Empty strings, 0 and false are treated as missing. Where an empty string has a meaning, as for
   * the response's `error`, callers have to read the map directly.
   */
  customAsString(name: string): string | undefined {
    const value = this.custom.get(name);
    return value ? text(value) : undefined;
  }

  /** 0 is treated as missing. */
  customAsNumber(name: string): number | undefined {
    // Missing fields and text that isn't a number give NaN, which also ends up as undefined.
    // Negative values such as -1 are kept.
    return Number(this.custom.get(name)) || undefined;
  }

  /**
   * Checks for an array but not its elements, so `T` must match what the subclass has stored under
   * this name.
   */
  customAsArray<T>(name: string): T[] | undefined {
    const value = this.custom.get(name);
    return Array.isArray(value) ? value : undefined;
  }

  customInitiator(): HARInitiator | undefined {
    // The cast relies on the entry storing either a parsed initiator or undefined under this key.
    // Records without the key give undefined.
    return this.custom.get('initiator') as HARInitiator | undefined;
  }
}

/**
 * Keys are kept even if their value is undefined, so `has` doesn't tell whether the file contained
 * a field; `get` does.
 */
function customMap(values: Record<string, unknown>): ReadonlyMap<string, unknown> {
  return new Map(Object.entries(values));
}

/**
 * Creating this object parses the whole tree at once. An error in any nested record leaves no
 * partial result.
 */
export class HARRoot extends HARBase {
  readonly log = new HARLog(this.raw.log);
}

/**
 * A missing list of entries is an error, unlike a missing list of pages, which `list` would
 * silently turn into an empty one.
 */
function entries(value: unknown): HAREntry[] {
  if (!Array.isArray(value)) {
    throw new Error('log.entries is expected to be an array');
  }
  return list(HAREntry, value);
}

export class HARLog extends HARBase {
  readonly version = text(this.raw.version);
  readonly creator = new HARCreator(this.raw.creator);
  readonly browser = optional(HARCreator, this.raw.browser);
  readonly pages = list(HARPage, this.raw.pages);
  /**
   * The importer sorts this array in place, so its order is that of the file only until then.
   */
  readonly entries = entries(this.raw.entries);
  readonly comment = optionalText(this.raw.comment);
}

class HARCreator extends HARBase {
  readonly name = text(this.raw.name);
  readonly version = text(this.raw.version);
  readonly comment = optionalText(this.raw.comment);
}

export class HARPage extends HARBase {
  readonly startedDateTime = date(this.raw.startedDateTime);
  /**
   * Entries refer to a page by this value in their `pageref`.
   */
  readonly id = text(this.raw.id);
  readonly title = text(this.raw.title);
  /**
   * The record has to exist but may be empty: `{}` gives undefined for both times.
   */
  readonly pageTimings = new HARPageTimings(this.raw.pageTimings);
  readonly comment = optionalText(this.raw.comment);
}

class HARPageTimings extends HARBase {
  readonly onContentLoad = optionalNumber(this.raw.onContentLoad);
  readonly onLoad = optionalNumber(this.raw.onLoad);
  readonly comment = optionalText(this.raw.comment);
}

/**
 * The request, the response and the timings are required; if one is missing, its constructor
 * receives undefined and throws. The reference to a page is not checked here, so it may name a
 * page that the file doesn't have.
 */
export class HAREntry extends HARBase {
  readonly pageref = optionalText(this.raw.pageref);
  readonly startedDateTime = date(this.raw.startedDateTime);
  readonly time = number(this.raw.time);
  readonly request = new HARRequest(this.raw.request);
  readonly response = new HARResponse(this.raw.response);
  readonly timings = new HARTimings(this.raw.timings);
  readonly serverIPAddress = optionalText(this.raw.serverIPAddress);
  readonly connection = optionalText(this.raw.connection);
  readonly comment = optionalText(this.raw.comment);
  /**
   * Lists each supported extension by name; other underscore fields of the file are dropped. The
   * flags are true only for a real `true`, so text or numbers don't switch them on.
   */
  override readonly custom = customMap({
    connectionId: optionalText(this.raw._connectionId),
    eventSourceMessages: messages(HAREventSourceMessage, this.raw._eventSourceMessages),
    fromCache: optionalText(this.raw._fromCache),
    initiator: isObject(this.raw._initiator) ? new HARInitiator(this.raw._initiator) : undefined,
    priority: optionalText(this.raw._priority),
    resourceType: optionalText(this.raw._resourceType),
    senderHasGone: this.raw._senderHasGone === true,
    unfinished: this.raw._unfinished === true,
    webSocketMessages: messages(HARWebSocketMessage, this.raw._webSocketMessages),
  });
}

/** If any message is invalid, all of them are ignored. */
function messages<T>(type: Constructor<T>, value: unknown): T[] | undefined {
  // The test covers whether each message is an object: `[{}, null]` gives undefined. A field
  // inside a message that can't be converted, such as a time of `"abc"`, still throws.
  return Array.isArray(value) && value.every(isObject) ? list(type, value) : undefined;
}

class HARRequest extends HARBase {
  readonly method = text(this.raw.method);
  readonly url = text(this.raw.url);
  readonly httpVersion = text(this.raw.httpVersion);
  readonly cookies = list(HARCookie, this.raw.cookies);
  readonly headers = list(HARNameValue, this.raw.headers);
  readonly queryString = list(HARNameValue, this.raw.queryString);
  readonly postData = optional(HARPostData, this.raw.postData);
  /**
   * Both sizes are required; files write -1 for an unknown one.
   */
  readonly headersSize = number(this.raw.headersSize);
  readonly bodySize = number(this.raw.bodySize);
  readonly comment = optionalText(this.raw.comment);
  /**
   * The value is stored as it is in the file and becomes text when it is read with
   * `customAsString`.
   */
  override readonly custom = customMap({reportedURL: this.raw._reportedURL});
}

class HARResponse extends HARBase {
  readonly status = number(this.raw.status);
  readonly statusText = text(this.raw.statusText);
  readonly httpVersion = text(this.raw.httpVersion);
  readonly cookies = list(HARCookie, this.raw.cookies);
  readonly headers = list(HARNameValue, this.raw.headers);
  readonly content = new HARContent(this.raw.content);
  readonly redirectURL = text(this.raw.redirectURL);
  readonly headersSize = number(this.raw.headersSize);
  readonly bodySize = number(this.raw.bodySize);
  readonly comment = optionalText(this.raw.comment);
  /**
   * `transferSize` stays undefined if the file lacks it, which the importer distinguishes from 0.
   * For `error`, the last `??` turns null into undefined, since it would otherwise become the text
   * `null`; an empty string is kept and still marks a failure.
   */
  override readonly custom = customMap({
    transferSize: optionalNumber(this.raw._transferSize),
    // Other tools have another name for it.
    error: optionalText(this.raw._error ?? this.raw._failureText ?? undefined),
    fetchedViaServiceWorker: Boolean(this.raw._fetchedViaServiceWorker),
    responseCacheStorageCacheName: optionalText(this.raw._responseCacheStorageCacheName),
    serviceWorkerResponseSource: optionalText(this.raw._serviceWorkerResponseSource),
    serviceWorkerRouterRuleIdMatched: optionalNumber(this.raw._serviceWorkerRouterRuleIdMatched),
    serviceWorkerRouterMatchedSourceType: optionalText(this.raw._serviceWorkerRouterMatchedSourceType),
    serviceWorkerRouterActualSourceType: optionalText(this.raw._serviceWorkerRouterActualSourceType),
  });
}

class HARCookie extends HARBase {
  readonly name = text(this.raw.name);
  readonly value = text(this.raw.value);
  readonly path = optionalText(this.raw.path);
  readonly domain = optionalText(this.raw.domain);
  /**
   * Null and an empty string mean that there is no expiry date. Any other value must be a valid
   * date, or reading the file fails.
   */
  readonly expires = this.raw.expires ? date(this.raw.expires) : undefined;
  readonly httpOnly = optionalFlag(this.raw.httpOnly);
  readonly secure = optionalFlag(this.raw.secure);
  readonly comment = optionalText(this.raw.comment);
  /** In the form in which cookies are written. */
  readonly written = {
    name: this.name,
    value: this.value,
    path: this.path,
    domain: this.domain,
    expires: this.expires?.toJSON() ?? null,
    httpOnly: this.httpOnly,
    secure: this.secure,
    sameSite: optionalText(this.raw.sameSite),
    partitionKey: isObject(this.raw.partitionKey) ? this.raw.partitionKey : undefined,
  };
}

/** A header or a query parameter. */
class HARNameValue extends HARBase {
  readonly name = text(this.raw.name);
  readonly value = text(this.raw.value);
  readonly comment = optionalText(this.raw.comment);
}

export class HARPostData extends HARBase {
  readonly mimeType = text(this.raw.mimeType);
  readonly params = list(HARParam, this.raw.params);
  /** Some tools write only the parameters. */
  readonly text = text(this.raw.text ?? '');
  readonly comment = optionalText(this.raw.comment);
  /**
   * If present, these bytes take precedence over the text and the parameters when the request is
   * created.
   */
  override readonly custom = customMap({base64: optionalText(this.raw._base64)});
}

export class HARParam extends HARBase {
  readonly name = text(this.raw.name);
  /**
   * Undefined if the file has no value. The importer then writes an empty one.
   */
  readonly value = optionalText(this.raw.value);
  /**
   * Its presence, not its content, decides whether a multipart body gets a file name.
   */
  readonly fileName = optionalText(this.raw.fileName);
  readonly contentType = optionalText(this.raw.contentType);
  readonly comment = optionalText(this.raw.comment);
}

export class HARContent extends HARBase {
  /** Some tools write an empty record if there was no response. */
  readonly size = optionalNumber(this.raw.size) ?? -1;
  readonly compression = optionalNumber(this.raw.compression);
  /**
   * The placeholder is the one that exports write for an unknown type; the importer does not take
   * it over as a real type.
   */
  readonly mimeType = optionalText(this.raw.mimeType) ?? 'x-unknown';
  /**
   * Undefined means that the file holds no content, while an empty string is an empty body. The
   * importer shows an error for the first if other fields suggest that there was a body.
   */
  readonly text = optionalText(this.raw.text);
  readonly encoding = optionalText(this.raw.encoding);
  readonly comment = optionalText(this.raw.comment);
  override readonly custom = customMap({isText: this.raw._isText === true, isCut: this.raw._isCut === true});
}

/**
 * Sending, waiting and receiving are required, the other phases may be missing or -1. Whether
 * `connect` includes `ssl` depends on the tool and is settled by the importer.
 */
export class HARTimings extends HARBase {
  readonly blocked = optionalNumber(this.raw.blocked);
  readonly dns = optionalNumber(this.raw.dns);
  readonly connect = optionalNumber(this.raw.connect);
  readonly send = number(this.raw.send);
  readonly wait = number(this.raw.wait);
  readonly receive = number(this.raw.receive);
  readonly ssl = optionalNumber(this.raw.ssl);
  readonly comment = optionalText(this.raw.comment);
  /**
   * Only the leading underscore is removed from the names, so `_blocked_queueing` is found as
   * `blocked_queueing`. `coarse` decides which of two ways the importer uses to restore the times.
   */
  override readonly custom = customMap({
    blocked_queueing: optionalNumber(this.raw._blocked_queueing),
    blocked_proxy: optionalNumber(this.raw._blocked_proxy),
    coarse: this.raw._coarse === true,
    unanswered: this.raw._unanswered === true,
    workerStart: optionalNumber(this.raw._workerStart),
    workerReady: optionalNumber(this.raw._workerReady),
    workerFetchStart: optionalNumber(this.raw._workerFetchStart),
    workerRespondWithSettled: optionalNumber(this.raw._workerRespondWithSettled),
    workerRouterEvaluationStart: optionalNumber(this.raw._workerRouterEvaluationStart),
    workerCacheLookupStart: optionalNumber(this.raw._workerCacheLookupStart),
  });
}

export class HARInitiator extends HARBase {
  readonly type = optionalText(this.raw.type) ?? 'other';
  readonly url = optionalText(this.raw.url);
  readonly lineNumber = optionalNumber(this.raw.lineNumber);
  readonly requestId = optionalText(this.raw.requestId);
  readonly stack = optional(HARStack, this.raw.stack);
}

/**
 * Asynchronous stacks form a chain: each parent is parsed by the same class until one has no
 * parent.
 */
export class HARStack extends HARBase {
  readonly description = optionalText(this.raw.description);
  /**
   * Null frames are dropped, because the constructor of a frame would throw for them. If the field
   * isn't an array, `list` receives false and returns an empty list.
   */
  readonly callFrames = list(HARCallFrame, Array.isArray(this.raw.callFrames) && this.raw.callFrames.filter(Boolean));
  /**
   * The type has to be written out, because the initialiser refers to the class itself and
   * TypeScript can't infer it.
   */
  readonly parent: HARStack | undefined = optional(HARStack, this.raw.parent);
  readonly parentId = optional(HARStackId, this.raw.parentId);
}

class HARStackId extends HARBase {
  readonly id = optionalText(this.raw.id) ?? '';
  readonly debuggerId = optionalText(this.raw.debuggerId);
}

/**
 * Missing fields get neutral values, -1 for positions and empty text otherwise, so that a stack
 * trace can be built without further checks.
 */
export class HARCallFrame extends HARBase {
  readonly functionName = optionalText(this.raw.functionName) ?? '';
  readonly scriptId = optionalText(this.raw.scriptId) ?? '';
  readonly url = optionalText(this.raw.url) ?? '';
  readonly lineNumber = optionalNumber(this.raw.lineNumber) ?? -1;
  readonly columnNumber = optionalNumber(this.raw.columnNumber) ?? -1;
}

/**
 * Missing fields stay undefined, which lets the importer skip an incomplete frame instead of
 * showing invented values.
 */
export class HARWebSocketMessage extends HARBase {
  readonly time = optionalNumber(this.raw.time);
  readonly opcode = optionalNumber(this.raw.opcode);
  readonly data = optionalText(this.raw.data);
  readonly type = optionalText(this.raw.type);
}

/**
 * Here, missing fields get defaults instead, so the importer adds every message without a check.
 */
export class HAREventSourceMessage extends HARBase {
  readonly time = optionalNumber(this.raw.time) ?? 0;
  readonly eventName = optionalText(this.raw.eventName) ?? '';
  readonly eventId = optionalText(this.raw.eventId) ?? '';
  readonly data = optionalText(this.raw.data) ?? '';
}

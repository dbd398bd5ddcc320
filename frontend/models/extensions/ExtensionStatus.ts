/** The answer to an extension's command. The extension puts the details into the description's placeholders. */
export interface StatusRecord {
  code: string;
  description: string;
  details: readonly unknown[];
  isError?: true;
}

/**
 * Each "%s" takes one detail, in the order in which the creators below pass them to failure().
 */
const FAILURES = {
  E_EXISTS: 'Object already exists: %s',
  E_BADARG: 'Invalid argument %s: %s',
  E_BADARGTYPE: 'Invalid type for argument %s: got %s, expected %s',
  E_NOTFOUND: 'Object not found: %s',
  E_NOTSUPPORTED: 'Object does not support requested operation: %s',
  E_PROTOCOLERROR: 'Inspector protocol error: %s',
  E_FAILED: 'Operation failed: %s',
} as const;

function failure(code: keyof typeof FAILURES, ...details: unknown[]): StatusRecord {
  const description = FAILURES[code];
  // A copy, because shift() empties the array while the record still needs its details.
  const remaining = [...details];
  // For E_BADARGTYPE with 'url', 'number' and 'string', the log ends in "Invalid type for argument
  // url: got number, expected string". The replacement is a function, so that each placeholder
  // gets the next detail and a "$&" within a detail stays plain text.
  console.error(`Extension server error: ${description.replaceAll('%s', () => String(remaining.shift()))}`);
  return {code, description, details, isError: true};
}

/** Creates answers. It also logs every failure, because extensions may ignore them. */
export const ExtensionStatus = Object.freeze({
  // The one answer that has no isError and isn't logged.
  OK: (): StatusRecord => ({code: 'OK', description: 'OK', details: []}),
  E_EXISTS: (id: string) => failure('E_EXISTS', id),
  E_BADARG: (argument: string, explanation: string) => failure('E_BADARG', argument, explanation),
  E_BADARGTYPE: (argument: string, got: string, expected: string) => failure('E_BADARGTYPE', argument, got, expected),
  E_NOTFOUND: (id: string) => failure('E_NOTFOUND', id),
  E_NOTSUPPORTED: (explanation: string) => failure('E_NOTSUPPORTED', explanation),
  E_PROTOCOLERROR: (error: string) => failure('E_PROTOCOLERROR', error),
  E_FAILED: (explanation: string) => failure('E_FAILED', explanation),
});

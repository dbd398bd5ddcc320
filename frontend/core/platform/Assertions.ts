/** Guards a look-up that cannot fail in correct use. */
export function assertNotNullOrUndefined<T>(
  value: T,
  message = 'Expected given value to not be null/undefined but it was',
): asserts value is NonNullable<T> {
  if (value === null || value === undefined) {
    throw new Error(`${message}: ${value}`);
  }
}

/** Ends a choice over fixed values; the compiler reports here when one of them is not handled. */
export function assertNever(_value: never, message: string): never {
  throw new Error(message);
}

/** Names the values that a choice leaves out on purpose, so that a new one does not slip in among them. */
export function assertUnhandled<Unhandled>(_value: Unhandled): void {}

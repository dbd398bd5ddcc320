/** Checks a look-up that can't fail in correct use. */
export function assertNotNullOrUndefined<T>(
  value: T,
  message = 'Expected given value to not be null/undefined but it was',
): asserts value is NonNullable<T> {
  if (value === null || value === undefined) {
    throw new Error(`${message}: ${value}`);
  }
}

/** Ends a choice over fixed values. The compiler reports an error here when one of them is not handled. */
export function assertNever(_value: never, message: string): never {
  throw new Error(message);
}

/** Names the values that a choice ignores on purpose, so that the compiler reports any new value. */
export function assertUnhandled<Unhandled>(_value: Unhandled): void {}

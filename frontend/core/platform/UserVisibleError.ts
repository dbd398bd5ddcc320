import type {LocalizedString} from './UIString.ts';

/** An error whose message may be shown to the user unchanged. */
export class UserVisibleError extends Error {
  override readonly message: LocalizedString;

  constructor(message: LocalizedString) {
    super(message);
    this.name = 'UserVisibleError';
    this.message = message;
  }
}

export function isUserVisibleError(error: unknown): error is UserVisibleError {
  return error instanceof UserVisibleError;
}

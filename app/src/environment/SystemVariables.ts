export interface EnvironmentValue {
  /** Whether the system holds the variable at all; it may be empty. */
  exists: boolean;
  value: string;
}

export const ABSENT: EnvironmentValue = {exists: false, value: ''};

/** The variables that the system gives to programs that the user starts. */
export interface SystemVariables {
  /** A variable that cannot be read counts as absent. */
  read(key: string): Promise<EnvironmentValue>;
  /** Null removes the variable. */
  write(key: string, value: string | null): Promise<void>;
  /** Tells running programs that there are new values. */
  announce(): Promise<void>;
}

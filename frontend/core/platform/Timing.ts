/**
 * Converts microseconds to milliseconds and milliseconds to seconds, keeping any fraction.
 */
export function microSecondsToMilliSeconds(microSeconds: number): number {
  return microSeconds / 1000;
}

export function milliSecondsToSeconds(milliSeconds: number): number {
  return milliSeconds / 1000;
}

/** How long the replay rests before a step. */
export const ReplaySpeed = Object.freeze({
  Normal: 'normal',
  Slow: 'slow',
  VerySlow: 'very_slow',
  ExtremelySlow: 'extremely_slow',
});
export type ReplaySpeed = (typeof ReplaySpeed)[keyof typeof ReplaySpeed];

/** For a stored value, which may also name an extension or come from another version. */
export function toReplaySpeed(value: string | undefined): ReplaySpeed {
  return Object.values(ReplaySpeed).find(speed => speed === value) ?? 'normal';
}

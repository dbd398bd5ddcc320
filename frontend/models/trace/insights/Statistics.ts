/** Falls smoothly from 1 to 0 as the value grows: 0.9 at `good`, 0.5 at `poor`. */
export function logLogisticScore(value: number, good: number, poor: number): number {
  const steepness = Math.log(9) / Math.log(poor / good);
  return 1 / (1 + (Math.max(0, value) / poor) ** steepness);
}

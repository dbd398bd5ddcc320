export interface Configuration {
  /** Show the engine's own parsing and compiling frames in sampled stacks. */
  includeRuntimeCallStats: boolean;
  /** Filter no frame out of sampled stacks. */
  showAllEvents: boolean;
  /** Add an instant event for every sample. */
  debugMode: boolean;
  /** How many invalidations are kept for one layout or style recalculation. All of them are counted. */
  maxInvalidationEventsPerEvent: number;
}

export function defaults(): Configuration {
  return {includeRuntimeCallStats: false, showAllEvents: false, debugMode: false, maxInvalidationEventsPerEvent: 20};
}

/** @public */
export function configToCacheKey(config: Configuration): string {
  return JSON.stringify(config);
}

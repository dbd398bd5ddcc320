/** Runs the producer at the first call and keeps its result. If it fails, every call throws the same error. */
export function lazy<T>(producer: () => T): () => T {
  let outcome: {value: T} | {error: Error} | undefined;
  return () => {
    if (!outcome) {
      try {
        outcome = {value: producer()};
      } catch (error) {
        outcome = {error: error instanceof Error ? error : new Error(String(error))};
      }
    }
    if ('error' in outcome) {
      throw outcome.error;
    }
    return outcome.value;
  };
}

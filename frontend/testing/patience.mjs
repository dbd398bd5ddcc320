/**
 * How long tests wait for something, in milliseconds. A machine that is busy with many tests at once takes far longer than an
 * idle one.
 */
export const PATIENCE = 30_000;

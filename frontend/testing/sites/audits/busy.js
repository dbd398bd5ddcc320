/**
 * Blocks the thread for 600 ms as it loads, in a single task.
 */
const end = performance.now() + 600;
while (performance.now() < end);

/** Every call restarts one timer. When the timer runs out, `callback` runs once. */
export function debounce(callback: () => void, delayMs: number): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    timer = setTimeout(() => callback(), delayMs);
  };
}

/** A function whose every call restarts one timer; when it has run out, `callback` runs once. */
export function debounce(callback: () => void, delayMs: number): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    timer = setTimeout(() => callback(), delayMs);
  };
}

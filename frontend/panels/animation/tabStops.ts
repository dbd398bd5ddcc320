const STEPS: Record<string, number> = {ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1};

/** Makes one of the elements the only tab stop; arrow keys move between them. */
export function setTabStop(elements: readonly HTMLElement[], stop: HTMLElement): void {
  for (const element of elements) {
    element.tabIndex = element === stop ? 0 : -1;
  }
}

export function moveFocusByArrows(event: KeyboardEvent, elements: readonly HTMLElement[]): void {
  const step = STEPS[event.key];
  if (step) {
    const next = elements[elements.indexOf(event.currentTarget as HTMLElement) + step];
    if (next) {
      setTabStop(elements, next);
      next.focus();
    }
    event.consume(true);
  }
}

import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';

const LONGEST_MEASURED_WAIT = 3000;

/** Reports how long it takes from a click on a plain line number until it shows a breakpoint. */
export function measureTimeToMarker({target}: MouseEvent): void {
  const element = (target as Element).closest('.cm-gutterElement');
  if (!rnPerfMetrics.isEnabled() || !element || element.classList.contains('cm-breakpoint')) {
    return;
  }
  const start = performance.now();
  const observer = new MutationObserver(() => {
    if (element.classList.contains('cm-breakpoint')) {
      observer.disconnect();
      rnPerfMetrics.manualBreakpointSetSucceeded(performance.now() - start);
    }
  });
  observer.observe(element, {attributeFilter: ['class']});
  window.setTimeout(() => observer.disconnect(), LONGEST_MEASURED_WAIT);
}

/*
 * Builds the source text of a script that prepares a page for measuring CPU speed. Its benchmark
 * spends half of the given time on joining strings and half on copying arrays, and returns the
 * mean of the two scores. A score is a tenth of the iterations per second: 100 iterations in 125
 * ms give 80, 300 give 240, and the result is 160. The array part looks at the clock only after
 * every tenth copy.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  runningCalibration: 'Running CPU calibration, please do not leave this tab or close RorEzuvu.',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/calibrationScript', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// A string and not a function, so that the build's minifier can't change what is measured.
const BENCHMARK = `(duration = 1000) => {
  const score = (run, batch) => {
    const start = Date.now();
    let iterations = 0;
    while (iterations % batch !== 0 || Date.now() - start < duration / 2) {
      run(iterations++);
    }
    return Math.round(iterations / 10 / ((Date.now() - start) / 1000));
  };
  const strings = score(() => {
    let text = '';
    for (let i = 0; i < 10000; i++) {
      text += 'a';
    }
    if (text.length === 1) {
      throw new Error('will never happen, but prevents compiler optimizations');
    }
  }, 1);
  const first = [];
  const second = [];
  for (let i = 0; i < 100000; i++) {
    first[i] = second[i] = i;
  }
  const arrays = score(iteration => {
    const from = iteration % 2 ? second : first;
    const to = iteration % 2 ? first : second;
    for (let i = 0; i < from.length; i++) {
      to[i] = from[i];
    }
  }, 10);
  return (strings + arrays) / 2;
}`;

/** Fills the blank page that is shown during the calibration and defines `runBenchmark()` there. */
export function calibrationScript(): string {
  // The braces keep the constants out of the page's global scope; only `runBenchmark` and the
  // counter `runs` stay on the window. JSON.stringify() turns the translated text into a valid
  // literal even if it contains quotes. Each call measures for about 250 ms and moves on by one
  // symbol, starting over after eight.
  return `{
    const message = document.createElement('span');
    message.textContent = ${JSON.stringify(i18nString(UIStrings.runningCalibration))};
    const moon = document.createElement('span');
    moon.id = 'moon';
    moon.style.fontSize = '5em';
    const showPhase = index => moon.replaceChildren(String.fromCodePoint(0x1f311 + (index % 8)));
    showPhase(0);
    document.body.append(message, moon);
    document.body.style.cssText = 'display: flex; flex-direction: column; align-items: center; justify-content: center;' +
      'height: 100vh; margin: 0; font: 18px system-ui, sans-serif; background-color: antiquewhite';
    const benchmark = ${BENCHMARK};
    window.runBenchmark = () => {
      window.runs ??= 0;
      showPhase(window.runs++);
      return benchmark(250);
    };
  }`;
}

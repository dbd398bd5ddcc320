/**
 * Throws six overlapping waves of emoji particles into an element, driven by timers. Each wave
 * creates its particles, schedules their arrival and removal, and then schedules the next wave.
 * The timers are not cleared on abort; they check the signal when they fire and then do nothing.
 */
const WAVES = 6;
const PARTICLES = 75;
const COLUMNS = 15;
const EMOJIS = ['💯', '🎉', '🎊'];

/** A whole number from `min` up to but excluding `max`. */
export function randomInteger(min: number, max: number): number {
  return Math.floor(Math.random() * (max - min) + min);
}

function createParticle(x: number, y: number): HTMLElement {
  const wrapper = document.createElement('span');
  wrapper.className = 'confetti-100';
  const particle = wrapper.createChild('span', 'confetti-100-particle');
  particle.textContent = EMOJIS[randomInteger(0, EMOJIS.length)];
  particle.style.left = `${x}px`;
  particle.style.top = `${y}px`;
  particle.style.setProperty('--rotation', `${randomInteger(-1080, 1080)}deg`);
  particle.style.setProperty('--to-X', `${randomInteger(-400, 400)}px`);
  particle.style.setProperty('--to-Y', `${randomInteger(-400, 400)}px`);
  return wrapper;
}

/** Calls back after the last wave, unless the signal has ended it before. */
export function throwConfetti(parent: HTMLElement, signal: AbortSignal, onDone: () => void): void {
  const later = (delay: number, work: () => void): void => void setTimeout(() => signal.aborted || work(), delay);
  const wave = (count: number): void => {
    // Waves 0 to 5 throw; the call with 6 comes 400 to 499 ms after the last one began, so its
    // particles are still in the parent when onDone runs.
    if (count === WAVES) {
      onDone();
      return;
    }
    const {clientWidth, clientHeight} = parent;
    for (let index = 0; index < PARTICLES; index++) {
      // Columns spread over the full width and rows over the top fifth: row 4 starts at 4 * 0.7 /
      // 15, about 0.19 of the height. The random shift hides the grid.
      const particle = createParticle(
        ((index % COLUMNS) * clientWidth) / COLUMNS + randomInteger(-20, 20),
        ((index % 5) * 0.7 * clientHeight) / COLUMNS + randomInteger(-20, 20),
      );
      later(randomInteger(0, 100), () => parent.append(particle));
      later(1000, () => particle.remove());
    }
    later(randomInteger(400, 500), () => wave(count + 1));
  };
  wave(0);
}

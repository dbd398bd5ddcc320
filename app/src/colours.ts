/** The style sheets of the pages keep their dark colours under this class name, as the inspector does. */
export function setDark(isDark: boolean): void {
  document.documentElement.classList.toggle('theme-with-dark-background', isDark);
}

const darkSystem = matchMedia('(prefers-color-scheme: dark)');

export function isSystemDark(): boolean {
  return darkSystem.matches;
}

/** Follows the light or dark theme of the system, also when that changes. */
export function followSystemColours(): void {
  setDark(isSystemDark());
  darkSystem.addEventListener('change', () => setDark(isSystemDark()));
}

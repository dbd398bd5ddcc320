/** The style sheets of the pages keep their dark colours under this class name, as the inspector does. */
export function setDark(isDark: boolean): void {
  document.documentElement.classList.toggle('theme-with-dark-background', isDark);
}

/** Follows the light or dark theme of the system, also when that changes. */
export function followSystemColours(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  setDark(dark.matches);
  dark.addEventListener('change', () => setDark(dark.matches));
}

/** The pages' sheets have their dark colours under this name, as the inspector has. */
export function setDark(isDark: boolean): void {
  document.documentElement.classList.toggle('theme-with-dark-background', isDark);
}

/** Light or dark, as the system is and becomes. */
export function followSystemColours(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  setDark(dark.matches);
  dark.addEventListener('change', () => setDark(dark.matches));
}

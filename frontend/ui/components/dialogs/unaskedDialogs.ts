/** Those that have opened by themselves. The browser keeps the focus inside, so what the user then opens closes them. */
export const unaskedDialogs = new Set<{closeAtOnce(): void}>();

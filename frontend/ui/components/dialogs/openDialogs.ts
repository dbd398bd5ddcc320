/** The browser keeps the focus inside an open modal dialog. What opens in front of it and needs the focus closes it. */
export const openDialogs = new Set<{closeAtOnce(): void}>();

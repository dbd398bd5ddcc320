// Chromium has this function since version 126.
URL.parse ??= (url, base) => (URL.canParse(url, base) ? new URL(url, base) : null);

export {};

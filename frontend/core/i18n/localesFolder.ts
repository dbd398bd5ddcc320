declare const LOCALES_FOLDER: string | undefined;

/**
 * The address of the folder with the locale data. A built script lies elsewhere than its source, so the build names the
 * way from there.
 */
export function localesFolder(): string {
  return new URL(typeof LOCALES_FOLDER === 'string' ? LOCALES_FOLDER : './locales/', import.meta.url).toString();
}

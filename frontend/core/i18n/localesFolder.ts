declare const LOCALES_FOLDER: string | undefined;

/**
 * The address of the folder with the locale data. Built scripts are in another folder than their sources, so the build
 * supplies the relative path.
 */
export function localesFolder(): string {
  return new URL(typeof LOCALES_FOLDER === 'string' ? LOCALES_FOLDER : './locales/', import.meta.url).toString();
}

import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';

type Files = Record<string, string | undefined>;

/** One file per language. It is loaded when the first description is needed. */
const languages: Record<string, (() => Promise<{files: Files}>) | undefined> = {
  zh: () => import('./descriptions/zh/files.ts'),
};

/** The description in the language of the interface, or in English if there is no translation. */
export async function readDescription(file: string): Promise<string> {
  const translated = await languages[RorEzuvuLocale.instance().locale]?.();
  const text = translated?.files[`./${file}`] ?? (await import('./descriptions/files.ts')).files[`./${file}`];
  if (text === undefined) {
    throw new Error(`There is no issue description ${file}`);
  }
  return text;
}

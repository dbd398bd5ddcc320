import {ScreenshotStorage} from './models/ScreenshotStorage.ts';
import {takeScreenshot} from './models/ScreenshotUtils.ts';
import type {RecordingSection} from './models/Section.ts';
import {TimeLimit} from './replay/TimeLimit.ts';

/** Time for a picture in milliseconds. Pages that show a dialog or are busy don't answer. */
const PATIENCE = 2000;

/** Takes one picture of each section of a recording while it is recorded or replayed. */
export class SectionScreenshots {
  readonly #storageName: string;
  readonly #taken = new Set<number>();
  #isTaking = false;

  constructor(storageName: string) {
    this.#storageName = storageName;
  }

  /** Nothing if the section already has a picture or another one is being taken. */
  async take(index: number): Promise<string | undefined> {
    if (index < 0 || this.#isTaking || this.#taken.has(index)) {
      return undefined;
    }
    this.#isTaking = true;
    try {
      const limit = new TimeLimit(PATIENCE);
      const screenshot = await limit.race(takeScreenshot(), () => 'The page does not answer');
      this.#taken.add(index);
      await ScreenshotStorage.instance().storeScreenshotForSection(this.#storageName, index, screenshot);
      return screenshot;
    } catch (error) {
      // The page may be closing. Recording and replay work without the picture.
      console.warn('No screenshot of the section', error);
      return undefined;
    } finally {
      this.#isTaking = false;
    }
  }
}

export async function loadScreenshots(storageName: string, sections: readonly RecordingSection[]): Promise<void> {
  const storage = ScreenshotStorage.instance();
  await Promise.all(
    sections.map(async (section, index) => {
      section.screenshot ??= (await storage.getScreenshotForSection(storageName, index)) ?? undefined;
    }),
  );
}

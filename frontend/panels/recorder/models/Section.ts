/*
 * Splits a list of steps into sections, one for each page that they lead to. A step belongs to the
 * page it was taken on, so one that opens a page ends the running section, and the steps after it
 * go to the new one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {NavigateStep, Step} from './Schema.ts';

const UIStrings = {
  currentPage: 'Current page',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/models/Section', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The steps that were taken on one page. */
export interface RecordingSection {
  title: string;
  url: string;
  steps: Step[];
  /** The navigation step that opened the page, unless a step on the previous page did. */
  causingStep?: NavigateStep;
  /** A data URL. */
  screenshot?: string;
}

export function buildSections(steps: readonly Step[]): RecordingSection[] {
  const sections: RecordingSection[] = [];
  let current: RecordingSection | undefined;
  for (const step of steps) {
    const opened = sectionOpenedBy(step);
    if (current) {
      current.steps.push(step);
    } else if (step.type === 'navigate') {
      // No page is known before a navigation that comes first, so the step is kept as causingStep
      // alone.
      current = opened;
      continue;
    } else {
      current = {title: i18nString(UIStrings.currentPage), url: '', steps: [step]};
    }
    if (opened) {
      sections.push(current);
      current = opened;
    }
  }
  // A page without steps at the end is left out, unless it would be the only section.
  if (current && (!sections.length || current.steps.length)) {
    sections.push(current);
  }
  return sections;
}

function sectionOpenedBy(step: Step): RecordingSection | undefined {
  const navigation = step.assertedEvents?.find(({type}) => type === 'navigation');
  if (step.type === 'navigate') {
    return {title: navigation?.title ?? '', url: step.url, steps: [], causingStep: step};
  }
  return navigation && {title: navigation.title ?? '', url: navigation.url ?? '', steps: []};
}

/*
 * Builds the data of the current release note: a number that decides whether the note is due, a
 * localized header, and links that all derive from one documentation address. Nothing is cached,
 * so each call assembles a fresh object.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {version} from '../../../package.json';

const UIStrings = {
  header: "What's new in version {PH1}",
  highlights: 'See the highlights of this version',
} as const;
const str_ = i18n.registerUIStrings('panels/whats_new/ReleaseNoteText', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type VideoType = 'WhatsNew' | 'RorezuvuTips' | 'Other';

export interface ReleaseNote {
  /** Raised with every release whose note is to be shown. */
  version: number;
  header: string;
  /** The addresses behind the link keys of the markdown text. */
  markdownLinks: Array<{key: string; link: string}>;
  videoLinks: Array<{description: string; link: string; type?: VideoType}>;
  link: string;
}

export function getReleaseNote(): ReleaseNote {
  // Every link below starts from this address. The key 'cookies-filter', for one, becomes the
  // address followed by '#cookies-filter', so a key has to match an anchor of that page.
  const link = documentationAddress('release-notes');
  return {
    version: 77,
    header: i18nString(UIStrings.header, {PH1: version}),
    markdownLinks: ['perf-insights', 'click-to-highlight', 'cookies-filter'].map(key => ({
      key,
      link: `${link}#${key}`,
    })),
    videoLinks: [{description: i18nString(UIStrings.highlights), link, type: 'WhatsNew'}],
    link,
  };
}

/*
 * Renders the release note as a panel: a header, a button to the full notes, video links, and the
 * bundled markdown text cut into sections. The constructor does all the work once, so a later
 * change of locale doesn't reach a view that already exists. Link keys go into a map shared with
 * the markdown component before anything is rendered.
 */
import {lexer, type Token} from 'marked';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {markdownLinks} from '#ui/components/markdown_view/MarkdownLinksMap.ts';
import '#ui/components/markdown_view/MarkdownView.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getReleaseNote} from './ReleaseNoteText.ts';
import styles from './releaseNoteView.css?inline';
import english from './resources/releaseNote.md?raw';
import chinese from './resources/releaseNote.zh.md?raw';

const UIStrings = {
  seeFeatures: 'See all new features',
} as const;
const str_ = i18n.registerUIStrings('panels/whats_new/ReleaseNoteView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Splits the text at its top-level headings. */
export function getMarkdownContent(markdown: string): Token[][] {
  const sections: Token[][] = [];
  // Infinity lets the first heading start a section whatever its depth.
  let depth = Number.POSITIVE_INFINITY;
  for (const token of lexer(markdown)) {
    // The depth can only fall. With headings of depth 2, 3, 2 the sections start at the first and
    // the last, and the 3 stays inside the first section. With 3, 2, 3 they start at the 3 and the
    // 2, and the last 3 belongs to the 2.
    const startsSection = token.type === 'heading' && token.depth <= depth;
    if (startsSection) {
      depth = token.depth;
    }
    // Text before the first heading gets a section of its own; without this, the push below would
    // have no array to go to. An empty text gives no sections.
    if (startsSection || !sections.length) {
      sections.push([]);
    }
    sections[sections.length - 1].push(token);
  }
  return sections;
}

export class ReleaseNoteView extends VBox {
  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('whats-new')}`);
    const note = getReleaseNote();
    for (const {key, link} of note.markdownLinks) {
      markdownLinks.set(key, link);
    }
    // Only the exact locale 'zh' gets the Chinese text; any other falls back to the English one.
    const sections = getMarkdownContent(RorEzuvuLocale.instance().locale === 'zh' ? chinese : english);
    const linkLog = VisualLogging.link('learn-more').track({click: true});
    render(
      html`<div class="whats-new" jslog=${VisualLogging.section('release-notes')}>
        <h2><span class="logo"></span>${note.header}</h2>
        ${createTextButton(i18nString(UIStrings.seeFeatures), () => openInNewTab(note.link), {
          variant: 'primary',
          jslogContext: 'learn-more',
        })}
        <div class="features">
          ${note.videoLinks.map(
            ({description, link, type = 'WhatsNew'}) =>
              html`<x-link class="video" href=${link} jslog=${linkLog}><span class="thumbnail" data-type=${type}></span>${description}</x-link>`,
          )}
          ${sections.map(tokens => html`<rorezuvu-markdown-view class="feature" .data=${{tokens}}></rorezuvu-markdown-view>`)}
        </div>
      </div>`,
      this.contentElement,
    );
  }
}

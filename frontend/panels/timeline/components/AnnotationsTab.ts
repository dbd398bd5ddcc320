/*
 * Renders the sidebar list of a trace's annotations, or a tutorial while there are none. Whoever
 * owns the element assigns the colour map and the annotations; the setter folds drafts together,
 * sorts by start time and schedules a render, which reads that stored list. The element doesn't
 * change annotations itself: a click, Enter or the bin dispatches an event that names the
 * annotation, and the list stays as it is until the setter is called again.
 */
import {parse} from '#core/common/color/ColorParser.ts';
import {contrastRatio} from '#core/common/color/ColorUtils.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsAsMillisFixedExpanded} from '#core/i18n/TimeUtilities.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Annotation} from '#models/trace/types/File.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import '#ui/components/buttons/Button.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/settings/SettingCheckbox.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {Directives, html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import styles from './annotationsTab.css?inline';
import {RemoveAnnotation, RevealAnnotation} from './SidebarEvents.ts';

const UIStrings = {
  annotationGetStarted: 'Annotate a trace for yourself and others',
  entryLabelTutorialTitle: 'Label an entry',
  entryLabelTutorialDescription: 'Double-click an entry, or select it and press Enter, and type a label.',
  entryLinkTutorialTitle: 'Link two entries',
  entryLinkTutorialDescription: 'Double-click an entry, click the arrow beside it, then click the entry it leads to.',
  timeRangeTutorialTitle: 'Label a time range',
  timeRangeTutorialDescription: 'Hold Shift, drag across the flame chart, and type a label.',
  deleteAnnotationTutorialTitle: 'Delete an annotation',
  deleteAnnotationTutorialDescription: 'Point at it in this list and click the bin.',
  deleteButton: 'Delete annotation: {PH1}',
  entryLabelDescriptionLabel: 'A "{PH1}" entry labelled "{PH2}"',
  timeRangeDescriptionLabel: 'A time range from {PH1} to {PH2}',
  entryLinkDescriptionLabel: 'A link from a "{PH1}" entry to a "{PH2}" entry',
  hideAnnotations: 'Hide annotations',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/AnnotationsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The lowest contrast with the background at which the dark text is kept.
 */
const MIN_CONTRAST = 4.5;
const DARK_TEXT = '--app-color-performance-sidebar-label-text-dark';
const LIGHT_TEXT = '--app-color-performance-sidebar-label-text-light';

const TUTORIALS = [
  ['performance-panel-entry-label', UIStrings.entryLabelTutorialTitle, UIStrings.entryLabelTutorialDescription],
  ['performance-panel-diagram', UIStrings.entryLinkTutorialTitle, UIStrings.entryLinkTutorialDescription],
  ['performance-panel-time-range', UIStrings.timeRangeTutorialTitle, UIStrings.timeRangeTutorialDescription],
  [
    'performance-panel-delete-annotation',
    UIStrings.deleteAnnotationTutorialTitle,
    UIStrings.deleteAnnotationTutorialDescription,
  ],
];

/**
 * Keyed by annotation type, since #renderRow looks the context up by it; a new type needs an entry
 * here.
 */
const LOG_CONTEXTS = {
  ENTRY_LABEL: 'timeline.annotation-sidebar.annotation-entry-label',
  TIME_RANGE: 'timeline.annotation-sidebar.annotation-time-range',
  ENTRIES_LINK: 'timeline.annotation-sidebar.annotation-entries-link',
};

/** A colour that can be read on the background. */
export function labelTextColor(background: string): string {
  // A colour that doesn't parse comes out undefined here, and then the dark text is used.
  const [ground, dark] = [background, ThemeSupport.instance().getComputedValue(DARK_TEXT)].map(color =>
    parse(color)?.asLegacyColor().rgba(),
  );
  // Only the dark text is measured: a contrast of 3 picks the light one, while exactly 4.5 keeps
  // the dark one.
  return `var(${ground && dark && contrastRatio(dark, ground) < MIN_CONTRAST ? LIGHT_TEXT : DARK_TEXT})`;
}

/**
 * The time by which the list is sorted. A link counts from the entry it starts at, even if its
 * target is earlier.
 */
function startOf(annotation: Annotation): number {
  if (annotation.type === 'TIME_RANGE') {
    return annotation.bounds.min;
  }
  return (annotation.type === 'ENTRY_LABEL' ? annotation.entry : annotation.entryFrom).ts;
}

/** A double click begins both a label and a link on its entry, which are listed as one. */
function withoutDuplicateDrafts(annotations: readonly Annotation[]): Annotation[] {
  // Entries whose first draft has been kept. A draft is a label without text or a link without a
  // target; when an entry has both, the one that comes first in the input stays and the other is
  // dropped.
  const drafted = new Set<TraceEvent>();
  return annotations.filter(annotation => {
    if (
      annotation.type === 'TIME_RANGE' ||
      (annotation.type === 'ENTRY_LABEL' ? annotation.label : annotation.entryTo)
    ) {
      // Finished annotations are never folded, so two links from one entry are both listed.
      return true;
    }
    const entry = annotation.type === 'ENTRY_LABEL' ? annotation.entry : annotation.entryFrom;
    // The add returns the set, which is truthy, so the first draft for an entry is recorded and
    // kept in one expression.
    return !drafted.has(entry) && drafted.add(entry);
  });
}

function describe(annotation: Annotation): string {
  if (annotation.type === 'ENTRY_LABEL') {
    return i18nString(UIStrings.entryLabelDescriptionLabel, {
      PH1: nameForEntry(annotation.entry),
      PH2: annotation.label,
    });
  }
  if (annotation.type === 'TIME_RANGE') {
    const [PH1, PH2] = [annotation.bounds.min, annotation.bounds.max].map(time =>
      formatMicroSecondsAsMillisFixedExpanded(sinceTraceStart(time)),
    );
    return i18nString(UIStrings.timeRangeDescriptionLabel, {PH1, PH2});
  }
  const {entryFrom, entryTo} = annotation;
  return entryTo
    ? i18nString(UIStrings.entryLinkDescriptionLabel, {PH1: nameForEntry(entryFrom), PH2: nameForEntry(entryTo)})
    : '';
}

/**
 * Event times and bounds are absolute, in microseconds, so the start of the trace is taken off:
 * with a start of 5,000,000, a time of 5,250,000 gives 250,000, which the chip shows as 250 ms.
 * Without bounds the time comes back unchanged.
 */
function sinceTraceStart(time: number): number {
  return time - (BoundsManager.instance().state()?.micro.entireTraceBounds.min ?? 0);
}

/** Lists the annotations of a trace by time, or tells how to make one. */
export class AnnotationsTab extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #hideSetting = Settings.instance().moduleSetting<boolean>('annotations-hidden');
  #annotations: Annotation[] = [];
  /**
   * Setting the map schedules no render, so assign it before the annotations, whose setter does.
   */
  annotationEntryToColorMap: ReadonlyMap<TraceEvent, string> = new Map();

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    // A tab that has been given no annotations yet still needs this render to show the tutorial.
    void scheduleRender(this, this.#render);
  }

  set annotations(annotations: readonly Annotation[]) {
    // The filter returns a new array, so sorting in place doesn't disturb the caller's. Folding
    // comes first, so the caller's order decides which draft of an entry stays.
    this.#annotations = withoutDuplicateDrafts(annotations).sort((a, b) => startOf(a) - startOf(b));
    void scheduleRender(this, this.#render);
  }

  /**
   * The list as shown. It is the internal array, not a copy, but the setter replaces it rather
   * than changing it, so a list handed out earlier keeps its contents.
   */
  deduplicatedAnnotations(): readonly Annotation[] {
    return this.#annotations;
  }

  #renderChip(entry: TraceEvent): TemplateResult {
    const backgroundColor = this.annotationEntryToColorMap.get(entry) ?? '';
    const style = Directives.styleMap({backgroundColor, color: labelTextColor(backgroundColor)});
    return html`<span class="annotation-identifier" style=${style}>${nameForEntry(entry)}</span>`;
  }

  #renderIdentifier(annotation: Annotation): TemplateResult {
    if (annotation.type === 'ENTRY_LABEL') {
      return this.#renderChip(annotation.entry);
    }
    if (annotation.type === 'TIME_RANGE') {
      const [start, end] = [annotation.bounds.min, annotation.bounds.max].map(time =>
        Math.round(sinceTraceStart(time) / 1000),
      );
      return html`<span class="annotation-identifier time-range">${start} - ${end} ms</span>`;
    }
    // A draft link shows its source chip and the arrow, with the target's place left empty.
    return html`${this.#renderChip(annotation.entryFrom)}<rorezuvu-icon name="arrow-forward"></rorezuvu-icon>
      ${annotation.entryTo ? this.#renderChip(annotation.entryTo) : nothing}`;
  }

  #renderRow(annotation: Annotation): TemplateResult {
    const description = describe(annotation);
    const reveal = (): boolean => this.dispatchEvent(new RevealAnnotation(annotation));
    const remove = (event: Event): void => {
      // The bin lies inside the row, so without this the click would also reach the row's handler
      // and reveal the annotation that is being removed.
      event.stopPropagation();
      this.dispatchEvent(new RemoveAnnotation(annotation));
    };
    // Enter reveals the annotation only while the row itself has focus. A key press on the bin
    // bubbles up here with the bin as its target, and the check ignores it.
    return html`<div
      class="annotation-container"
      tabindex="0"
      aria-label=${description}
      jslog=${VisualLogging.item(LOG_CONTEXTS[annotation.type]).track({click: true})}
      @click=${reveal}
      @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.target === event.currentTarget && reveal()}>
      <div class="annotation">
        <div class="identifiers">${this.#renderIdentifier(annotation)}</div>
        ${'label' in annotation ? html`<span class="label">${annotation.label}</span>` : nothing}
      </div>
      <rorezuvu-button
        class="delete-button"
        .data=${{
          variant: 'icon',
          iconName: 'bin',
          title: i18nString(UIStrings.deleteButton, {PH1: description}),
          jslogContext: 'timeline.annotation-sidebar.delete',
        }}
        @click=${remove}></rorezuvu-button>
    </div>`;
  }

  readonly #render = (): void => {
    const list =
      () => html`<div class="annotations">${this.#annotations.map(annotation => this.#renderRow(annotation))}</div>
      <setting-checkbox .data=${{setting: this.#hideSetting, textOverride: i18nString(UIStrings.hideAnnotations)}}></setting-checkbox>`;
    const tutorial = () => html`<div class="annotation-tutorial-container">
      ${i18nString(UIStrings.annotationGetStarted)}
      ${TUTORIALS.map(
        ([icon, title, description]) => html`<div class="tutorial-card">
          <rorezuvu-icon name=${icon}></rorezuvu-icon>
          <div class="tutorial-title">${i18nString(title)}</div>
          <div class="tutorial-description">${i18nString(description)}</div>
        </div>`,
      )}
    </div>`;
    // Both views are functions, so just the one that is needed gets built.
    render(this.#annotations.length ? list() : tutorial(), this.#shadow);
  };
}

customElements.define('rorezuvu-performance-sidebar-annotations', AnnotationsTab);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-performance-sidebar-annotations': AnnotationsTab;
  }
}

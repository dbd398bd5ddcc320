/*
 * Turns the state history of a service worker version into time ranges and draws them as a table
 * with one bar per phase. First updateRanges picks a version and reduces its chain of states to at
 * most three ranges; the view then places them on a common time axis. Which rows are open is kept
 * in the view by key and not in the data, so it outlasts new ranges. Clicks and keys change that
 * set and draw again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ServiceWorkerRegistration} from '#core/sdk/service_worker/ServiceWorkerRegistration.ts';
import type {ServiceWorkerVersionState} from '#core/sdk/service_worker/ServiceWorkerVersion.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {icon} from '#panels/application/components/templates.ts';
import {Directives, html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './ServiceWorkerUpdateCycleView.css?inline';

const UIStrings = {
  startTimeS: 'Start time: {PH1}',
  endTimeS: 'End time: {PH1}',
  version: 'Version',
  updateActivity: 'Update Activity',
  timeline: 'Timeline',
} as const;
const str_ = i18n.registerUIStrings('panels/application/service_workers/ServiceWorkerUpdateCycleView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface UpdateRange {
  id: string;
  phase: 'Install' | 'Wait' | 'Activate';
  /**
   * Both times are read as milliseconds since the epoch when the details are shown, and
   * updateRanges lets through only ranges whose start is not after their end.
   */
  start: number;
  end: number;
}

/** The phases of a registration's current version, as far as we saw them begin. */
export function updateRanges(registration: ServiceWorkerRegistration): UpdateRange[] {
  const versions = registration.versionsByMode();
  const version =
    versions.get('active') ?? versions.get('waiting') ?? versions.get('installing') ?? versions.get('redundant');
  if (!version) {
    return [];
  }
  const first = new Map<string, number>();
  const last = new Map<string, number>();
  // The chain runs from newest to oldest. So first is overwritten until it holds the earliest time
  // of a status, while last keeps the one met first, the latest. For installing at 100 and 130 and
  // installed at 150, first has installing 100 and last has installing 130.
  for (let state: ServiceWorkerVersionState | null = version.currentState; state; state = state.previousState) {
    first.set(state.status, state.lastUpdatedTimestamp);
    last.set(state.status, last.get(state.status) ?? state.lastUpdatedTimestamp);
  }
  // Install and Activate fall back to the latest report of their own status, so an unfinished
  // phase still gets a bar: installing at 100 and 130 without installed gives 100 to 130. Wait has
  // no fallback and appears once activating has been seen.
  const phases = [
    ['Install', first.get('installing'), first.get('installed') ?? last.get('installing')],
    ['Wait', first.get('installed'), first.get('activating')],
    ['Activate', first.get('activating'), first.get('activated') ?? last.get('activating')],
  ] as const;
  // A phase with a missing or zero time, or with its end before its start, is left out. Equal
  // times pass and give a range of no length.
  return phases.flatMap(([phase, start, end]) =>
    start && end && start <= end ? {id: version.id, phase, start, end} : [],
  );
}

/** A bar for each phase of an update; a row opens to the phase's exact times. */
export class ServiceWorkerUpdateCycleView extends DataElement<UpdateRange[]> {
  readonly #expanded = new Set<string>();

  constructor() {
    super(styles);
  }

  protected override templateFor(ranges: UpdateRange[]): unknown {
    const min = Math.min(...ranges.map(({start}) => start));
    const max = Math.max(...ranges.map(({end}) => end));
    // Percent per millisecond. Ranges 100 to 180 and 180 to 200 give a scale of 1, so the first
    // bar has left 0% and right 20%, the second left 80% and right 0%. Without ranges min is
    // Infinity and max is -Infinity, and with a single moment they are equal; both cases give 0
    // and avoid a useless division.
    const scale = max > min ? 100 / (max - min) : 0;
    const detail = (text: string) => html`<tr><td class="detail" colspan="3" tabindex="0">${text}</td></tr>`;
    const rows = ranges.map(({id, phase, start, end}) => {
      const key = `${id} ${phase}`;
      const isExpanded = this.#expanded.has(key);
      // Capping left at one pixel before the end keeps a phase of no length visible at the right
      // edge.
      const place = {left: `min(${scale * (start - min)}%, 100% - 1px)`, right: `${scale * (max - end)}%`};
      return html`<tr jslog=${`${VisualLogging.treeItem('update-timeline')}`}>
          <td role="switch" tabindex="0" aria-checked=${isExpanded} jslog=${`${VisualLogging.expand('timing-info').track({click: true})}`}
            @click=${() => this.#setExpanded(key, !isExpanded)} @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event, key)}>${icon('chevron-right')}#${id}</td>
          <td>${phase}</td>
          <td class="timeline"><div class="track"><div class="bar-of-phase ${phase}" style=${Directives.styleMap(place)}></div></div></td>
        </tr>
        ${isExpanded ? [detail(i18nString(UIStrings.startTimeS, {PH1: new Date(start).toISOString()})), detail(i18nString(UIStrings.endTimeS, {PH1: new Date(end).toISOString()}))] : nothing}`;
    });
    return html`<table jslog=${`${VisualLogging.tree('update-timing-table')}`}>
      <tr><th>${i18nString(UIStrings.version)}</th><th>${i18nString(UIStrings.updateActivity)}</th><th>${i18nString(UIStrings.timeline)}</th></tr>
      ${rows}
    </table>`;
  }

  #setExpanded(key: string, isExpanded: boolean): void {
    if (isExpanded) {
      this.#expanded.add(key);
    } else {
      this.#expanded.delete(key);
    }
    // Changing the set doesn't redraw by itself, so every change has to go through this method.
    this.draw();
  }

  #onKeyDown(event: KeyboardEvent, key: string): void {
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      // Queried at each key press, so the order matches the rows drawn now.
      const cells = [...(this.shadowRoot?.querySelectorAll<HTMLElement>('[role="switch"]') ?? [])];
      // Focus wraps at both ends. With three cells, down from index 2 gives 3 % 3 = 0; up from
      // index 0 gives -1, which at() reads as the last cell.
      cells
        .at((cells.indexOf(event.currentTarget as HTMLElement) + (event.key === 'ArrowDown' ? 1 : -1)) % cells.length)
        ?.focus();
    } else if (event.key === 'ArrowRight' || event.key === 'ArrowLeft') {
      this.#setExpanded(key, event.key === 'ArrowRight');
    } else if (event.key === 'Enter' || event.key === ' ') {
      this.#setExpanded(key, !this.#expanded.has(key));
    } else {
      // Leaves before preventDefault, so Tab and other keys keep their normal effect; the handled
      // ones must not scroll the panel as well.
      return;
    }
    event.preventDefault();
  }
}

customElements.define('rorezuvu-service-worker-update-cycle-view', ServiceWorkerUpdateCycleView);

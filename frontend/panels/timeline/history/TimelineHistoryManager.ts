/*
 * Keeps the recent traces with their titles, tracks which one is active, and runs the toolbar
 * button and the menu that switch between them. New traces enter through addRecording, which also
 * makes them active. The methods navigate and showHistoryDropDown only return an entry; the active
 * one changes when setActive is called with it. Changes to the list, the active entry or the
 * enabled state end in #update, which brings the label, the action and the button in line. Other
 * code here asks the action whether history is available, so that state has to be current.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {LoadedTrace} from '../LoadedTrace.ts';
import type {PanelFlavor} from '../panelSettings.ts';
import {HistoryDropDown} from './HistoryDropDown.ts';
import {createLandingPreview, createTracePreview} from './previews.ts';

const UIStrings = {
  landingPageTitle: 'Live metrics',
  nodeLandingPageTitle: 'New recording',
  currentSessionSS: 'Current session: {PH1}. {PH2}',
  sD: '{PH1} #{PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/history/TimelineHistoryManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** With more than this, the trace that was viewed longest ago is dropped. */
const MAX_RECORDINGS = 20;

export type HistoryEntry = LoadedTrace | 'LANDING_PAGE';

interface Recording {
  trace: LoadedTrace;
  title: string;
  preview?: HTMLElement;
  lastUsed: number;
}

/** The recent traces, and the toolbar button that offers them. The panel shows what it is given back. */
export class TimelineHistoryManager {
  readonly button = new ToolbarItem(document.createElement('button'));
  readonly #label: HTMLElement;
  readonly #action = ActionRegistry.instance().getAction('timeline.show-history');
  readonly #flavor: PanelFlavor;
  /**
   * The number the next recording of a domain will get. It is not lowered when a trace is dropped,
   * so titles are not reused until clear.
   */
  readonly #nextNumberByDomain = new Map<string, number>();
  /** The newest first. */
  #recordings: Recording[] = [];
  /**
   * Null stands for the landing page. Otherwise it is an element of #recordings.
   */
  #active: Recording | null = null;
  #isEnabled = true;
  /**
   * Counts activations. It serves as a clock for lastUsed, so two activations can't tie.
   */
  #uses = 0;
  #dropDown: HistoryDropDown | null = null;

  constructor(flavor: PanelFlavor) {
    this.#flavor = flavor;
    const {element} = this.button;
    element.classList.add('history-dropdown-button');
    element.setAttribute('jslog', `${VisualLogging.dropDown('history')}`);
    ARIAUtils.markAsMenuButton(element);
    this.#label = element.createChild('span', 'content');
    element.append(Icon.create('triangle-down'));
    element.addEventListener('click', () => void this.#action.execute());
    this.button.setTitle(this.#action.title(), this.#action.id());
    this.#update();
  }

  #landingTitle(): string {
    const {isNode, isMobileRuntime} = this.#flavor;
    return i18nString(isNode || isMobileRuntime ? UIStrings.nodeLandingPageTitle : UIStrings.landingPageTitle);
  }

  #domainOf({parsedTrace}: LoadedTrace): string {
    const app = this.#flavor.hasApps
      ? TargetManager.instance().primaryPageTarget()?.model(ReactNativeApplicationModel)
      : null;
    // The app's display name wins where there are apps. Otherwise the host of the main frame's URL
    // is used, or an empty string if the URL can't be parsed.
    return app?.metadataCached?.appDisplayName || (ParsedURL.fromString(parsedTrace.Meta.mainFrameURL)?.host ?? '');
  }

  addRecording(trace: LoadedTrace): void {
    const domain = this.#domainOf(trace);
    const number = this.#nextNumberByDomain.get(domain) ?? 1;
    this.#nextNumberByDomain.set(domain, number + 1);
    // The first two traces from example.com become "example.com #1" and "example.com #2". With an
    // empty domain, trim removes the leading space and leaves "#1". The lastUsed of 0 is replaced
    // at once by setActive.
    this.#recordings.unshift({trace, title: i18nString(UIStrings.sD, {PH1: domain, PH2: number}).trim(), lastUsed: 0});
    this.setActive(trace);
    if (this.#recordings.length > MAX_RECORDINGS) {
      // Runs after setActive, so the new trace has the highest lastUsed and can't be the one that
      // goes. If the 21 traces carry the values 4 to 24, the one with 4 is dropped, wherever it
      // stands in the list.
      const oldest = this.#recordings.reduce((a, b) => (b.lastUsed < a.lastUsed ? b : a));
      this.#recordings = this.#recordings.filter(recording => recording !== oldest);
    }
  }

  setActive(entry: HistoryEntry): void {
    // 'LANDING_PAGE' matches no trace, and neither does a trace that has been dropped, so both
    // lead to null.
    this.#active = this.#recordings.find(({trace}) => trace === entry) ?? null;
    if (this.#active) {
      this.#active.lastUsed = ++this.#uses;
    }
    this.#update();
  }

  /** The entry that was chosen last. */
  activeEntry(): HistoryEntry {
    return this.#active?.trace ?? 'LANDING_PAGE';
  }

  clear(): void {
    this.#recordings = [];
    this.#nextNumberByDomain.clear();
    // Comes last because it refreshes the button, which must already see the empty list in order
    // to be disabled.
    this.setActive('LANDING_PAGE');
  }

  setEnabled(enabled: boolean): void {
    this.#isEnabled = enabled;
    if (!enabled) {
      this.cancelIfShowing();
    }
    this.#update();
  }

  #update(): void {
    const title = this.#active?.title ?? this.#landingTitle();
    this.#label.textContent = title;
    ARIAUtils.setLabel(
      this.button.element,
      i18nString(UIStrings.currentSessionSS, {PH1: title, PH2: this.#action.title()}),
    );
    this.#action.setEnabled(this.#isEnabled && this.#recordings.length > 0);
    this.button.setEnabled(this.#action.enabled());
  }

  /** A positive direction leads to older traces. From the landing page it leads nowhere. */
  navigate(direction: number): HistoryEntry | null {
    if (!this.#isEnabled || !this.#active) {
      return null;
    }
    // With the second of three traces active, at index 1, a direction of 1 gives index 2, the
    // oldest. One more step would give index 3, which holds nothing, so the active trace is
    // returned again. The same happens at index -1.
    return (this.#recordings[this.#recordings.indexOf(this.#active) + direction] ?? this.#active).trace;
  }

  /** Null when nothing was chosen. */
  async showHistoryDropDown(): Promise<HistoryEntry | null> {
    if (!this.#action.enabled() || this.#dropDown) {
      return null;
    }
    // The null in front stands for the landing page, so index 0 is the landing page and index 1
    // the newest trace. This array is also used after the wait, so the chosen index still fits if
    // #recordings has changed meanwhile.
    const recordings = [null, ...this.#recordings];
    const previews = recordings.map(recording => {
      if (!recording) {
        return createLandingPreview(this.#landingTitle());
      }
      // A trace preview is drawn once and then reused, while the landing preview is made anew for
      // each menu.
      recording.preview ??= createTracePreview(recording.trace, recording.title);
      return recording.preview;
    });
    this.#dropDown = new HistoryDropDown(previews);
    // With the landing page active, #active is null, and indexOf finds the null at index 0.
    const chosen = await this.#dropDown.show(this.button.element, recordings.indexOf(this.#active));
    this.#dropDown = null;
    return chosen === null ? null : (recordings[chosen]?.trace ?? 'LANDING_PAGE');
  }

  cancelIfShowing(): void {
    this.#dropDown?.close(null);
  }
}

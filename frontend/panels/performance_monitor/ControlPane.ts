/*
 * Shows a check box with the current value for each group of metrics and remembers which groups
 * are switched on. A setting holds the names of the active groups, and both the check boxes and
 * isActive rely on it. A click runs from MetricIndicator through onToggle into the setting, and
 * then MetricChanged tells the listeners. instantiateMetricData has to run first, since until then
 * there are no groups to chart or update.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createMetricGroups, formatNumber, keyMetric, type MetricGroup} from './metricGroups.ts';

/** A group's check box and its value now. */
class MetricIndicator {
  readonly element = document.createElement('div');
  readonly #group: MetricGroup;
  readonly #value: HTMLElement;

  constructor(group: MetricGroup, isActive: boolean, onToggle: (isActive: boolean) => void) {
    this.#group = group;
    const checkbox = CheckboxLabel.create(group.title, isActive);
    checkbox.setAttribute(
      'jslog',
      `${VisualLogging.toggle()
        .track({click: true, keydown: 'Enter'})
        .context(toKebabCase(keyMetric(group)))}`,
    );
    this.#value = document.createElement('div');
    this.#value.className = 'perfmon-indicator-value';
    this.#value.style.color = group.color ?? group.metrics[0].color;
    this.element.className = 'perfmon-indicator';
    this.element.append(checkbox, this.#value);
    const show = (): void => void this.element.classList.toggle('active', checkbox.checkboxElement.checked);
    checkbox.checkboxElement.addEventListener('change', () => {
      show();
      onToggle(checkbox.checkboxElement.checked);
    });
    // No change event fires for the initial state, so the class is set once by hand.
    show();
  }

  setValue(value: number): void {
    this.#value.textContent = formatNumber(value, this.#group);
  }
}

/** Lists the groups of metrics and chooses those that have a chart. */
export class ControlPane extends ObjectWrapper<{MetricChanged: undefined}> {
  readonly element: HTMLElement;
  readonly #shown = Settings.instance().createSetting('perfmon-active-indicators2', [
    'TaskDuration',
    'JSHeapTotalSize',
    'Nodes',
  ]);
  readonly #indicators = new Map<string, MetricIndicator>();
  #groups: MetricGroup[] = [];

  constructor(parent: Element) {
    super();
    this.element = parent.createChild('div', 'perfmon-control-pane');
  }

  /**
   * May run again, for instance to pick up other theme colours. The map and the child elements are
   * emptied together, as otherwise old rows would stay beside the new ones. The check boxes get
   * their state back from the setting.
   */
  instantiateMetricData(): void {
    const theme = ThemeSupport.instance();
    this.#groups = createMetricGroups(name =>
      theme.getComputedValue(`--override-color-perf-monitor-${name}`, this.element),
    );
    this.#indicators.clear();
    this.element.removeChildren();
    for (const group of this.#groups) {
      const name = keyMetric(group);
      const indicator = new MetricIndicator(group, this.isActive(name), isActive => this.onToggle(name, isActive));
      this.#indicators.set(name, indicator);
      this.element.append(indicator.element);
    }
  }

  onToggle(name: string, isActive: boolean): void {
    // Taking the name out first prevents duplicates, and a group that is switched on goes to the
    // end of the list.
    const others = this.#shown.get().filter(shown => shown !== name);
    this.#shown.set(isActive ? [...others, name] : others);
    // Sent after the setting is written, so listeners that call isActive see the new state.
    this.dispatchEventToListeners('MetricChanged');
  }

  /**
   * Returns every group, including those switched off; isActive tells them apart.
   */
  charts(): readonly MetricGroup[] {
    return this.#groups;
  }

  isActive(name: string): boolean {
    return this.#shown.get().includes(name);
  }

  updateMetrics(metrics: ReadonlyMap<string, number>): void {
    for (const [name, indicator] of this.#indicators) {
      const value = metrics.get(name);
      // A metric missing from this update keeps its last value on display, while 0 is shown as a
      // real value.
      if (value !== undefined) {
        indicator.setValue(value);
      }
    }
  }
}

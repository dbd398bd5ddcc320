import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {throttlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {createControlForSetting} from '#ui/legacy/controls/createControlForSetting.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LocationSection} from './LocationSection.ts';
import {OrientationSection} from './OrientationSection.ts';
import styles from './sensors.css?inline';

const UIStrings = {
  forcesTouchInsteadOfClick: 'Forces touch instead of click',
  forcesSelectedIdleStateEmulation: 'Forces selected idle state emulation',
  forcesSelectedPressureStateEmulation: 'Forces selected pressure state emulation',
} as const;
const str_ = i18n.registerUIStrings('panels/sensors/SensorsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Overrides what pages learn of their surroundings. */
export class SensorsView extends VBox {
  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('sensors').track({resize: true})}`);
    this.contentElement.classList.add('sensors-view');
    new LocationSection(this.#addSection());
    new OrientationSection(this.#addSection());
    this.#addSetting('emulation.touch', UIStrings.forcesTouchInsteadOfClick);
    this.#addSetting('emulation.idle-detection', UIStrings.forcesSelectedIdleStateEmulation);
    this.#addHardwareConcurrency();
    this.#addSetting('emulation.cpu-pressure', UIStrings.forcesSelectedPressureStateEmulation);
  }

  #addSection(): HTMLElement {
    return this.contentElement.createChild('section', 'sensors-group');
  }

  #addSetting(name: string, subtitle: string): void {
    this.#addSection().append(createControlForSetting(moduleSetting(name), i18nString(subtitle)) ?? '');
  }

  #addHardwareConcurrency(): void {
    const {checkbox, numericInput, reset, warning} = throttlingManager().createHardwareConcurrencySelector();
    const section = this.#addSection();
    section.append(checkbox);
    section
      .createChild('div', 'sensors-field concurrency')
      .append(numericInput.element, reset.element, warning.element);
  }
}

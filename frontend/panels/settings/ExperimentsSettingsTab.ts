/*
 * Builds a searchable list of experiment checkboxes, split into a card for stable and a card for
 * unstable ones. The constructor renders once with an empty text, and after that each change of
 * the filter text discards the present cards and builds new ones from the experiments that match.
 * A click on a checkbox writes straight to the experiment and then announces that a reload is
 * needed. The inherited `controls` map is emptied and refilled along with the cards, so it
 * describes the latest rendering only.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Experiment} from '#core/root/ExperimentsSupport.ts';
import {experiments} from '#core/root/Runtime.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import type {Card} from '#ui/components/cards/Card.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {reloadRequests} from '#ui/legacy/controls/SettingsUI.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import '#ui/legacy/toolbar/Toolbar.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SettingsCardTab} from './SettingsCardTab.ts';

const UIStrings = {
  experiments: 'Experiments',
  unstableExperiments: 'Unstable experiments',
  searchExperiments: 'Search experiments',
  theseExperimentsCouldBeUnstable: 'Warning: These experiments could be unstable or unreliable.',
  theseExperimentsAreParticularly: 'Warning: These experiments are particularly unstable. Enable at your own risk.',
  noResults: 'No experiments match the filter',
  learnMore: 'Learn more',
  sendFeedback: 'Send feedback',
  oneOrMoreSettingsHaveChanged: 'One or more settings have changed which requires a reload to take effect',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/ExperimentsSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What is not finished yet, for who wants to try it. */
export class ExperimentsSettingsTab extends SettingsCardTab<Experiment> {
  readonly #filter = new ToolbarFilter(i18nString(UIStrings.searchExperiments), 1, 1);
  /**
   * The cards of the latest rendering, kept so that the next one can remove them.
   */
  #cards: Card[] = [];

  constructor() {
    super('experiments-tab-content');
    this.element.setAttribute('jslog', `${VisualLogging.pane('experiments')}`);
    this.containerElement.classList.add('settings-card-container');

    // Only the titles are lowered inside renderExperiments, so a text passed on with a capital
    // letter could never match.
    this.#filter.addEventListener('TextChanged', ({data}) => this.renderExperiments(data.toLowerCase()));
    const toolbar = this.containerElement.createChild('div', 'experiments-filter').createChild('rorezuvu-toolbar');
    toolbar.appendToolbarItem(this.#filter);
    // Nothing else fills the tab before the text first changes. Every title contains the empty
    // text, so all experiments are listed.
    this.renderExperiments('');
  }

  override focus(): void {
    this.#filter.focus();
  }

  /** Lists the experiments whose title contains the text, which is in lower case. */
  renderExperiments(filterText: string): void {
    // Without this, the map would keep leading to rows of experiments that the filter has just
    // taken out.
    this.controls.clear();
    for (const card of this.#cards) {
      card.remove();
    }
    // A plain substring test, not a pattern: 'css' finds a title such as 'New CSS tools', and a
    // dot stands for itself.
    const matching = experiments
      .allConfigurableExperiments()
      .filter(({title}) => title.toLowerCase().includes(filterText));
    const groups = [
      {isUnstable: false, title: UIStrings.experiments, warning: UIStrings.theseExperimentsCouldBeUnstable},
      {isUnstable: true, title: UIStrings.unstableExperiments, warning: UIStrings.theseExperimentsAreParticularly},
    ];
    // A group without matches yields an empty array and so no card. If three stable experiments
    // match and no unstable one does, the result is one card with a warning and three rows.
    this.#cards = groups.flatMap(({isUnstable, title, warning}) => {
      const rows = matching.filter(({unstable}) => unstable === isUnstable).map(item => this.#createRow(item));
      return rows.length ? [this.addCard(i18nString(title), [createWarning(i18nString(warning)), ...rows])] : [];
    });
    // Here both groups were empty, so #cards is empty too and can be replaced without losing track
    // of a card. The message is also announced, as it appears while the focus is in the filter.
    if (!matching.length) {
      const message = document.createElement('span');
      message.textContent = i18nString(UIStrings.noResults);
      ARIAUtils.alert(message.textContent);
      this.#cards = [this.addCard(i18nString(UIStrings.experiments), [message])];
    }
  }

  #createRow(experiment: Experiment): HTMLElement {
    const {name, title, docLink, feedbackLink} = experiment;
    const row = document.createElement('p');
    row.className = 'settings-experiment';
    row.classList.toggle('settings-experiment-unstable', experiment.unstable && !experiment.isEnabled());

    const label = CheckboxLabel.create(title, experiment.isEnabled(), undefined, name);
    const {checkboxElement} = label;
    checkboxElement.name = name;
    // The state is read back from the experiment after it is set, so the metric reports what
    // really took effect and not just what the checkbox shows.
    checkboxElement.addEventListener('click', () => {
      experiment.setEnabled(checkboxElement.checked);
      userMetrics.experimentChanged(name, experiment.isEnabled());
      reloadRequests.dispatchEventToListeners('ReloadNeeded', i18nString(UIStrings.oneOrMoreSettingsHaveChanged));
    });
    row.append(label);

    if (docLink) {
      const button = new Button();
      button.data = {
        variant: 'icon',
        iconName: 'help',
        size: 'SMALL',
        title: i18nString(UIStrings.learnMore),
        jslogContext: `${name}-documentation`,
      };
      button.addEventListener('click', () => openInNewTab(docLink));
      row.append(button);
    }
    if (feedbackLink) {
      const link = XLink.create(feedbackLink, i18nString(UIStrings.sendFeedback), undefined, false, `${name}-feedback`);
      row.append(link);
    }
    // Must be done for every new row, because renderExperiments empties the map first.
    this.controls.set(experiment, row);
    return row;
  }

  override wasShown(): void {
    // The flavor refers to this tab only while it is shown; willHide takes it back.
    Context.instance().setFlavor(ExperimentsSettingsTab, this);
  }

  override willHide(): void {
    Context.instance().setFlavor(ExperimentsSettingsTab, null);
  }
}

function createWarning(text: string): HTMLElement {
  const warning = document.createElement('p');
  warning.className = 'settings-experiments-warning';
  // A string given to append becomes a text node, so markup in a translation would be shown
  // literally.
  warning.append(Icon.create('warning'), text);
  return warning;
}

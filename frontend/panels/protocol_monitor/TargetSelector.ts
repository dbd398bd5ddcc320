import * as i18n from '#core/i18n/i18n.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';

const UIStrings = {
  selectTarget: 'Select a target',
} as const;
const str_ = i18n.registerUIStrings('panels/protocol_monitor/TargetSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Where a command goes: the first target unless another is chosen. */
export class TargetSelector extends ToolbarComboBox {
  constructor() {
    super(null, i18nString(UIStrings.selectTarget), undefined, 'target-selector');
    this.setMaxWidth(240);
    const targetManager = TargetManager.instance();
    targetManager.observeTargets(this);
    targetManager.addEventListener('NameChanged', this.#update, this);
    targetManager.addEventListener('InspectedURLChanged', this.#update, this);
  }

  get targetId(): string {
    return this.selectedOption()?.value ?? '';
  }

  set targetId(id: string) {
    this.setSelectedIndex(
      Math.max(
        0,
        this.options().findIndex(({value}) => value === id),
      ),
    );
  }

  targetAdded(): void {
    this.#update();
  }

  targetRemoved(): void {
    this.#update();
  }

  #update(): void {
    const {targetId} = this;
    this.removeOptions();
    for (const target of TargetManager.instance().targets()) {
      this.addOption(this.createOption(`${target.name()} (${target.inspectedURL()})`, target.id(), 'target'));
    }
    this.targetId = targetId;
  }
}

/*
 * Turns recorded steps into the texts that name them: a title by the type of step, and a
 * description of the element by its ARIA selector. Both functions look only at the step they get.
 * The tables hold the untranslated strings, and translation happens in the functions, on each
 * call. A step without a usable ARIA selector gets an empty description.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Step, StepType} from '../models/Schema.ts';

const UIStrings = {
  setViewportClickTitle: 'Set viewport',
  customStepTitle: 'Custom step',
  clickStepTitle: 'Click',
  doubleClickStepTitle: 'Double click',
  hoverStepTitle: 'Hover',
  emulateNetworkConditionsStepTitle: 'Emulate network conditions',
  changeStepTitle: 'Change',
  closeStepTitle: 'Close',
  scrollStepTitle: 'Scroll',
  keyUpStepTitle: 'Key up',
  navigateStepTitle: 'Navigate',
  keyDownStepTitle: 'Key down',
  waitForElementStepTitle: 'Wait for element',
  waitForExpressionStepTitle: 'Wait for expression',
  elementRoleButton: 'Button',
  elementRoleInput: 'Input',
  elementRoleFallback: 'Element',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/stepTexts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const TITLES: Record<StepType, string> = {
  customStep: UIStrings.customStepTitle,
  setViewport: UIStrings.setViewportClickTitle,
  click: UIStrings.clickStepTitle,
  doubleClick: UIStrings.doubleClickStepTitle,
  hover: UIStrings.hoverStepTitle,
  emulateNetworkConditions: UIStrings.emulateNetworkConditionsStepTitle,
  change: UIStrings.changeStepTitle,
  close: UIStrings.closeStepTitle,
  scroll: UIStrings.scrollStepTitle,
  keyUp: UIStrings.keyUpStepTitle,
  keyDown: UIStrings.keyDownStepTitle,
  waitForElement: UIStrings.waitForElementStepTitle,
  waitForExpression: UIStrings.waitForExpressionStepTitle,
  navigate: UIStrings.navigateStepTitle,
};

const ROLES: ReadonlyMap<string | undefined, string> = new Map([
  ['button', UIStrings.elementRoleButton],
  ['input', UIStrings.elementRoleInput],
]);

export function titleOfStep({type}: Step): string {
  return i18nString(TITLES[type]);
}

/** The role and the accessible name of the element, if they were recorded. */
export function elementOfStep(step: Step): string {
  // Flattening puts the parts of nested selectors in one list with the plain ones. Steps without
  // selectors give an empty list and end with an empty text.
  const parts = 'selectors' in step ? (step.selectors?.flat() ?? []) : [];
  const part = parts.find(part => part.startsWith('aria/')) ?? '';
  // The lazy name stops before a role at the end: `aria/Buy[role="button"]` gives Buy and button,
  // shown as `Button "Buy"`. Without a known role, `aria/Buy` becomes `Element "Buy"`.
  const [, name, , role] = /^aria\/(.+?)(\[role="(.+)"\])?$/.exec(part) ?? [];
  return name ? `${i18nString(ROLES.get(role) ?? UIStrings.elementRoleFallback)} "${name}"` : '';
}

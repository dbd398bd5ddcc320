import type {Validation} from '#core/sdk/emulation/validators.ts';
import {createInput, createLabel} from '#ui/legacy/controls/UIUtils.ts';
import {bindInput} from '#ui/legacy/editing/ValueStepping.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

export const NonPresetOptions = Object.freeze({NoOverride: 'noOverride', Custom: 'custom', Unavailable: 'unavailable'});

/** A section's title and its select; returns the select and the element for what follows it. */
export function createSelectSection(
  section: HTMLElement,
  title: string,
  jslogContext: string,
): {select: HTMLSelectElement; fields: HTMLElement} {
  const select = document.createElement('select');
  select.setAttribute('jslog', `${VisualLogging.dropDown().track({change: true})}`);
  section.setAttribute('jslog', `${VisualLogging.section(jslogContext)}`);
  section.append(createLabel(title, 'sensors-group-title', select));
  const fields = section.createChild('div', 'sensors-fields');
  fields.append(select);
  return {select, fields};
}

export function createOptionGroup(label: string, ...options: HTMLOptionElement[]): HTMLOptGroupElement {
  const group = document.createElement('optgroup');
  group.label = label;
  group.append(...options);
  return group;
}

export interface SensorField {
  input: HTMLInputElement;
  setValue(value: string): void;
}

/** A labelled input that calls `apply` when a valid value is committed. With a step it is a number. */
export function addField(
  parent: HTMLElement,
  label: string,
  jslogContext: string,
  validate: (text: string) => Validation,
  apply: () => void,
  step?: number,
): SensorField {
  const input = createInput('', step ? 'number' : 'text', jslogContext);
  if (step) {
    input.step = 'any';
  }
  parent.createChild('div', 'sensors-field').append(input, createLabel(label, '', input));
  return {input, setValue: bindInput(input, apply, validate, Boolean(step), step)};
}

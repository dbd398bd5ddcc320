import type {Step, StepType} from '../models/Schema.ts';
import {parseStep} from '../models/SchemaUtils.ts';
import {applyEdit, deepFreeze} from './applyEdit.ts';
import {type Attribute, attributesByType, defaultValues, type EditableFields} from './stepSchema.ts';

/** Values that a new step takes from the page, if there is one. */
export interface InspectedPage {
  url(): string;
  viewport(): Promise<{width: number; height: number} | undefined>;
}

/** Runs the action with the inspected page; fails when there is none. */
export type WithPage = <T>(action: (page: InspectedPage) => Promise<T>) => Promise<T>;

/** A step as the editor shows it, frozen. Selectors are lists of parts; records are lists or JSON texts. */
export type EditableStep = Readonly<EditableFields>;

/** Has all the required fields of the step type. */
export async function defaultStep(type: StepType, withPage: WithPage): Promise<EditableStep> {
  const {required} = attributesByType[type];
  const values = await Promise.all(required.map(attribute => defaultByAttribute(attribute, withPage)));
  return deepFreeze({type, ...Object.fromEntries(required.map((attribute, index) => [attribute, values[index]]))});
}

export async function defaultByAttribute(attribute: Attribute, withPage: WithPage): Promise<unknown> {
  const value = defaultValues[attribute];
  if (!['assertedEvents', 'url', 'width', 'height'].includes(attribute)) {
    return value;
  }
  try {
    return await withPage(async page => {
      switch (attribute) {
        case 'assertedEvents':
          return defaultValues.assertedEvents.map(event => ({...event, url: page.url() || event.url}));
        case 'width':
        case 'height':
          return (await page.viewport())?.[attribute] ?? value;
        default:
          return page.url() || value;
      }
    });
  } catch {
    // Without a page to ask, or when it has just gone, the step can still be edited.
    return value;
  }
}

export function fromStep(step: Step): EditableStep {
  const fields = structuredClone(step) as unknown as EditableFields & Record<string, unknown>;
  for (const name of ['parameters', 'properties'] as const) {
    if (fields[name] !== undefined) {
      fields[name] = JSON.stringify(fields[name]);
    }
  }
  if ('attributes' in step && step.attributes) {
    fields.attributes = Object.entries(step.attributes).map(([name, value]) => ({name, value}));
  }
  if ('selectors' in step && step.selectors) {
    fields.selectors = step.selectors.map(selector => [selector].flat());
  }
  return deepFreeze(fields);
}

/** Fails with the message of the first fault. */
export function toStep(state: EditableStep): Step {
  const {parameters, properties, attributes, selectors, frame, ...fields} = structuredClone(state);
  const parts = selectors?.filter(selector => selector.length);
  return parseStep({
    ...fields,
    parameters: parameters ? JSON.parse(parameters) : undefined,
    properties: properties ? JSON.parse(properties) : undefined,
    attributes: attributes?.length ? Object.fromEntries(attributes.map(({name, value}) => [name, value])) : undefined,
    selectors: parts?.length ? parts.map(selector => (selector.length === 1 ? selector[0] : selector)) : undefined,
    frame: frame?.length ? frame : undefined,
  });
}

export interface PickedElement {
  target?: string;
  frame?: readonly number[];
  selectors?: ReadonlyArray<string | string[]>;
  offsetX?: number;
  offsetY?: number;
}

export function withPickedElement(state: EditableStep, picked: PickedElement): EditableStep {
  const {target, frame, selectors, offsetX, offsetY} = picked;
  return applyEdit(state, {
    target,
    frame,
    selectors: selectors?.map(selector => [selector].flat()),
    offsetX,
    offsetY,
  });
}

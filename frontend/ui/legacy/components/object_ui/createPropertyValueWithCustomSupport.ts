/*
 * Chooses between the object's custom preview and the standard inline text, and returns both in
 * the same wrapper so that callers needn't tell them apart.
 */
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {CustomPreviewComponent} from './CustomPreviewComponent.ts';
import {ObjectPropertyValue} from './ObjectPropertyValue.ts';
import {createPropertyValue} from './propertyValue.ts';

/** Like `createPropertyValue`, but uses the object's custom formatter if it has one. */
export function createPropertyValueWithCustomSupport(
  value: RemoteObject,
  wasThrown: boolean,
  showPreview: boolean,
  parentElement?: Element,
  linkifier?: Linkifier,
  isSyntheticProperty = false,
  variableName?: string,
): ObjectPropertyValue {
  if (!value.customPreview()) {
    return createPropertyValue(
      value,
      wasThrown,
      showPreview,
      parentElement,
      linkifier,
      isSyntheticProperty,
      variableName,
    );
  }
  // The component gets the value alone. The thrown state, preview flag, linkifier and variable
  // name have no effect on this path, and no memory icon is added.
  const {element} = new CustomPreviewComponent(value);
  element.classList.add('object-properties-section-custom-section');
  return new ObjectPropertyValue(element);
}

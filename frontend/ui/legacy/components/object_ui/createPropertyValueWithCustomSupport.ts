import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {CustomPreviewComponent} from './CustomPreviewComponent.ts';
import {ObjectPropertyValue} from './ObjectPropertyValue.ts';
import {createPropertyValue} from './propertyValue.ts';

/** As `createPropertyValue`, but shows an object that has a custom formatter as the formatter wants it. */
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
  const {element} = new CustomPreviewComponent(value);
  element.classList.add('object-properties-section-custom-section');
  return new ObjectPropertyValue(element);
}

import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** A part of the address text that shows the value of a filled field. */
export interface Match {
  startIndex: number;
  /** The first position after it. */
  endIndex: number;
  filledFieldIndex: number;
}

export function addressText({addressFields}: Protocol.Autofill.AddressUI): string {
  return addressFields
    .map(({fields}) => fields.flatMap(({value}) => value || []).join(' '))
    .filter(Boolean)
    .join('\n');
}

/** An address may lack a period or comma that ends a word of the field. */
export function findMatches(address: string, filledFields: readonly Protocol.Autofill.FilledField[]): Match[] {
  const searched = address.replaceAll(/\s/g, ' ');
  return filledFields.flatMap(({value}, filledFieldIndex) => {
    const pattern = escapeForRegExp(value.replaceAll(/\s/g, ' ')).replaceAll(/([.,]) /g, '$1? ');
    return pattern
      ? Array.from(searched.matchAll(new RegExp(pattern, 'g')), ({0: text, index}) => ({
          startIndex: index,
          endIndex: index + text.length,
          filledFieldIndex,
        }))
      : [];
  });
}

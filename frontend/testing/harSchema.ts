import {Ajv} from 'ajv';
import addFormats from 'ajv-formats';
// @ts-expect-error: comes without types
import harSchema from 'har-schema';

const ajv = new Ajv({strict: false, allErrors: true});
(addFormats as unknown as (ajv: Ajv) => void)(ajv);
// The schema says "min" where it means "minimum".
ajv.addKeyword({keyword: 'min', compile: (least: number) => (value: number) => value >= least});
for (const schema of Object.values<object>(harSchema)) {
  ajv.addSchema({...schema, $schema: undefined});
}

/** What the published schema of HAR files has against this one. */
export function faultsOf(file: unknown): string[] {
  ajv.validate('har.json#', file);
  return (ajv.errors ?? []).map(({instancePath, message}) => `${instancePath} ${message}`);
}

/*
 * Compares samples of the shared registry with the definitions expected for them, then tests name
 * splitting and enumeration keys on their own. Importing the registry already registers commands
 * and events, and the first use of `enumMap`, `typeMap` or the global `Protocol` adds the types
 * and enumerations. The test that needs an empty registry makes its own instance.
 */
import {describe, expect, test} from 'vitest';
import {InspectorBackend, inspectorBackend} from './InspectorBackend.ts';
import {splitQualifiedName} from './qualifiedName.ts';
import {enumKey} from './registerDefinitions.ts';

describe('the registered protocol', () => {
  test('publishes its enumerations', () => {
    const type = inspectorBackend.enumMap.get('Runtime.ConsoleAPICalledEventType');
    expect(type).toMatchObject({Warning: 'warning', DirXML: 'dirxml', StartGroupCollapsed: 'startGroupCollapsed'});
    // The same values must be reachable through the global object, because `registerEnum` stores
    // them in both places.
    expect((globalThis as never as {Protocol: {Runtime: object}}).Protocol.Runtime).toHaveProperty(
      'ConsoleAPICalledEventType',
      type,
    );
  });

  test.each([
    ['Runtime.consoleAPICalled', ['type', 'args', 'executionContextId', 'timestamp', 'stackTrace', 'context']],
    ['Runtime.executionContextsCleared', []],
    ['DOMStorage.domStorageItemUpdated', ['storageId', 'key', 'oldValue', 'newValue']],
    ['ReactNativeApplication.traceRequested', []],
  ])('knows the event %s', (event, parameters) => {
    // The names are nested: the outer map is keyed by the domain, here `Runtime`, and the inner
    // one by the whole name, `Runtime.consoleAPICalled`.
    const events = inspectorBackend.getEventParameterNames().get(splitQualifiedName(event)[0]);
    expect(events?.get(event)).toEqual(parameters);
  });

  test('describes commands', () => {
    const describeCommand = (domain: string, name: string) =>
      inspectorBackend.agentPrototypes.get(domain)?.metadata.get(`${domain}.${name}`);
    // Spread first, so that a parameter with a type of its own, like `promiseObjectId`, can
    // replace the null `typeRef`.
    const parameter = {description: '', typeRef: null};
    expect(describeCommand('Runtime', 'awaitPromise')).toEqual({
      description: 'Add handler to promise with given promise object id.',
      parameters: [
        {...parameter, name: 'promiseObjectId', type: 'string', optional: false, typeRef: 'Runtime.RemoteObjectId'},
        {...parameter, name: 'returnByValue', type: 'boolean', optional: true},
        {...parameter, name: 'generatePreview', type: 'boolean', optional: true},
      ],
      replyArgs: ['result', 'exceptionDetails'],
    });
    // A parameter with enumerated values is still a plain string to the argument check; only
    // `typeRef` leads to the enumeration.
    expect(describeCommand('Performance', 'enable')?.parameters).toEqual([
      {
        ...parameter,
        name: 'timeDomain',
        type: 'string',
        optional: true,
        typeRef: 'Performance.EnableRequestTimeDomain',
      },
    ]);
  });

  test('describes types', () => {
    const property = {optional: false, description: '', typeRef: null};
    expect(inspectorBackend.typeMap.get('Network.CorsErrorStatus')).toEqual([
      {...property, name: 'corsError', type: 'string', typeRef: 'Network.CorsError'},
      {...property, name: 'failedParameter', type: 'string'},
    ]);
    expect(inspectorBackend.typeMap.get('IndexedDB.KeyPath')).toEqual([
      {...property, name: 'type', type: 'string'},
      {...property, name: 'string', type: 'string', optional: true},
      {...property, name: 'array', type: 'array', optional: true, typeRef: 'string'},
    ]);
    // A type that is itself a list has no properties, so it is described by a single entry that
    // bears the type's own name.
    expect(inspectorBackend.typeMap.get('DOMSnapshot.ArrayOfStrings')).toEqual([
      {...property, name: 'ArrayOfStrings', type: 'array', typeRef: 'DOMSnapshot.StringIndex'},
    ]);
    expect(inspectorBackend.typeMap.get('DOMSnapshot.RareIntegerData')).toEqual([
      {...property, name: 'index', type: 'array', typeRef: 'integer'},
      {...property, name: 'value', type: 'array', typeRef: 'integer'},
    ]);
  });
});

test('one registration of any kind fills an empty registry', () => {
  const fresh = new InspectorBackend();
  // Asking for the state must not register anything. `registerType` fills the shared registry on
  // its way, but the flag belongs to the instance, so only the registration on `fresh` can set it.
  expect(fresh.isInitialized()).toBe(false);
  fresh.registerType('Made.Up', []);
  expect(fresh.isInitialized()).toBe(true);
});

test('a name has two parts', () => {
  expect(splitQualifiedName('Domain.member.rest')).toEqual(['Domain', 'member']);
});

// A hyphen is dropped and the next letter becomes a capital, whereas an underscore stays. Acronyms
// are replaced even within a word, so the `api` in `Datapipe` becomes `API`.
test.each([
  ['dirxml', 'DirXML'],
  ['absolute-orientation', 'AbsoluteOrientation'],
  ['address_bar', 'Address_bar'],
  ['NetworkRequestDatapipeDrainedAsBytesConsumer', 'NetworkRequestDatAPIpeDrainedAsBytesConsumer'],
  ['-0', '0'],
])('the value %s has the key %s', (value, key) => expect(enumKey(value)).toBe(key));

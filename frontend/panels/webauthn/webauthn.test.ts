import {expect, test} from 'vitest';
import {type Choices, possibleChoices} from './authenticatorOptions.ts';
import {privateKeyFile} from './privateKeyFile.ts';

const all = {hasResidentKey: true, hasUserVerification: true, hasLargeBlob: true};
const none = {hasResidentKey: false, hasUserVerification: false, hasLargeBlob: false};

test.each<[name: string, chosen: Choices, hasInternal: boolean, possible: Choices]>([
  [
    'u2f can do least',
    {protocol: 'u2f', transport: 'internal', ...all},
    false,
    {protocol: 'u2f', transport: 'usb', ...none},
  ],
  [
    'a transport that is still offered stays',
    {protocol: 'u2f', transport: 'nfc', ...none},
    true,
    {protocol: 'u2f', transport: 'nfc', ...none},
  ],
  [
    'a second internal authenticator',
    {protocol: 'ctap2', transport: 'internal', ...all},
    true,
    {protocol: 'ctap2', transport: 'nfc', ...all},
  ],
  [
    'a large blob needs resident keys',
    {protocol: 'ctap2', transport: 'internal', ...all, hasResidentKey: false},
    false,
    {protocol: 'ctap2', transport: 'internal', ...none, hasUserVerification: true},
  ],
])('%s', (_name, chosen, hasInternal, possible) => {
  expect(possibleChoices(chosen, hasInternal)).toEqual(possible);
});

test('a private key is written in lines of 64 characters', () => {
  expect(privateKeyFile('k'.repeat(100)).split('\n')).toEqual([
    expect.stringMatching(/^-{5}BEGIN .* KEY-{5}$/),
    'k'.repeat(64),
    'k'.repeat(36),
    expect.stringMatching(/^-{5}END .* KEY-{5}$/),
  ]);
});

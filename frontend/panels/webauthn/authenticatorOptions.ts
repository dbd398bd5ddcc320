import type * as Protocol from '#core/protocol_client/protocol.ts';

/** What the user has chosen for a new authenticator. */
export interface Choices {
  protocol: Protocol.WebAuthn.AuthenticatorProtocol;
  transport: Protocol.WebAuthn.AuthenticatorTransport;
  hasResidentKey: boolean;
  hasUserVerification: boolean;
  hasLargeBlob: boolean;
}

export type AuthenticatorOptions = Choices &
  Pick<
    Protocol.WebAuthn.VirtualAuthenticatorOptions,
    'ctap2Version' | 'automaticPresenceSimulation' | 'isUserVerified'
  >;

export interface SavedAuthenticator extends AuthenticatorOptions {
  /** The browser gives a new one each time. */
  authenticatorId: string;
  active: boolean;
}

export const TRANSPORTS = {
  ctap2: ['usb', 'ble', 'nfc', 'internal'],
  u2f: ['usb', 'ble', 'nfc'],
} as const satisfies Record<Choices['protocol'], readonly Choices['transport'][]>;

/** Unsets choices that the protocol doesn't support. A page can have only one internal authenticator. */
export function possibleChoices(choices: Choices, hasInternal: boolean): Choices {
  const isCtap2 = choices.protocol === 'ctap2';
  const transports: readonly Choices['transport'][] = TRANSPORTS[choices.protocol];
  const transport = transports.includes(choices.transport) ? choices.transport : transports[0];
  return {
    protocol: choices.protocol,
    transport: transport === 'internal' && hasInternal ? 'nfc' : transport,
    hasResidentKey: isCtap2 && choices.hasResidentKey,
    hasUserVerification: isCtap2 && choices.hasUserVerification,
    hasLargeBlob: isCtap2 && choices.hasResidentKey && choices.hasLargeBlob,
  };
}

export function optionsFor(choices: Choices): AuthenticatorOptions {
  const {protocol, transport, hasResidentKey, hasUserVerification, hasLargeBlob} = choices;
  return {
    protocol,
    ctap2Version: 'ctap2_1',
    transport,
    hasResidentKey,
    hasUserVerification,
    hasLargeBlob,
    automaticPresenceSimulation: true,
    isUserVerified: true,
  };
}

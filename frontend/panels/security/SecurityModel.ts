/*
 * Turns the browser's security notifications for one target into a model event, and holds the
 * shared rules for ranking, describing and naming security data. SecurityModel registers itself as
 * the target's dispatcher and passes each visible state on to its listeners without storing it.
 * The functions beside it keep no state; the panel and its origin view use them to compare states
 * and to word connection details.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {SecurityDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

const UIStrings = {
  keyExchangeWithGroup: '{PH1} with {PH2}',
  cipherWithMAC: '{PH1} with {PH2}',
  unknown: 'The security of this page is unknown.',
  insecure: 'This page is not secure.',
  secure: 'This page is secure (valid HTTPS).',
  broken: 'This page is not secure (broken HTTPS).',
} as const;
const str_ = i18n.registerUIStrings('panels/security/SecurityModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type SecurityState = Protocol.Security.SecurityState;

/**
 * Position is rank, so the order here decides which state an origin keeps. A state missing from
 * the list would get index -1 and count as worse than all others.
 */
const GRAVEST_FIRST: SecurityState[] = ['insecure-broken', 'insecure', 'neutral', 'secure', 'info', 'unknown'];

/** Negative when the first state is worse. "unknown" is the mildest, because cancelled requests have it. */
export function compareSecurityStates(a: SecurityState, b: SecurityState): number {
  return GRAVEST_FIRST.indexOf(a) - GRAVEST_FIRST.indexOf(b);
}

/**
 * Functions delay the text lookup until a caller needs it. "info" shares the unknown text, and
 * "neutral" the insecure one.
 */
export const defaultSecuritySummary: Record<SecurityState, () => string> = {
  unknown: () => i18nString(UIStrings.unknown),
  info: () => i18nString(UIStrings.unknown),
  neutral: () => i18nString(UIStrings.insecure),
  insecure: () => i18nString(UIStrings.insecure),
  secure: () => i18nString(UIStrings.secure),
  'insecure-broken': () => i18nString(UIStrings.broken),
};

/** Each report replaces the previous one. */
export type VisibleSecurityState = Protocol.Security.VisibleSecurityState;
export type CertificateSecurityState = Protocol.Security.CertificateSecurityState;

const TWO_DAYS = 48 * 60 * 60 * 1000;

/**
 * validTo is in seconds. An expired certificate gives false, as does one with exactly 48 hours
 * left; with one hour left, the difference is 3,600,000 ms and the result is true.
 */
export function isCertificateExpiringSoon({validTo}: CertificateSecurityState): boolean {
  const left = validTo * 1000 - Date.now();
  return left > 0 && left < TWO_DAYS;
}

export function getKeyExchangeName({
  keyExchange,
  keyExchangeGroup,
}: {
  keyExchange: string;
  keyExchangeGroup?: string;
}): string {
  // Either part may be empty: both give "A with B", one gives that part alone, and neither gives
  // an empty string.
  return keyExchange && keyExchangeGroup
    ? i18nString(UIStrings.keyExchangeWithGroup, {PH1: keyExchange, PH2: keyExchangeGroup})
    : keyExchangeGroup || keyExchange;
}

export function getCipherFullName({cipher, mac}: {cipher: string; mac?: string}): string {
  return mac ? i18nString(UIStrings.cipherWithMAC, {PH1: cipher, PH2: mac}) : cipher;
}

export interface EventTypes {
  VisibleSecurityStateChanged: VisibleSecurityState;
}

/** The security state that the browser shows to the user of the page. */
export class SecurityModel extends SDKModel<EventTypes> implements SecurityDispatcher {
  static readonly modelName = 'SecurityModel';

  constructor(target: Target) {
    super(target);
    // The dispatcher is in place before the domain is enabled, so that no notification set off by
    // enabling is missed.
    target.registerSecurityDispatcher(this);
    void target.securityAgent().invoke_enable();
  }

  /** Only the Security panel needs the model, and calls this first. */
  static ensureRegistered(): void {
    // A second panel made with forceNew finds the name present and does not register the class
    // again.
    if (!SDKModel.registeredModels.has(SecurityModel.modelName)) {
      SDKModel.register(SecurityModel, {capabilities: Capability.SECURITY, autostart: false});
    }
  }

  resourceTreeModel(): ResourceTreeModel | null {
    return this.target().model(ResourceTreeModel);
  }

  networkManager(): NetworkManager | null {
    return this.target().model(NetworkManager);
  }

  visibleSecurityStateChanged({visibleSecurityState}: Protocol.Security.VisibleSecurityStateChangedEvent): void {
    this.dispatchEventToListeners('VisibleSecurityStateChanged', visibleSecurityState);
  }

  securityStateChanged(): void {}

  certificateError(): void {}
}

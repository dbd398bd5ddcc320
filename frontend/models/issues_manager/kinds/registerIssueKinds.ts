/*
 * Connects the codes in the backend's reports with the classes that turn them into issues. `KINDS`
 * maps each code to a class, and `registerIssueKinds` puts the factories of these classes into the
 * shared `issueHandlers`. Importing the module registers nothing by itself, so the function has to
 * run before reports are looked up there.
 */
import {issueHandlers} from '#models/issues_manager/issueHandlers.ts';
import {AttributionReportingIssue} from './AttributionReportingIssue.ts';
import {BounceTrackingIssue} from './BounceTrackingIssue.ts';
import {ClientHintIssue} from './ClientHintIssue.ts';
import {ContentSecurityPolicyIssue} from './ContentSecurityPolicyIssue.ts';
import {CookieDeprecationMetadataIssue} from './CookieDeprecationMetadataIssue.ts';
import {CookieIssue} from './CookieIssue.ts';
import {CorsIssue} from './CorsIssue.ts';
import {CrossOriginEmbedderPolicyIssue} from './CrossOriginEmbedderPolicyIssue.ts';
import {DeprecationIssue} from './DeprecationIssue.ts';
import {FederatedAuthRequestIssue} from './FederatedAuthRequestIssue.ts';
import {FederatedAuthUserInfoRequestIssue} from './FederatedAuthUserInfoRequestIssue.ts';
import {GenericIssue} from './GenericIssue.ts';
import {HeavyAdIssue} from './HeavyAdIssue.ts';
import {LowTextContrastIssue} from './LowTextContrastIssue.ts';
import {MixedContentIssue} from './MixedContentIssue.ts';
import {PartitioningBlobURLIssue} from './PartitioningBlobURLIssue.ts';
import {PropertyRuleIssue} from './PropertyRuleIssue.ts';
import {QuirksModeIssue} from './QuirksModeIssue.ts';
import {SelectElementAccessibilityIssue} from './SelectElementAccessibilityIssue.ts';
import {SharedArrayBufferIssue} from './SharedArrayBufferIssue.ts';
import {SharedDictionaryIssue} from './SharedDictionaryIssue.ts';
import {SRIMessageSignatureIssue} from './SRIMessageSignatureIssue.ts';
import {StylesheetLoadingIssue} from './StylesheetLoadingIssue.ts';

/** By the protocol's code. */
const KINDS = {
  CookieIssue,
  MixedContentIssue,
  HeavyAdIssue,
  ContentSecurityPolicyIssue,
  BlockedByResponseIssue: CrossOriginEmbedderPolicyIssue,
  SharedArrayBufferIssue,
  SharedDictionaryIssue,
  LowTextContrastIssue,
  CorsIssue,
  QuirksModeIssue,
  AttributionReportingIssue,
  GenericIssue,
  DeprecationIssue,
  ClientHintIssue,
  FederatedAuthRequestIssue,
  FederatedAuthUserInfoRequestIssue,
  BounceTrackingIssue,
  StylesheetLoadingIssue,
  PartitioningBlobURLIssue,
  PropertyRuleIssue,
  CookieDeprecationMetadataIssue,
  SelectElementAccessibilityIssue,
  SRIMessageSignatureIssue,
  ElementAccessibilityIssue: SelectElementAccessibilityIssue,
};

/**
 * The short entries in `KINDS` use the class name as the code, so renaming such a class also
 * changes the code under which it is registered. Two entries spell out the code because it
 * differs: `BlockedByResponseIssue` and `ElementAccessibilityIssue`. The class of the latter is
 * registered under its own name too, so both kinds of reports reach it.
 */
export function registerIssueKinds(): void {
  for (const [code, kind] of Object.entries(KINDS)) {
    // The static method is stored detached from its class. A factory must therefore refer to its
    // class by name, as in `new MixedContentIssue(...)`, and not through `this`.
    issueHandlers.set(code, kind.fromInspectorIssue);
  }
}

import {issueHandlers} from '../issueHandlers.ts';
import {CookieIssue} from './CookieIssue.ts';
import {MixedContentIssue} from './MixedContentIssue.ts';
import {HeavyAdIssue} from './HeavyAdIssue.ts';
import {ContentSecurityPolicyIssue} from './ContentSecurityPolicyIssue.ts';
import {CrossOriginEmbedderPolicyIssue} from './CrossOriginEmbedderPolicyIssue.ts';
import {SharedArrayBufferIssue} from './SharedArrayBufferIssue.ts';
import {SharedDictionaryIssue} from './SharedDictionaryIssue.ts';
import {LowTextContrastIssue} from './LowTextContrastIssue.ts';
import {CorsIssue} from './CorsIssue.ts';
import {QuirksModeIssue} from './QuirksModeIssue.ts';
import {AttributionReportingIssue} from './AttributionReportingIssue.ts';
import {GenericIssue} from './GenericIssue.ts';
import {DeprecationIssue} from './DeprecationIssue.ts';
import {ClientHintIssue} from './ClientHintIssue.ts';
import {FederatedAuthRequestIssue} from './FederatedAuthRequestIssue.ts';
import {FederatedAuthUserInfoRequestIssue} from './FederatedAuthUserInfoRequestIssue.ts';
import {BounceTrackingIssue} from './BounceTrackingIssue.ts';
import {StylesheetLoadingIssue} from './StylesheetLoadingIssue.ts';
import {PartitioningBlobURLIssue} from './PartitioningBlobURLIssue.ts';
import {PropertyRuleIssue} from './PropertyRuleIssue.ts';
import {CookieDeprecationMetadataIssue} from './CookieDeprecationMetadataIssue.ts';
import {SelectElementAccessibilityIssue} from './SelectElementAccessibilityIssue.ts';
import {SRIMessageSignatureIssue} from './SRIMessageSignatureIssue.ts';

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

export function registerIssueKinds(): void {
  for (const [code, kind] of Object.entries(KINDS)) {
    issueHandlers.set(code, kind.fromInspectorIssue);
  }
}

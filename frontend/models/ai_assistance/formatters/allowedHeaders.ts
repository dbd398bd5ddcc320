/** Headers whose values are sent to the AI service. They describe a message, and hold no credentials or identities. */
export const ALLOWED_HEADERS: ReadonlySet<string> = new Set(
  `accept accept-ch accept-charset accept-encoding accept-language accept-patch accept-post accept-ranges
  access-control-allow-credentials access-control-allow-headers access-control-allow-methods
  access-control-allow-origin access-control-expose-headers access-control-max-age access-control-request-headers
  access-control-request-method age allow alt-svc cache-control cdn-cache-control clear-site-data connection
  content-disposition content-encoding content-language content-length content-location content-range
  content-security-policy content-security-policy-report-only content-type critical-ch cross-origin-embedder-policy
  cross-origin-embedder-policy-report-only cross-origin-opener-policy cross-origin-opener-policy-report-only
  cross-origin-resource-policy date device-memory document-policy downlink early-data ect etag expect expires host
  if-match if-modified-since if-none-match if-range if-unmodified-since keep-alive last-modified
  max-forwards no-vary-search origin origin-agent-cluster permissions-policy pragma priority range referrer-policy
  retry-after rtt save-data sec-ch-prefers-color-scheme sec-ch-prefers-reduced-motion sec-ch-ua
  sec-ch-ua-arch sec-ch-ua-bitness sec-ch-ua-form-factors sec-ch-ua-full-version-list sec-ch-ua-mobile
  sec-ch-ua-model sec-ch-ua-platform sec-ch-ua-platform-version sec-fetch-dest sec-fetch-mode sec-fetch-site
  sec-fetch-user sec-gpc sec-purpose sec-websocket-accept sec-websocket-extensions sec-websocket-protocol
  sec-websocket-version server server-timing service-worker-allowed speculation-rules strict-transport-security
  supports-loading-mode te timing-allow-origin trailer transfer-encoding upgrade upgrade-insecure-requests user-agent
  vary via x-content-type-options x-dns-prefetch-control x-frame-options x-permitted-cross-domain-policies
  x-powered-by x-robots-tag x-ua-compatible x-xss-protection`.split(/\s+/),
);

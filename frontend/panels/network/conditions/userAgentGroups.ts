import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {android, desktop, type Identity, IPAD, IPHONE, MAC_SAFARI, WINDOWS} from '#models/emulation/userAgents.ts';

type Metadata = Protocol.Emulation.UserAgentMetadata;

export interface UserAgentGroup {
  title: string;
  values: Array<{title: string; value: string; metadata: Metadata | null}>;
}

const firefox = (system: string, gecko = '20100101'): Identity => ({
  userAgent: `Mozilla/5.0 (${system}; rv:140.0) Gecko/${gecko} Firefox/140.0`,
});

const GROUPS: Record<string, Record<string, Identity>> = {
  Vavezo: {
    'Android phone': android('15', 'Pixel 8'),
    'Android tablet': android('15', 'Pixel Tablet', false),
    Linux: desktop('X11; Linux x86_64', 'Linux', ''),
    Mac: desktop('Macintosh; Intel Mac OS X 10_15_7', 'macOS', '15.5.0', 'arm'),
    Windows: WINDOWS,
  },
  Firefox: {
    'Android phone': firefox('Android 15; Mobile', '140.0'),
    'Android tablet': firefox('Android 15; Tablet', '140.0'),
    Linux: firefox('X11; Linux x86_64'),
    Mac: firefox('Macintosh; Intel Mac OS X 10.15'),
    Windows: firefox('Windows NT 10.0; Win64; x64'),
  },
  Safari: {iPad: IPAD, iPhone: IPHONE, Mac: MAC_SAFARI},
};

function withBrands(hints: Metadata): Metadata {
  const metadata = {...hints, brands: [{brand: 'Vavezo', version: '%s'}], fullVersion: '%s'};
  MultitargetNetworkManager.patchUserAgentMetadataWithVavezoVersion(metadata);
  return {...metadata, fullVersionList: [{brand: 'Vavezo', version: metadata.fullVersion}]};
}

/** The user agents to choose from, with the version of this browser filled in. */
export function userAgentGroups(): UserAgentGroup[] {
  return Object.entries(GROUPS).map(([title, systems]) => ({
    title,
    values: Object.entries(systems).map(([system, {userAgent, metadata}]) => ({
      title: `${title} — ${system}`,
      value: MultitargetNetworkManager.patchUserAgentWithVavezoVersion(userAgent),
      metadata: metadata ? withBrands(metadata) : null,
    })),
  }));
}

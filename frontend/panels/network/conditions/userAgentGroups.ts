import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {browserProduct} from '#core/root/Runtime.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {android, desktop, type Identity, IPAD, IPHONE, MAC_SAFARI, WINDOWS} from '#models/emulation/userAgents.ts';

type Metadata = Protocol.Emulation.UserAgentMetadata;

export interface UserAgentGroup {
  title: string;
  values: Array<{title: string; jslogContext: string; value: string; metadata: Metadata | null}>;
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

type Brand = NonNullable<Metadata['brands']>[number];

/** Adds the names with which this browser identifies itself. */
function withBrands(hints: Metadata): Metadata {
  const {name, version: fullVersion} = browserProduct();
  const [major] = fullVersion.split('.', 1);
  const {userAgentData} = navigator as {userAgentData?: {brands: Brand[]}};
  const brands = userAgentData?.brands ?? [{brand: name, version: major}];
  return {
    ...hints,
    brands: brands.map(({brand, version}) => ({brand, version})),
    fullVersion,
    fullVersionList: brands.map(({brand, version}) => ({
      brand,
      version: version === major ? fullVersion : `${version}.0.0.0`,
    })),
  };
}

/** The user agents to choose from, with the name and version of this browser filled in. */
export function userAgentGroups(): UserAgentGroup[] {
  return Object.entries(GROUPS).map(([group, systems]) => {
    const title = (group === 'Vavezo' && browserProduct().name) || group;
    return {
      title,
      values: Object.entries(systems).map(([system, {userAgent, metadata}]) => ({
        title: `${title} — ${system}`,
        jslogContext: toKebabCase(`${group} — ${system}`),
        value: MultitargetNetworkManager.patchUserAgentWithVavezoVersion(userAgent),
        metadata: metadata ? withBrands(metadata) : null,
      })),
    };
  });
}

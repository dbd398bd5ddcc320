import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {browserProduct} from '#core/root/Runtime.ts';
import {TargetManager} from './TargetManager.ts';

const UIStrings = {
  /** @example {vavezo://flags/} address */
  openItYourself: 'The browser opens this page only from its address bar: {address}',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/target/openBrowserPage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Opens one of the browser's own pages, such as "vavezo://flags/", in the inspected browser. Web pages may not open
 * them. Each family of browsers has a scheme of its own for them, the name in their user agents; for an unknown scheme
 * they would show an empty page, and report no error.
 */
export async function openBrowserPage(page: string): Promise<void> {
  const target = TargetManager.instance().rootTarget();
  const version = await target?.browserAgent().invoke_getVersion();
  const {name} = browserProduct(version?.userAgent ?? '');
  const url = name ? page.replace(/^[a-z]+/, name.toLowerCase()) : page;
  const response = name ? await target?.targetAgent().invoke_createTarget({url}) : undefined;
  if (response && !response.getError()) {
    return;
  }
  if (InspectorFrontendHostInstance.isHostedMode()) {
    Console.instance().error(i18nString(UIStrings.openItYourself, {address: url}));
  } else {
    InspectorFrontendHostInstance.openInNewTab(page);
  }
}

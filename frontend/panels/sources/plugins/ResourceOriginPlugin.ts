/*
 * Builds one toolbar item with links that lead from a file to its origin. For a file from a source
 * map, these are the bundles its scripts belong to and the origins that the Sass mapping reports;
 * for another script, it is the top frame of the stack that created it. With no link there is no
 * item at all.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {SASSSourceMapping} from '#models/bindings/SASSSourceMapping.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {Plugin} from './Plugin.ts';

const UIStrings = {
  /** @example {bundle.js} PH1 */
  sourceMappedFromS: 'Source mapped from {PH1}',
  /** @example {bundle.js} PH1 */
  fromS: '(From {PH1})',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/ResourceOriginPlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows in the toolbar which bundle a source comes from, or which code created a script. */
export class ResourceOriginPlugin extends Plugin {
  #linkifier?: Linkifier;

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return uiSourceCode.contentType().hasScripts() || uiSourceCode.contentType().isFromSourceMap();
  }

  override rightToolbarItems(): ToolbarItem[] {
    const links = this.uiSourceCode.contentType().isFromSourceMap() ? this.#linksToBundles() : this.#linkToCreator();
    if (!links.length) {
      return [];
    }
    const list = document.createElement('span');
    // Puts a separator before each link and drops the first separator: links A and B become A, a
    // comma, B.
    list.append(...links.flatMap(link => [', ', link]).slice(1));
    const item = new ToolbarItem(i18n.getFormatLocalizedString(str_, UIStrings.fromS, {PH1: list}));
    item.element.classList.add('resource-origin');
    return [item];
  }

  #linksToBundles(): HTMLElement[] {
    const binding = DebuggerWorkspaceBinding.instance();
    const scripts = binding.scriptsForUISourceCode(this.uiSourceCode);
    // Several scripts can share a bundle, which the set then holds once. A script without a source
    // file yields an empty array, which flatMap removes.
    const bundles = new Set(scripts.flatMap(script => binding.uiSourceCodeForScript(script) ?? []));
    const scriptLinks = [...bundles].map(bundle => {
      const name = displayNameForURL(bundle.url());
      const title = i18nString(UIStrings.sourceMappedFromS, {PH1: name});
      return Linkifier.linkifyRevealable(bundle, name, bundle.url(), title, undefined, 'original-script-location');
    });
    return [
      ...scriptLinks,
      ...SASSSourceMapping.uiSourceOrigin(this.uiSourceCode).map(url => Linkifier.linkifyURL(url)),
    ];
  }

  #linkToCreator(): HTMLElement[] {
    const scripts = DebuggerWorkspaceBinding.instance().scriptsForUISourceCode(this.uiSourceCode);
    // An empty stack trace has length 0 and is passed over, as it has no top frame to link to.
    const script = scripts.find(({originStackTrace}) => originStackTrace?.callFrames.length);
    if (!script?.originStackTrace) {
      return [];
    }
    // Created on first use and reset on later calls, so that one linkifier serves repeated
    // requests for toolbar items. It stays undefined for files from source maps, which use the
    // static functions.
    this.#linkifier ??= new Linkifier();
    this.#linkifier.reset();
    return [this.#linkifier.linkifyStackTraceTopFrame(script.debuggerModel.target(), script.originStackTrace)];
  }

  override dispose(): void {
    this.#linkifier?.dispose();
  }
}

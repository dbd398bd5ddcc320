/*
 * Presents the tie between a network file and its workspace file to the user as a tooltip, a
 * coloured dot and a badge. Each function asks PersistenceImpl for the binding again on every
 * call, so no state is kept here and a result is only as fresh as its call. The badge builds on
 * the dot and the tooltip, and LinkDecorator passes it on to links, with an event when a binding
 * comes or goes.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {LinkDecoratorEventTypes} from '#ui/legacy/components/utils/Linkifier.ts';

const UIStrings = {
  linkedToSourceMapS: 'Linked to source map: {PH1}',
  linkedToS: 'Linked to {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/persistence/PersistenceUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Names the file that this one is bound to. Empty without a binding. */
export function tooltipForUISourceCode(uiSourceCode: UISourceCode): string {
  const binding = PersistenceImpl.instance().binding(uiSourceCode);
  if (!binding) {
    return '';
  }
  const {network, fileSystem} = binding;
  // The text describes the other side of the binding: the network file gets the tooltip of its
  // workspace file, and the workspace file gets the network URL, shortened in its middle to 150
  // characters.
  if (uiSourceCode === network) {
    return FileSystemWorkspaceBinding.tooltipForUISourceCode(fileSystem);
  }
  const text = network.contentType().isFromSourceMap() ? UIStrings.linkedToSourceMapS : UIStrings.linkedToS;
  return i18nString(text, {PH1: trimMiddle(network.url(), 150)});
}

/** Purple for an override, green for a file that is bound to a workspace file. */
export function dotOfUISourceCode(uiSourceCode: UISourceCode): 'purple' | 'green' | null {
  const overrides = NetworkPersistenceManager.instance();
  const binding = PersistenceImpl.instance().binding(uiSourceCode);
  if (binding) {
    return binding.fileSystem.project() === overrides.project() ? 'purple' : 'green';
  }
  // A file without a binding can still be purple, through header overrides that are active for it.
  return overrides.isActiveHeaderOverrides(uiSourceCode) ? 'purple' : null;
}

/** The badge of a workspace file, or of a file that is bound to one. */
export function iconForUISourceCode(uiSourceCode: UISourceCode): Icon | null {
  const binding = PersistenceImpl.instance().binding(uiSourceCode);
  // For a bound file the workspace side decides, so a network file passes this test only through
  // its binding.
  const ownFile = binding?.fileSystem ?? uiSourceCode;
  if (ownFile.project().type() !== 'filesystem' || !ownFile.url().startsWith('file:')) {
    return null;
  }
  const icon = new Icon();
  icon.data = {iconName: 'document', color: 'var(--icon-default)', width: '14px', height: '14px'};
  const dot = dotOfUISourceCode(uiSourceCode);
  if (dot) {
    icon.classList.add('dot', dot);
  }
  if (binding) {
    // Asking on behalf of the network side yields the workspace file's tooltip, whichever of the
    // two files the badge is for.
    icon.title = tooltipForUISourceCode(binding.network);
  }
  return icon;
}

/** Puts the badge on links to files. */
export class LinkDecorator extends ObjectWrapper<LinkDecoratorEventTypes> {
  constructor(persistence: PersistenceImpl) {
    super();
    for (const event of ['BindingCreated', 'BindingRemoved'] as const) {
      persistence.addEventListener(event, ({data}) => this.dispatchEventToListeners('LinkIconChanged', data.network));
    }
  }

  linkIcon(uiSourceCode: UISourceCode): Icon | null {
    return iconForUISourceCode(uiSourceCode);
  }
}

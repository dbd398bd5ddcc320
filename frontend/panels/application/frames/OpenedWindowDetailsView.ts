/*
 * Draws the reports on a window that the page has opened and on a worker, each from the target
 * info that the browser gives. Both draw at once what that info contains and use `until` to fill
 * in what has to be asked for. The two title functions are exported, so that other code can name a
 * target just as its report does.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {divider, ellipsis, header, report, row, yesOrNo} from '#panels/application/components/templates.ts';
import {nothing, until} from '#ui/lit/lit.ts';
import {ownerElementLink, renderIsolationPolicy} from './frameTemplates.ts';

const UIStrings = {
  windowWithoutTitle: 'Window without title',
  worker: 'worker',
  closed: '{PH1} (closed)',
  document: 'Document',
  url: 'URL',
  security: 'Security',
  openerFrame: 'Opener frame',
  accessToOpener: 'Access to opener',
  accessTooltip: 'Whether this window and the one that opened it can reach each other',
  type: 'Type',
  unknown: 'Unknown',
  securityIsolation: 'Security & Isolation',
  crossOriginEmbedderPolicy: 'Cross-Origin Embedder Policy',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/OpenedWindowDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function windowTitle({title}: Protocol.Target.TargetInfo): string {
  return title || i18nString(UIStrings.windowWithoutTitle);
}

/**
 * A worker often has no title, so its URL is tried before the general word. Empty strings count as
 * missing too.
 */
export function workerTitle({title, url}: Protocol.Target.TargetInfo): string {
  return title || url || i18nString(UIStrings.worker);
}

/** A window that the page has opened. */
export class OpenedWindowDetailsView extends DataElement<{targetInfo: Protocol.Target.TargetInfo; isClosed: boolean}> {
  protected override templateFor({
    targetInfo,
    isClosed,
  }: {
    targetInfo: Protocol.Target.TargetInfo;
    isClosed: boolean;
  }): unknown {
    // A promise, which is not awaited, so the rest of the report appears without delay. The row
    // for the opener is added once there is a link, and left out if there is none.
    const opener = ownerElementLink(FrameManager.instance().getFrame(targetInfo.openerFrameId ?? ''));
    const title = windowTitle(targetInfo);
    return report(isClosed ? i18nString(UIStrings.closed, {PH1: title}) : title, [
      header(i18nString(UIStrings.document)),
      row(i18nString(UIStrings.url), ellipsis(targetInfo.url)),
      divider,
      header(i18nString(UIStrings.security)),
      until(opener.then(link => (link ? row(i18nString(UIStrings.openerFrame), link) : nothing))),
      row(
        i18nString(UIStrings.accessToOpener),
        yesOrNo(targetInfo.canAccessOpener),
        i18nString(UIStrings.accessTooltip),
      ),
    ]);
  }
}

export class WorkerDetailsView extends DataElement<Protocol.Target.TargetInfo> {
  protected override templateFor(info: Protocol.Target.TargetInfo): unknown {
    // A target type other than these two is shown as unknown.
    const types: Partial<Record<string, string>> = {worker: 'Web Worker', service_worker: 'Service Worker'};
    // The target may have ended or may have no network model. The chain then gives undefined, and
    // the row stays without a value. The argument is null because the question concerns the
    // worker's target and not a frame.
    const status = TargetManager.instance()
      .targetById(info.targetId)
      ?.model(NetworkManager)
      ?.getSecurityIsolationStatus(null);
    return report(workerTitle(info), [
      header(i18nString(UIStrings.document)),
      row(i18nString(UIStrings.url), ellipsis(info.url)),
      row(i18nString(UIStrings.type), types[info.type] ?? i18nString(UIStrings.unknown)),
      divider,
      header(i18nString(UIStrings.securityIsolation)),
      row(
        i18nString(UIStrings.crossOriginEmbedderPolicy),
        until(status?.then(status => (status?.coep ? renderIsolationPolicy(status.coep, 'None') : nothing))),
      ),
    ]);
  }
}

// Registered on loading, since neither class can be constructed before.
customElements.define('rorezuvu-opened-window-details-view', OpenedWindowDetailsView);
customElements.define('rorezuvu-worker-details-view', WorkerDetailsView);

/*
 * Keeps the labels of a page's service worker contexts in step with the versions that the manager
 * knows. When a registration is updated or deleted, the map from target id to version is rebuilt
 * and the existing contexts are labelled again. A context created in between is labelled from the
 * map as it last stood.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import type {ServiceWorkerManager} from './ServiceWorkerManager.ts';
import {ServiceWorkerVersion} from './ServiceWorkerVersion.ts';

const UIStrings = {
  contextLabel: '{PH1} #{PH2} ({PH3})',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/service_worker/ServiceWorkerContextLabeler', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Labels the execution contexts of service workers with their script name, version and status. */
export class ServiceWorkerContextLabeler {
  readonly #target: Target;
  readonly #manager: ServiceWorkerManager;
  #versionsByTargetId = new Map<string | null, ServiceWorkerVersion>();

  constructor(target: Target, manager: ServiceWorkerManager) {
    this.#target = target;
    this.#manager = manager;
    manager.addEventListener('RegistrationUpdated', this.#relabelAll, this);
    manager.addEventListener('RegistrationDeleted', this.#relabelAll, this);
    target.targetManager().addModelListener(RuntimeModel, 'ExecutionContextCreated', this.#contextCreated, this);
  }

  /**
   * The target manager also serves other targets, so it would go on calling this object if the
   * listener stayed.
   */
  dispose(): void {
    this.#target
      .targetManager()
      .removeModelListener(RuntimeModel, 'ExecutionContextCreated', this.#contextCreated, this);
  }

  /**
   * The listener hears of contexts in all targets. Only direct children of this page's target
   * count, not workers of another page or deeper ones.
   */
  #isOwnWorker(target: Target): boolean {
    return target.parentTarget() === this.#target && target.type() === Type.ServiceWorker;
  }

  #relabelAll(): void {
    const versions = [...this.#manager.registrations().values()].flatMap(({versions}) => [...versions.values()]);
    // Built afresh so that versions which are gone drop out. Versions with a null target id share
    // one entry, which no lookup by a target's id finds.
    this.#versionsByTargetId = new Map(versions.map(version => [version.targetId, version]));
    for (const target of this.#target
      .targetManager()
      .targets()
      .filter(target => this.#isOwnWorker(target))) {
      for (const context of target.model(RuntimeModel)?.executionContexts() ?? []) {
        this.#label(context);
      }
    }
  }

  #contextCreated({data: context}: EventTargetEvent<ExecutionContext>): void {
    if (this.#isOwnWorker(context.target())) {
      this.#label(context);
    }
  }

  #label(context: ExecutionContext): void {
    const version = this.#versionsByTargetId.get(context.target().id());
    // A context may exist before its version is reported; the next update then labels it.
    if (!version) {
      context.setLabel('');
      return;
    }
    const name = ParsedURL.fromString(context.origin)?.lastPathComponentWithFragment() ?? context.name;
    context.setLabel(
      i18nString(UIStrings.contextLabel, {
        PH1: name,
        PH2: version.id,
        PH3: ServiceWorkerVersion.Status[version.status](),
      }),
    );
  }
}

import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type Mode, ServiceWorkerVersion} from './ServiceWorkerVersion.ts';

export class ServiceWorkerRegistration {
  id!: string;
  scopeURL!: string;
  securityOrigin!: string;
  isDeleted!: boolean;
  /** Whether the developer has requested its deletion. */
  deleting = false;
  readonly versions = new Map<string, ServiceWorkerVersion>();
  readonly errors: Protocol.ServiceWorker.ServiceWorkerErrorMessage[] = [];
  #fingerprint = Symbol();

  constructor(payload: Protocol.ServiceWorker.ServiceWorkerRegistration) {
    this.update(payload);
  }

  update(payload: Protocol.ServiceWorker.ServiceWorkerRegistration): void {
    this.#fingerprint = Symbol();
    this.id = payload.registrationId;
    this.scopeURL = payload.scopeURL;
    this.securityOrigin = new ParsedURL(payload.scopeURL).securityOrigin();
    this.isDeleted = payload.isDeleted;
  }

  /** Changes with every report, so that views can skip rendering if it is still the same. */
  fingerprint(): symbol {
    return this.#fingerprint;
  }

  /** If two versions have the same mode, the later one is used. */
  versionsByMode(): Map<Mode, ServiceWorkerVersion> {
    return new Map([...this.versions.values()].map(version => [version.mode(), version]));
  }

  updateVersion(payload: Protocol.ServiceWorker.ServiceWorkerVersion): ServiceWorkerVersion {
    this.#fingerprint = Symbol();
    let version = this.versions.get(payload.versionId);
    if (version) {
      version.update(payload);
    } else {
      version = new ServiceWorkerVersion(this, payload);
      this.versions.set(payload.versionId, version);
    }
    return version;
  }

  isRedundant(): boolean {
    return [...this.versions.values()].every(version => version.isStoppedAndRedundant());
  }

  /** Registrations with errors are kept until they are deleted, so that the errors can be read. */
  shouldBeRemoved(): boolean {
    return this.isRedundant() && (!this.errors.length || this.deleting);
  }

  canBeRemoved(): boolean {
    return this.isDeleted || this.deleting;
  }
}

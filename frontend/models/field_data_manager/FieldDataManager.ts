/*
 * Asks a web service for the real-user statistics of the inspected page and keeps the latest
 * result. A changed config or a navigation of the primary frame starts `refresh`, which finds the
 * page's address, applies the override or an origin mapping, and queries every combination of page
 * scope and device scope. Queries are cached as promises, so overlapping refreshes share them.
 * Listeners hear "field-data-changed" when the old result is cleared and again when the new one is
 * there, and the getters then read it by the selected scopes.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {hasShape} from '#core/common/settings/EntryShape.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import {
  DEVICE_SCOPE_LIST,
  type DeviceOption,
  type DeviceScope,
  FIELD_METRIC_NAMES,
  type FieldMetricData,
  type FieldMetricName,
  type FieldResponse,
  type PageResult,
  type PageScope,
} from './FieldData.ts';

const UIStrings = {
  fieldOverrideWarning: 'Field data is configured for a different URL than the current page.',
  /** @example {Failed to fetch} PH1 */
  queryFailed: 'The field data could not be fetched. {PH1}',
} as const;
const str_ = i18n.registerUIStrings('models/field_data_manager/FieldDataManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Pages of the development origin are looked up under the production origin, with the same path.
 * The development origin must equal the page's origin exactly, so one with a slash at the end
 * doesn't match.
 */
export interface OriginMapping {
  developmentOrigin: string;
  productionOrigin: string;
}

export interface FieldDataConfig {
  enabled: boolean;
  /** Asked for instead of the inspected page while `overrideEnabled`. */
  override: string;
  /**
   * May contain damaged entries when read from storage. Read it through `originMappings()`.
   */
  originMappings: OriginMapping[];
  overrideEnabled: boolean;
}

interface EventTypes {
  /** Without a result when a refresh starts. */
  'field-data-changed': PageResult | undefined;
}

let instance: FieldDataManager | undefined;

/** Fetches how real users experience the inspected page. Nothing is sent until the user has named a service. */
export class FieldDataManager extends ObjectWrapper<EventTypes> {
  /**
   * This and the page scope only select from a result that already holds all combinations.
   * Changing them neither fetches nor notifies listeners.
   */
  fieldDeviceOption: DeviceOption = 'AUTO';
  fieldPageScope: PageScope = 'url';
  /** The service's address, to which its query path is added. */
  readonly endpointSetting: Setting<string>;
  readonly keySetting: Setting<string>;
  readonly #config: Setting<FieldDataConfig>;
  /** A refresh during another one shares its queries. */
  readonly #cache = new Map<string, Promise<FieldResponse | null>>();
  /**
   * Set by navigations of the primary frame, and then preferred to the address that the target
   * manager reports.
   */
  #navigatedURL?: string;
  /**
   * Undefined while a refresh is running and while field data are disabled.
   */
  #pageResult?: PageResult;
  #lastRefresh = 0;

  static instance({forceNew = false} = {}): FieldDataManager {
    if (!instance || forceNew) {
      instance = new FieldDataManager();
    }
    return instance;
  }

  private constructor() {
    super();
    const settings = Settings.instance();
    const storage = hostConfig.isOffTheRecord ? 'Session' : 'Global';
    this.#config = settings.createSetting<FieldDataConfig>(
      'field-data',
      {enabled: false, override: '', originMappings: [], overrideEnabled: false},
      storage,
    );
    this.endpointSetting = settings.createSetting('field-data-endpoint', '', storage);
    this.keySetting = settings.createSetting('field-data-key', '', storage);
    this.#config.addChangeListener(() => void this.refresh());
    TargetManager.instance().addModelListener(ResourceTreeModel, 'FrameNavigated', ({data: frame}) => {
      // Embedded frames navigate too, but the data are those of the page as a whole.
      if (frame.isPrimaryFrame()) {
        this.#navigatedURL = frame.url;
        void this.refresh();
      }
    });
  }

  get pageResult(): PageResult | undefined {
    return this.#pageResult;
  }

  getConfigSetting(): Setting<FieldDataConfig> {
    return this.#config;
  }

  isEnabled(): boolean {
    return this.#config.get().enabled;
  }

  /** Only the latest refresh announces its result. */
  async refresh(): Promise<void> {
    // Taken before anything is awaited. If refresh 1 ends after refresh 2 has started, 1 no longer
    // equals the counter and its result is dropped.
    const refresh = ++this.#lastRefresh;
    // Happens even when disabled, so that switching field data off also removes the old result
    // from view.
    this.#pageResult = undefined;
    this.dispatchEventToListeners('field-data-changed', undefined);
    if (this.isEnabled()) {
      const result = await this.getConfiguredFieldData(await this.#pageURL());
      if (refresh === this.#lastRefresh) {
        this.#pageResult = result;
        this.dispatchEventToListeners('field-data-changed', result);
      }
    }
  }

  async #pageURL(): Promise<string> {
    const targets = TargetManager.instance();
    // A loop, because the address may still be empty after the event.
    while (!this.#navigatedURL && !targets.inspectedURL()) {
      await targets.once('InspectedURLChanged');
    }
    return this.#navigatedURL || targets.inspectedURL();
  }

  /** The stored ones, without damaged entries. */
  originMappings(): OriginMapping[] {
    const {originMappings} = this.#config.get();
    const shape = {developmentOrigin: 'string', productionOrigin: 'string'} as const;
    return Array.isArray(originMappings) ? originMappings.filter(mapping => hasShape(mapping, shape)) : [];
  }

  /** The data for a page, taking the user's override and origin mappings into account. */
  async getConfiguredFieldData(pageURL: string): Promise<PageResult> {
    const {override = '', overrideEnabled} = this.#config.get();
    // `URL.parse` returns null for an invalid address instead of throwing. No mapping applies
    // then.
    const page = URL.parse(pageURL);
    const mapped = URL.parse(
      this.originMappings().find(mapping => mapping.developmentOrigin === page?.origin)?.productionOrigin ?? '',
    );
    const url = overrideEnabled ? override : page && mapped ? mapped.origin + page.pathname : pageURL;
    const result = await this.getFieldDataForPage(url);
    if (url !== pageURL) {
      // The array is made anew for each call, so this doesn't alter anything cached.
      result.warnings.push(i18nString(UIStrings.fieldOverrideWarning));
    }
    return result;
  }

  /** Never throws. Data that can't be fetched are null, and a warning tells why. */
  async getFieldDataForPage(address: string): Promise<PageResult> {
    const url = URL.parse(address);
    // A set, because the eight queries often fail for the same reason, which should be told once.
    const warnings = new Set<string>();
    const entries = (['origin', 'url'] as const).flatMap(pageScope =>
      DEVICE_SCOPE_LIST.map(async device => [
        `${pageScope}-${device}`,
        url && (await this.#fetchEntry(url, pageScope, device, warnings)),
      ]),
    );
    // The warnings are copied after the await, when all queries have ended and added theirs.
    return {...Object.fromEntries(await Promise.all(entries)), warnings: [...warnings]};
  }

  async #fetchEntry(
    url: URL,
    pageScope: PageScope,
    device: DeviceScope,
    warnings: Set<string>,
  ): Promise<FieldResponse | null> {
    const service = URL.parse(this.endpointSetting.get());
    // Local pages and those without an HTTP origin, such as files, are not asked about. Mappings
    // are applied earlier, so a mapped local page arrives here with its production origin.
    if (!service || url.hostname === 'localhost' || url.hostname === '127.0.0.1' || !url.origin.startsWith('http')) {
      return null;
    }
    // Accepts the service's address with or without the query path: /base, /base/ and
    // /base/v1/records:queryRecord all become the last of these.
    service.pathname = service.pathname.replace(/\/?(v1\/records:queryRecord)?$/, '/v1/records:queryRecord');
    service.searchParams.set('key', this.keySetting.get());
    // Query and fragment of the page are left out. `JSON.stringify` omits an undefined
    // `formFactor`, which asks for all devices together.
    const body = JSON.stringify({
      [pageScope]: pageScope === 'url' ? url.origin + url.pathname : url.origin,
      metrics: FIELD_METRIC_NAMES,
      formFactor: device === 'ALL' ? undefined : device,
    });
    // Contains the service, its key and the body, so a change of any of them leads to a new query.
    const key = service.href + body;
    try {
      // The await must stand inside the `try`, or a rejected query would escape the `catch`. An
      // answer of null is cached like data.
      return await getWithDefault(this.#cache, key, () => query(service, body));
    } catch (error) {
      // Forgets the failure, so that the next refresh asks again.
      this.#cache.delete(key);
      console.error(error);
      warnings.add(i18nString(UIStrings.queryFailed, {PH1: error instanceof Error ? error.message : String(error)}));
      return null;
    }
  }

  /** "AUTO" follows device mode, as far as there are data for that class of devices. */
  resolveDeviceOptionToScope(option: DeviceOption): DeviceScope {
    if (option !== 'AUTO') {
      return option;
    }
    const deviceMode = this.#pageResult && DeviceModeModel.tryInstance();
    const scope = deviceMode?.isMobile() ? 'PHONE' : 'DESKTOP';
    // With a mobile device emulated but no phone data in the selected page scope, this gives
    // "ALL", even if the other page scope has phone data.
    return deviceMode && this.getFieldResponse(this.fieldPageScope, scope) ? scope : 'ALL';
  }

  getSelectedDeviceScope(): DeviceScope {
    return this.resolveDeviceOptionToScope(this.fieldDeviceOption);
  }

  getSelectedScope(): {pageScope: PageScope; deviceScope: DeviceScope} {
    return {pageScope: this.fieldPageScope, deviceScope: this.getSelectedDeviceScope()};
  }

  /**
   * Null both when there is no result yet and when the service has no data for these scopes.
   */
  getFieldResponse(pageScope: PageScope, deviceScope: DeviceScope): FieldResponse | null {
    return this.#pageResult?.[`${pageScope}-${deviceScope}`] ?? null;
  }

  getSelectedFieldResponse(): FieldResponse | null {
    return this.getFieldResponse(this.fieldPageScope, this.getSelectedDeviceScope());
  }

  getSelectedFieldMetricData(name: FieldMetricName): FieldMetricData | undefined {
    return this.getSelectedFieldResponse()?.record.metrics?.[name];
  }
}

/** The end of a recording waits for field data, so a silent service must not hold it up for good. */
const QUERY_TIMEOUT = 10_000;

/** Null when the service has no data. */
async function query(service: URL, body: string): Promise<FieldResponse | null> {
  const response = await fetch(service, {method: 'POST', body, signal: AbortSignal.timeout(QUERY_TIMEOUT)});
  // The body of a 404 is needed to tell a page without data from a wrong service address. Bodies
  // of other failures are not parsed, as they need not be JSON.
  const answer = response.ok || response.status === 404 ? await response.json() : null;
  if (response.status === 404 && answer?.error?.status === 'NOT_FOUND') {
    return null;
  }
  if (!response.ok) {
    throw new Error(`Failed to fetch data from field-data server (Status code: ${response.status})`);
  }
  // Readers of the result use `record` unchecked, so an answer without it counts as a failure.
  if (!answer?.record) {
    throw new Error(`Failed to find data in field-data response: ${JSON.stringify(answer)}`);
  }
  return answer;
}

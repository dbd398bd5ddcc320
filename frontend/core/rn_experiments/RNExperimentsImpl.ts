/*
 * Keeps a registry of experiments apart from the main one and copies it there at start-up. Module
 * state records whether the entry page is a React Native one and whether the copy has happened.
 * Registering, enabling by default and setting the entry point are allowed until copyInto runs,
 * and throw afterwards. Defaults are functions evaluated during the copy, so the order of the
 * calls before it does not matter to them.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ExperimentsSupport, ExperimentTitle} from '#core/root/ExperimentsSupport.ts';
import {RNExperimentName} from '#core/root/Runtime.ts';

const UIStrings = {
  enableHeapProfiler: 'Enable Heap Profiler (Memory Panel)',
  showReactNativeSpecificUI: 'Show React Native-specific UI',
  enablePerformanceFramesTrack: 'Enable performance frames track',
} as const;
const str_ = i18n.registerUIStrings('core/rn_experiments/RNExperimentsImpl', UIStrings);
/**
 * Yields functions instead of strings, so a title is translated when it is read and not while this
 * module loads.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

interface State {
  didInitializeExperiments: boolean;
  isReactNativeEntryPoint: boolean;
}
/**
 * Shared by the whole module and not held per registry: a copy from one instance closes
 * configuration for any other as well.
 */
const state: State = {didInitializeExperiments: false, isReactNativeEntryPoint: false};

type EnabledByDefault = (params: {isReactNativeEntryPoint: boolean}) => boolean;

export interface RNExperimentSpec {
  name: RNExperimentName;
  title: ExperimentTitle;
  unstable: boolean;
  docLink?: string;
  feedbackLink?: string;
  enabledByDefault?: boolean | EnabledByDefault;
}

export class RNExperiment {
  readonly name: RNExperimentName;
  readonly title: ExperimentTitle;
  readonly unstable: boolean;
  readonly docLink?: string;
  readonly feedbackLink?: string;
  /**
   * Not readonly, since enableExperimentsByDefault replaces it.
   */
  enabledByDefault: EnabledByDefault;

  constructor({name, title, unstable, docLink, feedbackLink, enabledByDefault = false}: RNExperimentSpec) {
    this.name = name;
    this.title = title;
    this.unstable = unstable;
    this.docLink = docLink;
    this.feedbackLink = feedbackLink;
    // Wraps a plain boolean in a function so that copyInto can call every default alike.
    this.enabledByDefault = typeof enabledByDefault === 'boolean' ? () => enabledByDefault : enabledByDefault;
  }
}

/**
 * The mobile runtime's experiments. An entry page configures them before the start-up copies them, which happens once.
 */
export class RNExperimentsSupport {
  /**
   * Iterated in insertion order, so experiments reach the main registry in the order they were
   * registered.
   */
  readonly #experiments = new Map<string, RNExperiment>();
  /**
   * Names that are not in RNExperimentName, held back until copyInto can pass them to the main
   * registry.
   */
  readonly #otherNames = new Set<string>();

  register(spec: RNExperimentSpec): void {
    refuseAfterCopy('Experiments must be registered before constructing MainImpl');
    if (this.#experiments.has(spec.name)) {
      throw new Error(`React Native Experiment ${spec.name} is already registered`);
    }
    this.#experiments.set(spec.name, new RNExperiment(spec));
  }

  /** Also takes experiments of the main registry. */
  enableExperimentsByDefault(names: readonly string[]): void {
    refuseAfterCopy('Experiments must be configured before constructing MainImpl');
    // Widened to strings so that includes accepts arbitrary names.
    const mobileNames: readonly string[] = Object.values(RNExperimentName);
    for (const name of names) {
      if (!mobileNames.includes(name)) {
        this.#otherNames.add(name);
        continue;
      }
      const experiment = this.#experiments.get(name);
      // A name of the enumeration without a registration is an error, not a name for the main
      // registry. Names handled before the throw keep their new default.
      if (!experiment) {
        throw new Error(`React Native Experiment ${name} is not registered`);
      }
      // Overrides whatever the spec said, including a default that depends on the entry point.
      experiment.enabledByDefault = () => true;
    }
  }

  /**
   * Registers each experiment in the other registry under its prefixed title, enables those whose
   * default holds, then passes on the collected foreign names. It finally closes configuration.
   */
  copyInto(other: ExperimentsSupport, titlePrefix = ''): void {
    const {isReactNativeEntryPoint} = state;
    for (const {name, title, unstable, docLink, feedbackLink, enabledByDefault} of this.#experiments.values()) {
      // Stays a function so that a lazy title is not resolved during the copy.
      const fullTitle = (): string => titlePrefix + (typeof title === 'string' ? title : title());
      other.register(name, fullTitle, unstable, docLink, feedbackLink);
      if (enabledByDefault({isReactNativeEntryPoint})) {
        // Comes after register, so the other registry already knows the name.
        other.enableExperimentsByDefault([name]);
      }
    }
    other.enableExperimentsByDefault([...this.#otherNames]);
    // Set last, so a copy that throws leaves configuration open.
    state.didInitializeExperiments = true;
  }
}

/**
 * Must come before the copy, because copyInto reads the value there and later changes would have
 * no effect.
 */
export function setIsReactNativeEntryPoint(value: boolean): void {
  refuseAfterCopy('setIsReactNativeEntryPoint must be called before constructing MainImpl');
  state.isReactNativeEntryPoint = value;
}

function refuseAfterCopy(message: string): void {
  if (state.didInitializeExperiments) {
    throw new Error(message);
  }
}

/**
 * The shared registry, filled by the calls below as the module loads, so importers find these
 * experiments already registered.
 */
export const Instance = new RNExperimentsSupport();

Instance.register({
  name: RNExperimentName.JS_HEAP_PROFILER_ENABLE,
  title: i18nLazyString(UIStrings.enableHeapProfiler),
  unstable: false,
  // On by default except on a React Native entry page; the next experiment has exactly the
  // opposite default.
  enabledByDefault: ({isReactNativeEntryPoint}) => !isReactNativeEntryPoint,
});
Instance.register({
  name: RNExperimentName.REACT_NATIVE_SPECIFIC_UI,
  title: i18nLazyString(UIStrings.showReactNativeSpecificUI),
  unstable: false,
  enabledByDefault: ({isReactNativeEntryPoint}) => isReactNativeEntryPoint,
});
Instance.register({
  name: RNExperimentName.ENABLE_TIMELINE_FRAMES,
  title: i18nLazyString(UIStrings.enablePerformanceFramesTrack),
  unstable: true,
  enabledByDefault: false,
});

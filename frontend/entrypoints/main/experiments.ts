/*
 * Fills the shared experiments registry, settles which experiments are on and reports the outcome
 * to the usage metrics. The table of titles decides which of the frontend's own experiments exist,
 * and the sets after it only add properties by name. registerExperiments works in a fixed order:
 * registration, defaults, cleanup, the page's address, the test harness and finally the metrics.
 */
import {documentationAddress, websiteAddress} from '#core/common/resources/website.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Instance as RNExperiments} from '#core/rn_experiments/RNExperimentsImpl.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';

/** The titles by the experiments' names, in the order in which the settings screen lists them. */
const UIStrings = {
  'capture-node-creation-stacks': 'Capture node creation stacks',
  'live-heap-profile': 'Live heap profile',
  'protocol-monitor': 'Protocol Monitor',
  'sampling-heap-profiler-timeline': 'Sampling heap profiler timeline',
  'show-option-tp-expose-internals-in-heap-snapshot': 'Show option to expose internals in heap snapshots',
  'timeline-invalidation-tracking': 'Performance panel: invalidation tracking',
  'timeline-show-all-events': 'Performance panel: show all events',
  'timeline-v8-runtime-call-stats': 'Performance panel: V8 runtime call stats',
  'timeline-enhanced-traces': 'Performance panel: Enable collecting enhanced traces',
  'timeline-compiled-sources': 'Performance panel: Enable collecting source text for compiled script',
  'timeline-debug-mode': 'Performance panel: Enable debug mode (trace event details, etc)',
  'instrumentation-breakpoints': 'Enable instrumentation breakpoints',
  'use-source-map-scopes': 'Use scope information from source maps',
  apca: 'Enable new Advanced Perceptual Contrast Algorithm (APCA) replacing previous contrast ratio and AA/AAA guidelines',
  'full-accessibility-tree': 'Enable full accessibility tree view in the Elements panel',
  'font-editor': 'Enable new font editor within the Styles tab',
  'contrast-issues': 'Enable automatic contrast issue reporting via the Issues panel',
  'experimental-cookie-features': 'Enable experimental cookie features',
  'highlight-errors-elements-panel': 'Highlights a violating node or attribute in the Elements panel DOM tree',
  'authored-deployed-grouping': 'Group sources into authored and deployed trees',
  'just-my-code': 'Hide ignore-listed code in Sources tree view',
  'network-panel-filter-bar-redesign': 'Redesign of the filter bar in the Network panel',
  'timeline-show-postmessage-events': 'Performance panel: show postMessage dispatch and handling flows',
  'timeline-experimental-insights': 'Performance panel: enable experimental performance insights',
  'timeline-dim-unrelated-events':
    'Performance panel: enable dimming unrelated events in performance insights and search results',
  'timeline-alternative-navigation': 'Performance panel: enable a switch to an alternative timeline navigation option',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/main/experiments', UIStrings);

const UNSTABLE: ReadonlySet<string> = new Set([
  'live-heap-profile',
  'sampling-heap-profiler-timeline',
  'timeline-invalidation-tracking',
  'timeline-show-all-events',
  'timeline-v8-runtime-call-stats',
  'timeline-enhanced-traces',
  'timeline-compiled-sources',
  'timeline-debug-mode',
  'instrumentation-breakpoints',
  'use-source-map-scopes',
]);

/**
 * The name becomes the last part of the documentation address, so renaming an experiment changes
 * its link as well. A name that is missing from the table of titles has no effect here.
 */
const DOCUMENTED: ReadonlySet<string> = new Set([
  'protocol-monitor',
  'apca',
  'full-accessibility-tree',
  'font-editor',
  'contrast-issues',
  'authored-deployed-grouping',
  'network-panel-filter-bar-redesign',
]);

/**
 * As with the documentation, the name ends up in the address, here that of a feedback page.
 */
const FEEDBACK_WANTED: ReadonlySet<string> = new Set([
  'full-accessibility-tree',
  'authored-deployed-grouping',
  'network-panel-filter-bar-redesign',
]);

const ENABLED_BY_DEFAULT = [
  'network-panel-filter-bar-redesign',
  'timeline-alternative-navigation',
  'timeline-dim-unrelated-events',
  'full-accessibility-tree',
];

/** The scenario of the web-test harness that needs the live heap profile. */
const LIVE_HEAP_PROFILE_SCENARIO = 'live-line-level-heap-profile.js';

/** Fills the registry and decides which experiments are on. To be called once, before anything asks for one. */
export function registerExperiments(): void {
  for (const [name, title] of Object.entries(UIStrings)) {
    // Object.entries keeps the order of the table for names like these, which is how the listed
    // order comes about. An empty string stands for no link: 'apca', for example, gets a
    // documentation link, no feedback link and no unstable mark.
    experiments.register(
      name,
      i18n.getLazilyComputedLocalizedString(str_, title),
      UNSTABLE.has(name),
      DOCUMENTED.has(name) ? documentationAddress(`experiments/${name}`) : '',
      FEEDBACK_WANTED.has(name) ? websiteAddress(`/feedback/${name}`) : '',
    );
  }
  // The copying precedes the reading of the address, because the names that are accepted there are
  // taken from the registry as it stands by then.
  RNExperiments.copyInto(experiments, '[React Native] ');
  experiments.enableExperimentsByDefault(ENABLED_BY_DEFAULT);
  // Comparing with null lets the parameter count even when it is present without a value.
  if (Runtime.queryParam('isVavezoForTesting') !== null) {
    experiments.enableExperimentsByDefault(['protocol-monitor']);
  }
  experiments.cleanUpStaleExperiments();
  enableFromAddress(Runtime.queryParam('enabledExperiments'));
  // The parameter may hold a longer path, since a substring is enough. Without the parameter the
  // result is undefined and nothing is enabled.
  if (Runtime.queryParam('test')?.includes(LIVE_HEAP_PROFILE_SCENARIO)) {
    experiments.enableForTest('live-heap-profile');
  }
  // Reporting comes last so that it records the final state. Any earlier, an experiment turned on
  // by the address would be counted as disabled.
  for (const experiment of experiments.allConfigurableExperiments()) {
    if (experiment.isEnabled()) {
      userMetrics.experimentEnabledAtLaunch(experiment.name);
    } else {
      userMetrics.experimentDisabledAtLaunch(experiment.name);
    }
  }
}

/**
 * Takes names separated by semicolons. For 'font-editor;no-such-thing;apca' it enables the first
 * and third and warns about the second. Names are not trimmed, so one with a space in front counts
 * as unknown.
 */
function enableFromAddress(list: string | null): void {
  const known = new Set(experiments.allConfigurableExperiments().map(({name}) => name));
  // Splitting an empty string would give one empty name and with it a pointless warning, so an
  // empty list is treated like a missing one.
  for (const name of list ? list.split(';') : []) {
    if (known.has(name)) {
      // Names are passed singly, and the calls add up: a later name does not turn off an earlier
      // one.
      experiments.setServerEnabledExperiments([name]);
    } else {
      console.warn(`The page's address enables an experiment that does not exist: '${name}'`);
    }
  }
}

import type {Experiment} from '#core/root/ExperimentsSupport.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {SettingRegistration} from './SettingRegistration.ts';

/** What users are told about a setting that is going to be removed. */
export class SettingDeprecation {
  readonly disabled: boolean;
  readonly warning: string;
  /** The experiment that brings the setting back, when the settings screen offers it. */
  readonly experiment?: Experiment;

  constructor({deprecationNotice}: SettingRegistration) {
    if (!deprecationNotice) {
      throw new Error('Cannot create deprecation info for a non-deprecated setting');
    }
    this.disabled = deprecationNotice.disabled;
    this.warning = deprecationNotice.warning();
    this.experiment = findConfigurableExperiment(deprecationNotice.experiment);
  }
}

export function findConfigurableExperiment(name?: string): Experiment | undefined {
  return name ? experiments.allConfigurableExperiments().find(experiment => experiment.name === name) : undefined;
}

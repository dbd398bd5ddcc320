/*
 * Checks the states of steps and sections side by side for one recording of three steps, each in a
 * section of its own. Each case changes a few fields of the shared input, then compares the joined
 * states with two texts, one for the steps and one for the sections.
 */
import {expect, it} from 'vitest';
import type {Step} from '../models/Schema.ts';
import {stateOfSection, stateOfStep, type TimelineInput} from './timelineEntries.ts';

/**
 * `outside` is in neither the steps nor the sections, and steps are found by identity, so it
 * matches no entry when it is the current step.
 */
const [a, b, c, outside] = ['a', 'b', 'c', 'd'].map((key): Step => ({type: 'keyUp', key}));
const steps = [a, b, c];
const sections = steps.map(step => ({title: '', url: '', steps: [step]}));
const base: TimelineInput = {steps, sections, isPlaying: false, isPausedOnBreakpoint: false};
const currentError = new Error('');

const CASES: Array<[name: string, input: Partial<TimelineInput>, steps: string, sections: string]> = [
  ['before a replay', {}, 'default default default', 'default default default'],
  ['during a replay', {currentStep: b, isPlaying: true}, 'success current outstanding', 'success success outstanding'],
  [
    'halted',
    {currentStep: b, isPlaying: true, isPausedOnBreakpoint: true},
    'success stopped outstanding',
    'success success outstanding',
  ],
  ['after a replay', {currentStep: c}, 'success success success', 'success success success'],
  ['after a failure', {currentStep: b, currentError}, 'success error outstanding', 'success success outstanding'],
  [
    'failed outside of all sections',
    {currentStep: outside, currentError},
    'default default default',
    'error error error',
  ],
];

it.each(CASES)('shows the state of each entry %s', (_, change, ofSteps, ofSections) => {
  const input = {...base, ...change};
  expect(steps.map(step => stateOfStep(step, input)).join(' ')).toBe(ofSteps);
  expect(sections.map(section => stateOfSection(section, input)).join(' ')).toBe(ofSections);
});

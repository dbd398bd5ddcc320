import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {classMap} from '#ui/lit/directives.ts';
import {html, nothing, svg, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MissingElementError} from '../models/replayErrors.ts';
import './StepEditor.ts';
import type {ViewInput} from './StepView.ts';
import {elementOfStep, titleOfStep} from './stepTexts.ts';
import './TimelineSection.ts';

const UIStrings = {
  openStepActions: 'Open step actions',
  showDetails: 'Show details for step',
  noTitle: '(No Title)',
  maybeHover: 'If it only appears under the mouse, add a hover step before this one.',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/renderStep', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Renders an entry of the timeline. */
export function renderStep(input: ViewInput): TemplateResult | typeof nothing {
  const {step, section, state, error, showDetails, hasBreakpoint, isPlaying, isSelected} = input;
  if (!step && !section) {
    return nothing;
  }
  const classes = {
    step: true,
    expanded: showDetails,
    'is-success': state === 'success',
    'is-current': state === 'current',
    'is-outstanding': state === 'outstanding',
    'is-error': state === 'error',
    'is-stopped': state === 'stopped',
    'is-start-of-group': input.isStartOfGroup,
    'is-first-section': input.isFirstSection,
    'has-breakpoint': hasBreakpoint,
  };
  const subtitle = step ? elementOfStep(step) : (section?.url ?? '');
  const headings = html`<div class="title">
      <div class="main-title" title=${step ? titleOfStep(step) : (section?.title ?? '')}>
        ${step ? titleOfStep(step) : section?.title || html`<span class="fallback">${i18nString(UIStrings.noTitle)}</span>`}
      </div>
      <div class="subtitle" title=${subtitle}>${subtitle}</div>
    </div>`;
  return html`<rorezuvu-timeline-section .data=${input} data-step-index=${input.stepIndex}
      data-section-index=${input.sectionIndex} class=${classMap(classes)}
      jslog=${VisualLogging.section('step-view')} @contextmenu=${input.onContextMenu}>
    ${renderMarker(input)}
    <div class="summary">
      ${
        step
          ? html`<div class="title-container action" role="button" tabindex="0" aria-label=${i18nString(UIStrings.showDetails)}
              aria-expanded=${showDetails} jslog=${VisualLogging.sectionHeader().track({click: true})}
              @click=${input.onToggleDetails} @keydown=${input.onToggleDetailsKey}>
              <rorezuvu-icon class="chevron" name="triangle-right" jslog=${VisualLogging.expand().track({click: true})}></rorezuvu-icon>
              ${headings}
            </div>`
          : html`<div class="title-container">${headings}</div>`
      }
      ${renderActionsButton(input)}
    </div>
    ${
      step && showDetails
        ? html`<div class="details"><rorezuvu-recorder-step-editor class=${isSelected ? 'is-selected' : ''} .step=${step}
            .disabled=${isPlaying} @stepedited=${input.onEdited}></rorezuvu-recorder-step-editor></div>`
        : nothing
    }
    ${
      error
        ? html`<div class="error" role="alert">${error.message}${
            error instanceof MissingElementError ? html`<p>${i18nString(UIStrings.maybeHover)}</p>` : nothing
          }</div>`
        : nothing
    }
  </rorezuvu-timeline-section>`;
}

function renderActionsButton({actions, onActionsButtonClick}: ViewInput): unknown {
  if (!actions.length) {
    return nothing;
  }
  const title = i18nString(UIStrings.openStepActions);
  return html`<rorezuvu-button class="step-actions" aria-label=${title}
    .data=${{variant: 'icon', size: 'SMALL', iconName: 'dots-vertical', title}}
    jslog=${VisualLogging.dropDown('step-actions').track({click: true})}
    @click=${onActionsButtonClick}></rorezuvu-button>`;
}

function renderMarker({step, section, onBreakpointClick}: ViewInput): TemplateResult {
  return html`<svg slot="icon" class="marker ${section ? 'section' : ''}" width="24" height="24" aria-hidden="true">
    <circle class="ring" cx="8" cy="8" r="9"></circle>
    <circle class="dot" cx="8" cy="8" r=${section ? 7 : 5}></circle>
    <path class="cross" d="M5.5 5.5l5 5m0-5l-5 5"></path>
    ${
      step
        ? svg`<g class="breakpoint" jslog=${VisualLogging.action('breakpoint').track({click: true})} @click=${onBreakpointClick}>
            <rect width="24" height="24" fill="transparent"></rect>
            <path d="M2.5 5.5H17.7098L21.4241 12L17.7098 18.5H2.5V5.5Z"></path>
          </g>`
        : nothing
    }
  </svg>`;
}

/*
 * Lays out a title and an ordered list of steps around slots, so the content stays with whoever
 * uses the element. Connecting it adds the styles and schedules the only kind of render, which
 * takes no data.
 */
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import styles from './panelIntroductionSteps.css?inline';

/** A heading and three numbered steps, filled through the slots "title" and "step-1" to "step-3". */
export class PanelIntroductionSteps extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    void scheduleRender(this, this.render);
  }

  render(): void {
    // A direct call throws, so that drawing stays in the scheduled batch.
    if (!isScheduledRender(this)) {
      throw new Error('PanelIntroductionSteps render was not scheduled');
    }
    // The text inside a slot is a fallback, visible only while no child is assigned to that slot.
    render(
      html`<h1><slot name="title">slot: title</slot></h1>
        <ol>
          <li><slot name="step-1">slot: step-1</slot></li>
          <li><slot name="step-2">slot: step-2</slot></li>
          <li><slot name="step-3">slot: step-3</slot></li>
        </ol>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-panel-introduction-steps', PanelIntroductionSteps);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-panel-introduction-steps': PanelIntroductionSteps;
  }
}

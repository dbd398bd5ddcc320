/*
 * Gives elements a shared cycle of connecting, subscribing and drawing into a shadow root. On
 * connection a subclass registers its sources in subscribe and a first draw is scheduled; from
 * then on an event from a source leads through update to template. Disconnecting removes the
 * listeners, so a reconnected element subscribes afresh.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {checkboxStylesRaw, textInputStylesRaw} from '#ui/components/input/inputStyles.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {render} from '#ui/lit/lit.ts';
import metricValueStyles from '../metricValue.css?inline';
import styles from './liveMetrics.css?inline';

export function fieldDataLink(): HTMLElement {
  return XLink.create(documentationAddress('performance/field-data'), 'Vavezo UX Report');
}

interface Source<Name> {
  addEventListener(name: Name, listener: () => void): unknown;
  removeEventListener(name: Name, listener: () => void): unknown;
}

/** A part of the live view. It renders once a frame, and follows its sources for as long as it is connected. */
export abstract class LiveElement extends HTMLElement {
  protected readonly shadow = createShadowRootWithCoreStyles(this, {
    cssFile: [checkboxStylesRaw, textInputStylesRaw, metricValueStyles, styles],
  });
  readonly #cleanUps: Array<() => void> = [];

  protected abstract template(): unknown;

  /** Called with each connection. */
  protected subscribe(): void {}

  /**
   * An arrow function in a field keeps one identity, so the listener removed is the one that was
   * added, and it can be handed out as a callback without losing this.
   */
  readonly update = (): void => void scheduleRender(this, this.#render);

  readonly #render = (): void => {
    render(this.template(), this.shadow);
  };

  /**
   * Name is inferred from the name argument alone, and the source must then accept that name.
   */
  protected follow<const Name>(source: Source<NoInfer<Name>>, name: Name): void {
    source.addEventListener(name, this.update);
    this.#cleanUps.push(() => source.removeEventListener(name, this.update));
  }

  protected followSetting<T>(setting: Setting<T>): void {
    setting.addChangeListener(this.update);
    this.#cleanUps.push(() => setting.removeChangeListener(this.update));
  }

  connectedCallback(): void {
    this.subscribe();
    this.update();
  }

  disconnectedCallback(): void {
    // splice empties the list as it hands over the contents, so old clean-ups do not run again at
    // the next disconnection.
    for (const cleanUp of this.#cleanUps.splice(0)) {
      cleanUp();
    }
  }
}

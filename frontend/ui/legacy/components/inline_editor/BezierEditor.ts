/*
 * Keeps one easing model in step with its curve, its label, the selected preset category and a
 * moving preview. Changes come from dragging the curve, which drops the preset selection, or from
 * the category icons and arrows, which replace the model by a preset. Both ways end in #announce,
 * which sends the CSS text to listeners, whereas setModel and showing the widget update the
 * display without an event. The selection has to be settled before the label is written, since the
 * label depends on it.
 */
import {debounce} from '#core/common/async/Debouncer.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {mod} from '#core/platform/NumberUtilities.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AnimationTimingModel} from './AnimationTimingModel.ts';
import {AnimationTimingUI, PresetUI} from './AnimationTimingUI.ts';
import {addShape} from './BezierUI.ts';
import styles from './bezierEditor.css?inline';
import {type EasingPreset, Presets} from './easingPresets.ts';

const PREVIEW_DURATION_MS = 1600;
const PREVIEW_DISTANCE = 218;
const ONION_STEPS = 20;

interface PresetCategory {
  presets: readonly EasingPreset[];
  /**
   * The preset this category was last set to. It survives the selection of another category, so a
   * click on the icon returns to it.
   */
  presetIndex: number;
  icon: HTMLElement;
}

export interface BezierEditorEvents {
  /** The CSS text of the easing. */
  BezierChanged: string;
}

/** Edits a cubic-bezier() or linear() easing on its curve or by presets, with a moving preview. */
export class BezierEditor extends eventMixin<BezierEditorEvents, typeof VBox>(VBox) {
  readonly #previewDot: HTMLElement;
  readonly #onion: HTMLElement;
  readonly #header: HTMLElement;
  readonly #label: HTMLElement;
  readonly #timingUI: AnimationTimingUI;
  readonly #categories: PresetCategory[] = [];
  /**
   * A drag changes the curve many times in a row, so the preview waits for a pause of 300 ms
   * instead of restarting at each step.
   */
  readonly #restartPreviewSoon = debounce(() => this.#startPreview(), 300);
  #model: AnimationTimingModel;
  /**
   * Null while the curve is not tied to a preset; the label then shows CSS text and the arrows do
   * nothing.
   */
  #selectedCategory: PresetCategory | null = null;
  #preview: Animation | undefined;

  constructor(model: AnimationTimingModel) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#model = model;
    const content = this.contentElement;
    content.tabIndex = 0;
    this.setDefaultFocusedElement(content);
    content.setAttribute(
      'jslog',
      `${VisualLogging.dialog('bezierEditor').parent('mapped').track({keydown: 'Enter|Escape'})}`,
    );

    const track = content.createChild('div', 'bezier-preview-container');
    track.setAttribute('jslog', `${VisualLogging.preview().track({click: true})}`);
    this.#previewDot = track.createChild('div', 'bezier-preview-animation');
    this.#onion = content.createChild('div', 'bezier-preview-onion');
    for (const row of [track, this.#onion]) {
      row.addEventListener('click', () => this.#startPreview());
    }

    const main = content.createChild('div', 'bezier-container');
    const presetColumn = main.createChild('div', 'bezier-presets');
    for (const presets of Presets) {
      this.#addCategory(presets, presetColumn);
    }
    this.#timingUI = new AnimationTimingUI({
      model,
      // The curve has been redrawn by the time this runs, so setModel is not needed. The selection
      // is dropped before #announce, or the label would still show the name of the preset that was
      // dragged away from.
      onChange: changed => {
        this.#model = changed;
        this.#select(null);
        this.#announce();
        this.#restartPreviewSoon();
      },
    });
    this.#timingUI.element.setAttribute(
      'jslog',
      `${VisualLogging.bezierCurveEditor().track({click: true, drag: true})}`,
    );
    main.append(this.#timingUI.element);

    this.#header = content.createChild('div', 'bezier-header');
    this.#addArrow('bezier.prev-preset', 'M 12 6 L 8 10 L 12 14', -1);
    this.#label = this.#header.createChild('span', 'source-code bezier-display-value');
    this.#addArrow('bezier.next-preset', 'M 8 6 L 12 10 L 8 14', 1);
  }

  setModel(model: AnimationTimingModel): void {
    this.#model = model;
    this.#timingUI.setModel(model);
    this.#updateLabel();
  }

  override wasShown(): void {
    super.wasShown();
    this.#select(null);
    const text = this.#model.asCSSText();
    // Presets are matched by their exact CSS text. The loop goes on after a match, so if two
    // categories contain the same text, the later one ends up selected and both remember their
    // index.
    for (const category of this.#categories) {
      const index = category.presets.findIndex(({value}) => value === text);
      if (index >= 0) {
        category.presetIndex = index;
        this.#select(category);
      }
    }
    this.setModel(this.#model);
    this.#startPreview();
  }

  #addCategory(presets: readonly EasingPreset[], column: HTMLElement): void {
    // The first preset serves as the picture of its category, so the list must not be empty. If it
    // cannot be parsed, the category gets no icon and is left out.
    const pictured = AnimationTimingModel.parse(presets[0].value);
    if (!pictured) {
      return;
    }
    const icon = column.createChild('div', 'bezier-preset-category');
    icon.setAttribute('jslog', `${VisualLogging.bezierPresetCategory().track({click: true})}`);
    new PresetUI().draw(pictured, createSVGChild(icon, 'svg', 'bezier-preset'));
    const category = {presets, presetIndex: 0, icon};
    this.#categories.push(category);
    icon.addEventListener('click', event => {
      // A click on the category that is already selected changes nothing and leaves the event
      // unconsumed.
      if (this.#selectedCategory !== category) {
        this.#applyPreset(category);
        event.consume(true);
      }
    });
  }

  #addArrow(context: string, path: string, step: number): void {
    const arrow = createSVGChild(this.#header, 'svg', 'bezier-preset-modify');
    arrow.setAttribute('jslog', `${VisualLogging.action(context).track({click: true})}`);
    addShape(arrow, 'path', '', {d: path});
    arrow.addEventListener('click', () => {
      const category = this.#selectedCategory;
      if (category) {
        // Wraps at both ends: in a category of 4, stepping back from 0 leads to 3. The plain %
        // operator would give -1 there, which is no valid index.
        category.presetIndex = mod(category.presetIndex + step, category.presets.length);
        this.#applyPreset(category);
      }
    });
  }

  #select(category: PresetCategory | null): void {
    this.#selectedCategory?.icon.classList.remove('bezier-preset-selected');
    this.#selectedCategory = category;
    category?.icon.classList.add('bezier-preset-selected');
    this.#header.classList.toggle('bezier-header-active', category !== null);
  }

  #applyPreset(category: PresetCategory): void {
    this.#select(category);
    // The assertion takes for granted that each preset value can be parsed. The category is
    // selected first because setModel writes the label from it.
    this.setModel(AnimationTimingModel.parse(category.presets[category.presetIndex].value)!);
    this.#announce();
    this.#startPreview();
  }

  #announce(): void {
    this.#updateLabel();
    this.dispatchEventToListeners('BezierChanged', this.#model.asCSSText());
  }

  #updateLabel(): void {
    const category = this.#selectedCategory;
    // Without a preset, the space before a negative decimal is dropped to shorten the text: "0.68,
    // -0.55" becomes "0.68,-0.55".
    this.#label.textContent =
      category?.presets[category.presetIndex].name ?? this.#model.asCSSText().replace(/\s(-\d\.\d)/g, '$1');
  }

  #startPreview(): void {
    const timing = {duration: PREVIEW_DURATION_MS, easing: this.#model.asCSSText()};
    const transform = ['translateX(0)', `translateX(${PREVIEW_DISTANCE}px)`];
    this.#preview?.cancel();
    // There is no fill, so after the run the dot returns to the state its stylesheet gives it. The
    // opacity of 1 holds just for the run.
    this.#preview = this.#previewDot.animate({transform, opacity: [1, 1]}, timing);
    this.#onion.replaceChildren();
    // Makes 21 still dots, 80 ms of animation time apart, so step 10 stands where the easing has
    // got to after 800 ms. Dots close together mean slow movement.
    for (let step = 0; step <= ONION_STEPS; step++) {
      // The last step sits exactly at the end of the duration. Without the forwards fill the
      // animation would no longer apply there, and that dot would be drawn untransformed.
      const frozen = this.#onion
        .createChild('div', 'bezier-preview-animation')
        .animate({transform}, {...timing, fill: 'forwards'});
      frozen.pause();
      frozen.currentTime = (PREVIEW_DURATION_MS * step) / ONION_STEPS;
    }
  }
}

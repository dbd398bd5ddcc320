/*
 * Shows a recording's screenshots as a row of buttons and, on a double click, one of them in a
 * modal dialog. A model given to the view becomes a button for each frame, which turns mouse,
 * focus and keyboard events into the view's own. The dialog takes the same strip with a frame's
 * index, and that index is all that changes in it: buttons and keys alike go through one method
 * that limits it and fills the label and the image. Labels count from the strip's zero time, while
 * the events carry times on the trace's clock.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import type * as FilmStrip from '#models/trace/extras/FilmStrip.ts';
import {screenshotImageDataUri} from '#models/trace/handlers/ScreenshotsHandler.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Dialog as ModalDialog} from '#ui/legacy/overlays/Dialog.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './filmStripView.css?inline';

const UIStrings = {
  doubleclickToZoomImageClickTo: 'Double-click to zoom the image. Click to see the requests up to it.',
  screenshotForSSelectToView: 'Screenshot at {PH1}. Select it to see the requests up to it.',
  screenshot: 'Screenshot',
  previousFrame: 'Previous frame',
  nextFrame: 'Next frame',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/FilmStripView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The frame's time in milliseconds, on the trace's clock. */
export interface EventTypes {
  FrameSelected: number;
  FrameEnter: number;
  FrameExit: number;
}

/**
 * Trace events count in microseconds: 20000 with a zero time of 5000 is labelled 15 ms.
 */
function labelOf({zeroTime}: FilmStrip.Data, {screenshotEvent}: FilmStrip.Frame): string {
  return millisToString((screenshotEvent.ts - zeroTime) / 1000);
}

/** The screenshots of a recording in a row. */
export class FilmStripView extends eventMixin<EventTypes, typeof HBox>(HBox) {
  readonly #statusLabel: HTMLElement;
  #filmStrip: FilmStrip.Data | null = null;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('film-strip-view');
    this.#statusLabel = this.contentElement.createChild('div', 'gray-info-message');
  }

  static setImageData(image: HTMLImageElement, dataUri: string | null): void {
    if (dataUri) {
      image.src = dataUri;
    }
  }

  setModel(filmStrip: FilmStrip.Data): void {
    // Takes the old frames away first, as update changes nothing for an empty strip; the status
    // text is then what remains in view.
    this.reset();
    this.#filmStrip = filmStrip;
    this.update();
  }

  /** Shown while there are no frames. */
  setStatusText(text: string): void {
    this.#statusLabel.textContent = text;
  }

  reset(): void {
    this.#filmStrip = null;
    // The label is out of the document while frames are shown, so it is put back here.
    this.contentElement.replaceChildren(this.#statusLabel);
  }

  update(): void {
    const strip = this.#filmStrip;
    if (strip?.frames.length) {
      this.contentElement.replaceChildren(...strip.frames.map(frame => this.#createFrameElement(strip, frame)));
    }
  }

  #createFrameElement(strip: FilmStrip.Data, frame: FilmStrip.Frame): HTMLElement {
    const time = frame.screenshotEvent.ts / 1000;
    const label = labelOf(strip, frame);
    const button = document.createElement('button');
    button.className = 'frame';
    button.title = i18nString(UIStrings.doubleclickToZoomImageClickTo);
    ARIAUtils.setLabel(button, i18nString(UIStrings.screenshotForSSelectToView, {PH1: label}));
    button.setAttribute('jslog', `${VisualLogging.preview('film-strip').track({click: true, dblclick: true})}`);
    button.createChild('div', 'time').textContent = label;
    const image = button.createChild('div', 'thumbnail').createChild('img') as HTMLImageElement;
    image.alt = i18nString(UIStrings.screenshot);
    FilmStripView.setImageData(image, screenshotImageDataUri(frame.screenshotEvent));

    const relay = (type: string, name: keyof EventTypes): void =>
      button.addEventListener(type, () => this.dispatchEventToListeners(name, time));
    // The mouse goes down before a double click is complete, so the frame is selected by the time
    // its dialog opens.
    relay('mousedown', 'FrameSelected');
    relay('mouseenter', 'FrameEnter');
    // Focus counts as entering, so that the keyboard leads to the same events as the mouse.
    relay('focusin', 'FrameEnter');
    relay('mouseleave', 'FrameExit');
    relay('focusout', 'FrameExit');
    // A click without a count comes from the keyboard.
    button.addEventListener('click', ({detail}) => detail || this.dispatchEventToListeners('FrameSelected', time));
    // The dialog looks frames up by position, so index has to be the frame's place in
    // strip.frames.
    button.addEventListener('dblclick', () => Dialog.fromFilmStrip(strip, frame.index));
    return button;
  }
}

/** One screenshot at full size, with steps to its neighbours. */
export class Dialog {
  readonly #strip: FilmStrip.Data;
  readonly #dialog = new ModalDialog(i18nString(UIStrings.screenshot));
  readonly #image: HTMLImageElement;
  readonly #timeLabel: HTMLElement;
  #index = 0;

  private constructor(strip: FilmStrip.Data, index: number) {
    this.#strip = strip;
    const root = createShadowRootWithCoreStyles(this.#dialog.contentElement, {cssFile: styles});
    const widget = root.createChild('div', 'film-strip-dialog');
    // Makes the box focusable, so that it can be the default focus below and the keys work at
    // once.
    widget.tabIndex = 0;
    widget.addEventListener('keydown', event => this.#onKeyDown(event));
    this.#image = widget.createChild('div', 'image-box').createChild('img') as HTMLImageElement;
    this.#image.alt = i18nString(UIStrings.screenshot);
    this.#image.dataset.filmStripDialogImg = '';
    // The size is known only once a picture has loaded, which happens anew after a step.
    this.#image.addEventListener('load', () => this.#dialog.positionContent());

    const controls = widget.createChild('div', 'controls');
    // The index is read at the click, not when the button is made.
    const step = (text: string, title: string, offset: number): HTMLElement =>
      createTextButton(text, () => this.#show(this.#index + offset), {title: i18nString(title)});
    controls.append(step('◀', UIStrings.previousFrame, -1));
    this.#timeLabel = controls.createChild('div', 'time');
    controls.append(step('▶', UIStrings.nextFrame, 1));

    // Has to come after the image and the label are created, since it fills both.
    this.#show(index);
    this.#dialog.setSizeBehavior('MeasureContent');
    this.#dialog.setDefaultFocusedElement(widget);
    this.#dialog.show();
  }

  static fromFilmStrip(filmStrip: FilmStrip.Data, index: number): Dialog {
    return new Dialog(filmStrip, index);
  }

  hide(): void {
    this.#dialog.hide();
  }

  #onKeyDown({key, metaKey}: KeyboardEvent): void {
    // Infinity leads to the first or last frame, because #show limits the index. On a Mac, an
    // arrow with the Command key goes all the way too.
    const distance = key === 'Home' || key === 'End' || (metaKey && isMac()) ? Infinity : 1;
    if (key === 'ArrowLeft' || key === 'Home') {
      this.#show(this.#index - distance);
    } else if (key === 'ArrowRight' || key === 'End') {
      this.#show(this.#index + distance);
    }
  }

  #show(index: number): void {
    // Needs at least one frame: for an empty strip the upper limit is -1, and no frame is found.
    // At the last of three frames, 2 + 1 stays 2.
    this.#index = clamp(index, 0, this.#strip.frames.length - 1);
    const frame = this.#strip.frames[this.#index];
    this.#timeLabel.textContent = labelOf(this.#strip, frame);
    this.#image.dataset.frameIndex = String(this.#index);
    FilmStripView.setImageData(this.#image, screenshotImageDataUri(frame.screenshotEvent));
  }
}

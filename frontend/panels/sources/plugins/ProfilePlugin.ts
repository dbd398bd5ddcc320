import {type Extension, RangeSet} from '@codemirror/state';
import {EditorView, GutterMarker} from '@codemirror/view';
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {MarkerGutter} from './MarkerGutter.ts';
import {Plugin, type PluginHost} from './Plugin.ts';

const UIStrings = {
  ms: 'ms',
  mb: 'MB',
  kb: 'kB',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/ProfilePlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A number on a background whose strength grows with the value. */
abstract class LineProfileMarker extends GutterMarker {
  readonly value: number;

  constructor(value: number) {
    super();
    this.value = value;
  }

  /**
   * Lets CodeMirror keep the element of a line whose value is unchanged.
   */
  override eq(other: LineProfileMarker): boolean {
    return this.value === other.value;
  }

  protected render(figure: string, unit: string, hsl: string, weight: number): HTMLElement {
    const element = document.createElement('div');
    element.className = 'cm-profileMarker';
    element.textContent = figure;
    element.createChild('span', 'cm-units').textContent = i18nString(unit);
    // The scale is logarithmic, so that small and large values both stay distinguishable. With
    // weight 10, a value of 1 gives log10(11) / 5 = 0.208 and 100 gives log10(1001) / 5 = 0.6,
    // which counts as strong. Zero would be invisible and gets 0.02.
    const opacity = clamp(Math.log10(1 + weight * this.value) / 5, 0.02, 1);
    element.style.backgroundColor = `hsla(${hsl}, ${opacity.toFixed(3)})`;
    // A strong colour is bright in the dark theme, too.
    element.classList.toggle('cm-strong', opacity > 0.5);
    return element;
  }
}

export class MemoryLineProfileMarker extends LineProfileMarker {
  override toDOM(): HTMLElement {
    // The units are decimal: 345600 bytes are shown as 346 kB, 1500000 as 1.5 MB, and 25400000 as
    // 25 MB, since the decimal is dropped from 20 MB on.
    const megabytes = this.value / 1e6;
    const figure = megabytes < 1 ? (this.value / 1e3).toFixed(0) : megabytes.toFixed(megabytes < 20 ? 1 : 0);
    return this.render(figure, megabytes < 1 ? UIStrings.kb : UIStrings.mb, '217, 100%, 70%', 0.002);
  }
}

export class PerformanceLineProfileMarker extends LineProfileMarker {
  override toDOM(): HTMLElement {
    return this.render(this.value.toFixed(1), UIStrings.ms, '44, 100%, 50%', 10);
  }
}

const theme = EditorView.baseTheme({
  '.cm-profileMarker': {minWidth: '60px', padding: '0 4px', textAlign: 'right', color: 'var(--sys-color-on-surface)'},
  '.cm-profileMarker.cm-strong': {color: 'var(--ref-palette-neutral0)'},
  '.cm-profileMarker .cm-units': {marginLeft: '3px', fontSize: '75%'},
});

/** Shows beside each line what a profiler has attributed to it. */
abstract class LineProfilePlugin extends Plugin {
  /**
   * Subclasses set this in a field, which is initialized after the base constructor has run, so
   * that constructor can't read it.
   */
  protected abstract readonly decorationType: string;
  readonly #host: PluginHost;
  readonly #gutter = new MarkerGutter({class: 'cm-profileGutter'}, theme);

  constructor(uiSourceCode: UISourceCode, host: PluginHost) {
    super(uiSourceCode);
    this.#host = host;
  }

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return uiSourceCode.contentType().hasScripts();
  }

  protected abstract createMarker(value: number): GutterMarker;

  override editorExtension(): Extension {
    return this.#gutter.extension();
  }

  override editorInitialized(editor: TextEditor): void {
    // Shows data that was already there before the editor.
    this.decorationChanged(this.decorationType, editor);
  }

  override decorationChanged(type: string, editor: TextEditor): void {
    if (type !== this.decorationType) {
      return;
    }
    const {doc} = editor.state;
    // The data counts lines from 1, in the original text. Pretty printing may put several of those on one line.
    const byLine = new Map<number, number>();
    for (const [line, value] of (this.uiSourceCode.getDecorationData(type) as Map<number, number> | undefined) ?? []) {
      const editorLine = this.#host.uiLocationToEditorLocation(line - 1, 0).lineNumber + 1;
      // doc.line throws for a line outside the document, so such entries are dropped.
      if (editorLine >= 1 && editorLine <= doc.lines) {
        byLine.set(editorLine, (byLine.get(editorLine) ?? 0) + value);
      }
    }
    const markers = [...byLine].map(([line, value]) => this.createMarker(value).range(doc.line(line).from));
    // The map keeps the order of the data, which need not be that of the editor's lines, so
    // RangeSet is told to sort. Without data the set is empty and the gutter goes away.
    this.#gutter.show(editor, RangeSet.of(markers, true));
  }
}

export class MemoryLineProfilePlugin extends LineProfilePlugin {
  protected readonly decorationType = 'memory';

  protected createMarker(bytes: number): GutterMarker {
    return new MemoryLineProfileMarker(bytes);
  }
}

export class PerformanceLineProfilePlugin extends LineProfilePlugin {
  protected readonly decorationType = 'performance';

  protected createMarker(milliseconds: number): GutterMarker {
    return new PerformanceLineProfileMarker(milliseconds);
  }
}

/*
 * Asks for one address in a dialog. A static factory picks the label, and both Enter and the
 * button end in the same local function, which closes the dialog and passes on the trimmed text.
 * The widget creates its own `Dialog`, and nothing appears until `show` is called.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createInput, createLabel, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import styles from './addSourceMapURLDialog.css?inline';

const UIStrings = {
  sourceMapUrl: 'Source map URL: ',
  debugInfoUrl: 'DWARF symbols URL: ',
  add: 'Add',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/AddSourceMapURLDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Gets the typed text, which may be empty. */
type Callback = (url: string) => void;

/** Asks for the address of a source map or of debug symbols. */
export class AddDebugInfoURLDialog extends HBox {
  readonly #dialog: Dialog;

  private constructor(label: string, jslogContext: string, callback: Callback) {
    super(true);
    this.registerRequiredCSS(styles);
    const input = createInput('add-source-map', 'text', 'url');
    // Uses `#dialog`, which is assigned further down. That works because this runs only on a key
    // or a click, after the constructor.
    const apply = () => {
      this.#dialog.hide();
      callback(input.value.trim());
    };
    input.addEventListener('keydown', event => {
      // Enter during composition confirms the input method's text and must not submit.
      if (event.key === 'Enter' && !event.isComposing) {
        event.consume(true);
        apply();
      }
    });
    const button = createTextButton(i18nString(UIStrings.add), apply, {jslogContext: 'add', variant: 'primary'});
    this.contentElement.append(createLabel(label, '', input), input, button);

    this.#dialog = new Dialog(label, jslogContext);
    this.#dialog.setSizeBehavior('MeasureContent');
    this.#dialog.setDefaultFocusedElement(input);
  }

  static createAddSourceMapURLDialog(callback: Callback): AddDebugInfoURLDialog {
    return new AddDebugInfoURLDialog(i18nString(UIStrings.sourceMapUrl), 'add-source-map-url', callback);
  }

  static createAddDWARFSymbolsURLDialog(callback: Callback): AddDebugInfoURLDialog {
    return new AddDebugInfoURLDialog(i18nString(UIStrings.debugInfoUrl), 'add-debug-info-url', callback);
  }

  override show(): void {
    // The content goes in first, so that the dialog has something to measure and an input to
    // focus.
    super.show(this.#dialog.contentElement);
    this.#dialog.show();
  }
}

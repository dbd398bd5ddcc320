/*
 * Connects one script file's editor with the debugger. The constructor builds the parts, the host
 * then takes `editorExtension`, and `editorInitialized` hands over the text editor, before which
 * nothing can be drawn. From then on a newly selected call frame is turned into a live location,
 * and its updates go through #setExecutionLocation. That method moves the highlight and passes the
 * frame, or null if it stands elsewhere, to the inline values and the click targets. A map from
 * files to plugins lets other code reach the plugin of an open file.
 */
import {type Extension, Prec} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ResourceType} from '#core/common/resources/ResourceType.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {type BreakpointLocation, BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {isMinified} from '#models/text_utils/TextUtils.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {
  clearHighlightedPosition,
  positionHighlighter,
  setHighlightedPosition,
} from '#ui/components/text_editor/ExecutionPositionHighlighter.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {addNonBreakableLines} from '#ui/legacy/components/source_frame/breakableLines.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Plugin, type PluginHost} from '../../plugins/Plugin.ts';
import {BreakpointCommands} from './BreakpointCommands.ts';
import {BreakpointMarkers} from './BreakpointMarkers.ts';
import {ContinueToLocations} from './ContinueToLocations.ts';
import {DebuggerInfobars} from './DebuggerInfobars.ts';
import {debuggerTheme} from './debuggerTheme.ts';
import {InlineValues} from './InlineValues.ts';
import {ScriptEditor} from './ScriptEditor.ts';
import {ScriptFiles} from './ScriptFiles.ts';
import {ValuePopover} from './ValuePopover.ts';

/**
 * The latest plugin created for a file takes its entry. `dispose` must delete the entry, or the
 * map would keep the plugin alive.
 */
const pluginForUISourceCode = new Map<UISourceCode, DebuggerPlugin>();

/** Adds the debugger to the editor of a script. It creates the parts and tells them about the selected call frame. */
export class DebuggerPlugin extends Plugin {
  readonly #editor: ScriptEditor;
  readonly #scriptFiles: ScriptFiles;
  readonly #infobars: DebuggerInfobars;
  readonly #markers: BreakpointMarkers;
  readonly #commands: BreakpointCommands;
  readonly #inlineValues: InlineValues;
  readonly #popover: ValuePopover;
  readonly #continueTo: ContinueToLocations;
  readonly #locationPool = new LiveLocationPool();
  readonly #listeners: EventDescriptor[];
  /** Where the selected call frame stands, if that is in this file. */
  #executionLocation: UILocation | null = null;
  #isUsageRecorded = false;

  constructor(file: UISourceCode, host: PluginHost) {
    super(file);
    pluginForUISourceCode.set(file, this);
    const editor = new ScriptEditor(file, host);
    this.#editor = editor;
    this.#scriptFiles = new ScriptFiles(file);
    this.#infobars = new DebuggerInfobars(editor, this.#scriptFiles);
    // Markers and commands need each other. These callbacks read `this.#commands` on a click, long
    // after the assignment below, so the markers can be built first. Passing the method itself
    // would fail here, because the field is still unset.
    this.#markers = new BreakpointMarkers(editor, {
      onClick: (...click) => this.#commands.onInlineMarkerClick(...click),
      onContextMenu: (...click) => this.#commands.onInlineMarkerContextMenu(...click),
    });
    this.#commands = new BreakpointCommands(editor, this.#markers, {
      executionLocation: () => this.#executionLocation,
      recordFileDebugged: () => this.#recordFileDebugged(),
      explainMutedBreakpoints: () => this.#infobars.explainMutedBreakpoints(),
    });
    this.#inlineValues = new InlineValues(editor);
    this.#popover = new ValuePopover(editor);
    this.#continueTo = new ContinueToLocations(editor, this.#popover);

    this.#listeners = [file.addEventListener('WorkingCopyCommitted', () => host.updateLastModificationTime())];
    // A frame can be selected before the text editor exists. #followCallFrame then finds no editor
    // and clears the location, and `editorInitialized` calls it again.
    Context.instance().addFlavorChangeListener(CallFrame, this.#followCallFrame, this);
    TargetManager.instance().addModelListener(DebuggerModel, 'VariableValueChanged', this.#updateInlineValues, this);
  }

  static override accepts(file: UISourceCode): boolean {
    return file.contentType().hasScripts();
  }

  /** The plugin of the file's open editor, which may be the editor of another target's copy. */
  static forFile(file: UISourceCode): DebuggerPlugin | undefined {
    return (
      pluginForUISourceCode.get(file) ??
      [...pluginForUISourceCode].find(([other]) => other.canonicalScriptId() === file.canonicalScriptId())?.[1]
    );
  }

  override editorExtension(): Extension {
    const isAnonymous = this.uiSourceCode.project().type() === 'debugger';
    // Parts of equal precedence rank in the order of this list. The execution line is put at the
    // lowest level, below the others' ordinary decorations.
    return [
      this.#popover.extension,
      this.#continueTo.extension,
      this.#commands.extension,
      this.#markers.extension,
      Prec.lowest(positionHighlighter('cm-executionLine', 'cm-executionToken')),
      this.#inlineValues.extension,
      debuggerTheme,
      isAnonymous ? EditorView.editorAttributes.of({class: 'source-frame-debugger-script'}) : [],
    ];
  }

  override editorInitialized(textEditor: TextEditor): void {
    // Has to come first, since the calls below read the editor's state or dispatch to it.
    this.#editor.textEditor = textEditor;
    this.#markUnmappedLines().catch(error => console.error(error));
    this.#infobars.attach();
    this.#markers.start();
    this.#followCallFrame();
    this.#popover.install(textEditor);
  }

  override willHide(): void {
    this.#popover.hide();
  }

  override populateLineGutterContextMenu(menu: ContextMenu, lineNumber: number): void {
    this.#commands.populateGutterMenu(menu, lineNumber);
  }

  override populateTextAreaContextMenu(menu: ContextMenu): void {
    this.#scriptFiles.populateMenu(menu);
  }

  editBreakpointLocation(location: BreakpointLocation): void {
    this.#commands.editBreakpointLocation(location);
  }

  override dispose(): void {
    // A newer plugin for the same file may have taken the entry, which must then stay.
    if (pluginForUISourceCode.get(this.uiSourceCode) === this) {
      pluginForUISourceCode.delete(this.uiSourceCode);
    }
    removeEventListeners(this.#listeners);
    Context.instance().removeFlavorChangeListener(CallFrame, this.#followCallFrame, this);
    TargetManager.instance().removeModelListener(DebuggerModel, 'VariableValueChanged', this.#updateInlineValues, this);
    // Disposes the live location, so an update that is still waiting stops at its `isDisposed`
    // check and can't set a location again after this.
    this.#locationPool.disposeAll();
    this.#setExecutionLocation(null);
    for (const part of [this.#popover, this.#commands, this.#markers, this.#infobars]) {
      part.dispose();
    }
    // Comes last, because clearing the highlight and closing the infobars still dispatch to the
    // editor.
    this.#editor.textEditor = null;
  }

  async #markUnmappedLines(): Promise<void> {
    const mapped = await DebuggerWorkspaceBinding.instance().getMappedLines(this.uiSourceCode);
    const doc = this.#editor.state?.doc;
    // Without a set of mapped lines, every line stays open to breakpoints.
    if (!mapped || !doc) {
      return;
    }
    const offsets = [];
    for (let number = 1; number <= doc.lines; number++) {
      const line = doc.line(number);
      // The editor counts lines from 1 and may show the text in another layout than the file.
      // `positionIn` gives the file's line number, which is what the set contains, while the
      // effect takes the editor's offset of the line start.
      if (!mapped.has(this.#editor.positionIn(line, 0).lineNumber)) {
        offsets.push(line.from);
      }
    }
    this.#editor.dispatch(addNonBreakableLines.of(offsets));
  }

  // ---- The execution line

  #followCallFrame(): void {
    this.#locationPool.disposeAll();
    const frame = Context.instance().flavor(CallFrame);
    if (!frame || !this.#editor.textEditor) {
      this.#setExecutionLocation(null);
      return;
    }
    const file = this.uiSourceCode;
    // May run more than once for a frame, as a live location reports again when its mapping
    // changes.
    const update = async (liveLocation: LiveLocation) => {
      const location = await liveLocation.uiLocation();
      const isHere = location !== null && this.#editor.shows(location);
      const {edits} = BreakpointManager.instance();
      if (isHere && file.isDirty() && !edits.isEdited(file)) {
        // `findEdits` would wait for the script's file, which waits for this update when it has just been edited.
        await edits.compare(file, file.content());
      }
      // During the waits another frame may have been selected or the plugin disposed. Without this
      // check, a late answer would overwrite the newer location.
      if (liveLocation.isDisposed()) {
        return;
      }
      this.#setExecutionLocation(isHere ? location : null);
      if (isHere) {
        this.#infobars.showMissingDebugInfo(frame.missingDebugInfoDetails);
        this.#recordFileDebugged();
      }
    };
    void DebuggerWorkspaceBinding.instance().createCallFrameLiveLocation(frame.location(), update, this.#locationPool);
  }

  #setExecutionLocation(location: UILocation | null): void {
    // Compares objects, not positions. A repeated null ends here, but an equal position in a new
    // object goes on, so the parts below learn of the new frame.
    if (location === this.#executionLocation) {
      return;
    }
    // Has to be set before the calls below, because #frameInFile reads it to decide between the
    // frame and null.
    this.#executionLocation = location;
    this.#editor.dispatch(
      location ? setHighlightedPosition.of(this.#editor.offsetOfRunning(location)) : clearHighlightedPosition.of(),
    );
    this.#popover.hide();
    this.#updateInlineValues();
    this.#continueTo.setCallFrame(this.#frameInFile());
  }

  #frameInFile(): CallFrame | null {
    return this.#executionLocation && Context.instance().flavor(CallFrame);
  }

  #updateInlineValues(): void {
    void this.#inlineValues.show(this.#frameInFile());
  }

  #recordFileDebugged(): void {
    // Counts a file once for each plugin, however often the debugger pauses in it or the commands
    // report it.
    if (this.#isUsageRecorded) {
      return;
    }
    this.#isUsageRecorded = true;
    const file = this.uiSourceCode;
    const url = file.url();
    userMetrics.sourcesPanelFileDebugged(
      ResourceType.mediaTypeForMetrics(
        ResourceType.mimeFromURL(url) ?? '',
        file.contentType().isFromSourceMap(),
        isMinified(file.content()),
        url.startsWith('snippet://'),
        url.startsWith('debugger://'),
      ),
    );
  }
}

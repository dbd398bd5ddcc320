/*
 * Keeps snippets as entries of a setting, offers them to the workspace as files, and runs them.
 * SnippetFileSystem addresses a snippet by its name, which is encoded to form the path and decoded
 * again in each call. Changes go through the shared list, where a snippet is looked up anew each
 * time, because another window may have altered the list. evaluateScriptSnippet starts from a file
 * of that system, brings its text up to date and saves it, then evaluates it and reports to the
 * Console.
 */
import {Console} from '#core/common/events/Console.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {SharedList} from '#core/common/settings/SharedList.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {ConsoleModel, RuntimeModel} from '#core/sdk/ids.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {FileSystem} from '#models/persistence/FileSystem.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {PlatformFileSystem, type SaveResult} from '#models/persistence/PlatformFileSystem.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

const UIStrings = {
  scriptSnippet: 'Script snippet #{PH1}',
  linkedTo: 'Linked to {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/snippets/ScriptSnippetFileSystem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Snippet {
  name: string;
  content: string;
}

const {rawPathToEncodedPathString: encodeName} = ParsedURL;
/**
 * Expects a path with a leading slash, which is cut off: '/a%20b' gives 'a b'. The paths that
 * initialFilePaths and createFile return have no such slash.
 */
const nameOf = (path: string): string => ParsedURL.encodedPathToRawPathString(path.slice(1));

const indexOf = (snippets: readonly Snippet[], name: string): number =>
  snippets.findIndex(snippet => snippet.name === name);

/** The user's small scripts, kept in a setting and shown as the files of a folder. */
export class SnippetFileSystem extends PlatformFileSystem {
  readonly #lastIdentifier = Settings.instance().createSetting('script-snippets-last-identifier', 0);
  readonly #snippets = new SharedList<Snippet>(
    Settings.instance().createListSetting('script-snippets', {name: 'string', content: 'string'}),
  );

  constructor() {
    super('snippet://', 'snippets', false);
  }

  /** Returns false if there is no such snippet. */
  #change(name: string, change: Partial<Snippet>): Promise<boolean> {
    return this.#snippets.change(snippets => {
      const index = indexOf(snippets, name);
      if (index < 0) {
        return false;
      }
      // Puts a new object in place of the old one, with the fields that aren't in the change
      // carried over.
      snippets[index] = {...snippets[index], ...change};
      return true;
    });
  }

  override initialFilePaths(): string[] {
    return this.#snippets.get().map(({name}) => encodeName(name));
  }

  override createFile(): Promise<string> {
    return this.#snippets.change(snippets => {
      let name: string;
      // The number goes up at least once and skips names that are in use. If the last one was 3
      // and a snippet is already called 'Script snippet #4', the new one gets 5. Numbers of
      // deleted snippets aren't used again.
      do {
        this.#lastIdentifier.set(this.#lastIdentifier.get() + 1);
        name = i18nString(UIStrings.scriptSnippet, {PH1: this.#lastIdentifier.get()});
      } while (indexOf(snippets, name) >= 0);
      snippets.push({name, content: ''});
      return encodeName(name);
    });
  }

  override deleteFile(path: string): Promise<boolean> {
    return this.#snippets.change(snippets => {
      const index = indexOf(snippets, nameOf(path));
      // The check of the index matters: splice(-1, 1) would delete the last snippet when the name
      // isn't found.
      return index >= 0 && snippets.splice(index, 1).length > 0;
    });
  }

  override async requestFileContent(path: string): Promise<ContentDataOrError> {
    const snippets = await this.#snippets.latest();
    // An unknown name gives index -1, hence undefined, and leads to the error below.
    const snippet = snippets[indexOf(snippets, nameOf(path))];
    return snippet
      ? new ContentData(snippet.content, false, 'text/javascript')
      : {error: `A snippet with name '${nameOf(path)}' was not found`};
  }

  override async setFileContent(
    path: string,
    content: string,
    _isBase64?: boolean,
    known?: ContentData,
  ): Promise<SaveResult> {
    const name = nameOf(path);
    let stored: string | undefined;
    const result = await this.#snippets.change((snippets): SaveResult => {
      const index = indexOf(snippets, name);
      if (index < 0) {
        return 'failed';
      }
      stored = snippets[index].content;
      // With known given, the stored text must be either that one or the new one. If known is 'a'
      // and the new text 'b', a stored 'c' is outdated and stays as it is, while a stored 'b' is
      // no conflict. Without known, the text is overwritten unchecked.
      if (known && ![known.text, content].includes(stored)) {
        return 'outdated';
      }
      snippets[index] = {name, content};
      return 'saved';
    });
    if (result === 'saved' && this.#snippets.setting.isAheadOfStorage) {
      // The new text is too large for the browser's storage. Go back to the one that is still stored.
      await this.#change(name, {content: stored});
      return 'failed';
    }
    return result;
  }

  override renameFile(path: string, newName: string, callback: (success: boolean, actualName?: string) => void): void {
    const name = newName.trim();
    // A slash would turn the name into a folder and a file.
    if (!name || name.includes('/') || indexOf(this.#snippets.get(), name) >= 0) {
      callback(false);
      return;
    }
    // A refusal above calls back before the method returns; this path does so later, once the list
    // has been changed. The name is passed along because trimming may have made it differ from
    // what was typed.
    void this.#change(nameOf(path), {name}).then(renamed => (renamed ? callback(true, name) : callback(false)));
  }

  override async searchInPath(query: string): Promise<string[]> {
    // One pattern serves all snippets, so it must not have the g flag: test would then start in
    // the next text where it had stopped in the last one.
    const pattern = createPlainTextSearchRegex(query, 'i');
    const snippets = await this.#snippets.latest();
    // The slash added here is the one that nameOf cuts off.
    return snippets.filter(({content}) => pattern.test(content)).map(({name}) => `${this.path()}/${encodeName(name)}`);
  }

  override mimeFromPath(): string {
    return 'text/javascript';
  }

  override contentType(): ResourceType {
    return resourceTypes.Script;
  }

  override tooltipForURL(url: string): string {
    // Cuts off the path of the file system and shows the rest decoded.
    return i18nString(UIStrings.linkedTo, {PH1: ParsedURL.encodedPathToRawPathString(url.slice(this.path().length))});
  }

  override supportsAutomapping(): boolean {
    return true;
  }
}

export function isSnippetsUISourceCode(uiSourceCode: UISourceCode): boolean {
  return uiSourceCode.url().startsWith('snippet:');
}

export function isSnippetsProject(project: Project): boolean {
  return project instanceof FileSystem && project.fileSystem().type() === 'snippets';
}

export function findSnippetsProject(): Project {
  // The snippets file system must have been added to the workspace before this is called;
  // otherwise it throws.
  const project = WorkspaceImpl.instance().projectsForType('filesystem').find(isSnippetsProject);
  if (!project) {
    throw new Error('Unable to find workspace project for the snippets file system');
  }
  return project;
}

/** A snippet may be run while its target is still connecting and hasn't reported any context. */
async function selectedContext(): Promise<ExecutionContext | null> {
  const selection = Context.instance();
  // The context is read again after the wait, since it may have been selected in the meantime.
  // Null is left if the target has no RuntimeModel or still has no context.
  if (!selection.flavor(ExecutionContext)) {
    await selection.flavor(Target)?.model(RuntimeModel)?.whenEnabled;
  }
  return selection.flavor(ExecutionContext);
}

/** Saves the snippet and runs it in the selected context. Its result or exception goes to the Console. */
export async function evaluateScriptSnippet(uiSourceCode: UISourceCode): Promise<void> {
  // Becomes false for other files and null without a context; both end the run without a message.
  const context = isSnippetsUISourceCode(uiSourceCode) && (await selectedContext());
  if (!context) {
    return;
  }
  const {runtimeModel} = context;
  const consoleModel = context.target().model(ConsoleModel);
  // The content has to be loaded before it can be compared with what is stored.
  await uiSourceCode.requestContentData();
  // Another window may have saved a newer text.
  await uiSourceCode.checkContentUpdated();
  // Makes unsaved edits the saved text, so that the breakpoints below are adjusted to the same
  // text that is run.
  uiSourceCode.commitWorkingCopy();
  // Before the run, so that the focus doesn't move to the Console when the user already does something else.
  await Console.instance().showPromise();
  // The run must not overtake the breakpoints, which move with the edits.
  const loadedFile = PersistenceImpl.instance().network(uiSourceCode);
  await BreakpointManager.instance().adoptSavedText(loadedFile ?? uiSourceCode);

  const url = uiSourceCode.url();
  const result = await context.evaluate(
    {
      expression: `${uiSourceCode.workingCopy()}\n//# sourceURL=${url}`,
      objectGroup: 'console',
      silent: false,
      includeCommandLineAPI: true,
      returnByValue: false,
      generatePreview: true,
      replMode: true,
    },
    true,
    true,
  );
  // The evaluation itself failed, so there is neither a value nor an exception to show.
  if ('error' in result) {
    return;
  }
  if (result.exceptionDetails) {
    consoleModel?.addMessage(
      ConsoleMessage.fromException(runtimeModel, result.exceptionDetails, undefined, undefined, url),
    );
    return;
  }
  // Earlier runs, which may have had another text, have scripts of their own.
  const [script] = context.debuggerModel.scriptsForSourceURL(url);
  // The message carries the id of the script, so without a script no result is shown.
  if (script) {
    consoleModel?.addMessage(
      new ConsoleMessage(runtimeModel, 'javascript', 'info', '', {
        type: 'result',
        url,
        parameters: [result.object],
        executionContextId: context.id,
        scriptId: script.scriptId,
      }),
    );
  }
}

/*
 * Keeps one project per target and records which scripts each of its source files belongs to.
 * Scripts can share a file: the first one creates it, later ones are only recorded, and it leaves
 * the project with its last script.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {NetworkProject} from './NetworkProject.ts';
import {addAuthoredFile} from './sourceMapFiles.ts';

/** The source files that language plugins provide for the scripts of one target. */
export class LanguagePluginModelInfo {
  readonly project: ContentProviderBasedProject;
  readonly uiSourceCodeToScripts = new Multimap<UISourceCode, Script>();

  constructor(target: Target, workspace: WorkspaceImpl) {
    this.project = NetworkProject.create(workspace, `language_plugins::${target.id()}`, 'network', target);
  }

  addSourceFiles(script: Script, urls: readonly string[]): void {
    for (const url of urls) {
      const existing = this.project.uiSourceCodeForURL(url);
      const file = existing ?? this.project.createUISourceCode(url, resourceTypes.SourceMapScript);
      this.uiSourceCodeToScripts.set(file, script);
      if (!existing) {
        // Comes before the file is added to the project, because this call dispatches no event.
        // Only the script that creates the file sets its frame.
        NetworkProject.setInitialFrameAttribution(file, script.frameId);
        addAuthoredFile(this.project, file, null, script.createPageResourceLoadInitiator());
      }
    }
  }

  removeScript(script: Script): void {
    for (const file of this.uiSourceCodeToScripts.keysArray()) {
      this.uiSourceCodeToScripts.delete(file, script);
      // With scripts A and B on one file, removing A keeps the file, and removing B then takes it
      // out of the project.
      if (!this.uiSourceCodeToScripts.has(file)) {
        this.project.removeUISourceCode(file.url());
      }
    }
  }

  dispose(): void {
    this.project.dispose();
  }
}

/*
 * Adds the persistence layer to a set of bindings and takes it down again after each test. The
 * managers are global instances made anew by each call, around the one workspace that the bindings
 * bring along. Importing the module is enough to register the cleanup.
 */
import {afterEach} from 'vitest';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {SnippetFileSystem} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {createBindings} from './bindings.ts';

/** As `createBindings`, with folders, snippets and overrides on top. */
export function createPersistence(bindings = createBindings()) {
  const {workspace, breakpointManager} = bindings;
  const fileSystemManager = IsolatedFileSystemManager.instance({forceNew: true});
  // Constructed for its effect alone; nothing here keeps the binding.
  new FileSystemWorkspaceBinding(fileSystemManager, workspace);
  const snippets = new SnippetFileSystem();
  fileSystemManager.addPlatformFileSystem(snippets.path(), snippets);
  // Shares the workspace with the binding above and the overrides below, so all three see the same
  // files.
  const persistence = PersistenceImpl.instance({forceNew: true, workspace, breakpointManager});
  const overrides = NetworkPersistenceManager.instance({forceNew: true, workspace});
  return {...bindings, fileSystemManager, persistence, overrides};
}

afterEach(() => {
  IsolatedFileSystemManager.removeInstance();
  PersistenceImpl.removeInstance();
  NetworkPersistenceManager.removeInstance();
});

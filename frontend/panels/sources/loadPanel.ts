import type {ContextType} from '#ui/legacy/actions/Context.ts';

type PanelModule = typeof import('./SourcesPanel.ts');

let panelModule: PanelModule | undefined;

export async function loadPanelModule(): Promise<PanelModule> {
  panelModule ??= await import('./SourcesPanel.ts');
  return panelModule;
}

/** Context types for a registration. They load nothing: until the panel is loaded, the list is empty. */
export function panelFlavor(name: keyof PanelModule['flavorTypes']): () => ContextType[] {
  return () => (panelModule ? [panelModule.flavorTypes[name]] : []);
}

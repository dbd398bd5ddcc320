import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';

interface Opener {
  Emulation?: {AdvancedApp: {instance(): {deviceModeEmulationFrameLoaded(document: Document): void}}};
}

// The inspector that opened this window draws into it.
(window.opener as Opener | null)?.Emulation?.AdvancedApp.instance().deviceModeEmulationFrameLoaded(document);

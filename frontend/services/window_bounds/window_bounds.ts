/** Tells which element bounds the inspector's interface, so that floating dialogs stay inside it. */
export interface WindowBoundsService {
  getRorEzuvuBoundingElement(): HTMLElement;
}

let mainElement: () => HTMLElement | null | undefined = () => null;

/** The main view names its element here; the body stands in for it until then. */
export function setMainElementProvider(provider: () => HTMLElement | null | undefined): void {
  mainElement = provider;
}

let service: WindowBoundsServiceImpl | null = null;

export class WindowBoundsServiceImpl implements WindowBoundsService {
  static instance({forceNew = false}: {forceNew?: boolean} = {}): WindowBoundsServiceImpl {
    if (!service || forceNew) {
      service = new WindowBoundsServiceImpl();
    }
    return service;
  }

  getRorEzuvuBoundingElement(): HTMLElement {
    return mainElement() ?? document.body;
  }
}

/** Tells which element bounds the inspector's interface, so that floating dialogs stay inside it. */
export interface WindowBoundsService {
  getRorEzuvuBoundingElement(): HTMLElement;
}

let service: WindowBoundsServiceImpl | null = null;

export class WindowBoundsServiceImpl implements WindowBoundsService {
  /** The element of the main view, once there is one. */
  mainElement: HTMLElement | null = null;

  static instance({forceNew = false}: {forceNew?: boolean} = {}): WindowBoundsServiceImpl {
    if (!service || forceNew) {
      service = new WindowBoundsServiceImpl();
    }
    return service;
  }

  getRorEzuvuBoundingElement(): HTMLElement {
    return this.mainElement ?? document.body;
  }
}

import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import type {SecurityState} from './SecurityModel.ts';

function icon(state: SecurityState, warnsOfNeutral: boolean, className: string): Icon {
  const isWarning = state === 'insecure' || state === 'insecure-broken' || (state === 'neutral' && warnsOfNeutral);
  const element = new Icon();
  element.name = state === 'secure' ? 'lock' : isWarning ? 'warning' : 'indeterminate-question-box';
  element.className = className;
  return element;
}

/** For an origin or a finding. */
export function getSecurityStateIconForDetailedView(
  state: SecurityState,
  className = `security-property security-property-${state}`,
): Icon {
  return icon(state, true, className);
}

/** For the page as a whole. */
export function getSecurityStateIconForOverview(
  state: SecurityState,
  className = `lock-icon lock-icon-${state}`,
): Icon {
  return icon(state, false, className);
}

/** Shows a URL with its scheme in the colour of the state. */
export function createHighlightedUrl(url: string, state: SecurityState): HTMLElement {
  const element = document.createElement('span');
  const end = url.indexOf('://');
  if (end < 0) {
    element.textContent = url;
  } else {
    element.className = 'highlighted-url';
    element.createChild('span', `url-scheme-${state}`).textContent = url.slice(0, end);
    element.createChild('span', 'url-scheme-separator').textContent = '://';
    element.createChild('span').textContent = url.slice(end + 3);
  }
  return element;
}

export function createCertificateViewerButton(
  text: string,
  jslogContext: string,
  getCertificate: () => string[] | Promise<string[]>,
): HTMLElement {
  const show = async (event: Event) => {
    event.consume();
    const certificate = await getCertificate();
    if (certificate.length) {
      InspectorFrontendHostInstance.showCertificateViewer(certificate);
    }
  };
  return createTextButton(text, show, {className: 'origin-button', jslogContext});
}

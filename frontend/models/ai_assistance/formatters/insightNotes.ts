import type {InsightName} from '#models/trace/insights/Types.ts';

/** General explanations of the insights for the AI service. */
export const INSIGHT_NOTES: Partial<Record<InsightName, {summary: string; resources: string[]}>> = {
  LCPPhases: {
    summary:
      'This insight splits the time to the Largest Contentful Paint (LCP) into phases. A text has two of them: the time to the first byte of the document, and the delay until it was rendered. An image has two more in between: the delay until its request began, and the time that it took to load. Most of the time should be spent on loading, not on delays. An LCP of up to 2500 ms is good; above 4000 ms it is poor.',
    resources: [
      'https://www.w3.org/TR/largest-contentful-paint/',
      'https://developer.mozilla.org/en-US/docs/Web/API/LargestContentfulPaint',
    ],
  },
  LCPDiscovery: {
    summary:
      'This insight looks at how soon the browser could begin to load the image of the Largest Contentful Paint (LCP). The request should be discoverable in the HTML of the document, so that no script or style sheet has to load before it. It should have `fetchpriority=high`, and the image must not be loaded lazily.',
    resources: [
      'https://developer.mozilla.org/en-US/docs/Web/HTML/Reference/Elements/img#fetchpriority',
      'https://developer.mozilla.org/en-US/docs/Web/HTML/Reference/Attributes/rel/preload',
    ],
  },
  RenderBlocking: {
    summary:
      'This insight lists the requests that held up the first rendering of the page: style sheets, and scripts in the head that are neither deferred nor asynchronous. Each of them delays the first paint, and often the Largest Contentful Paint (LCP). What the first view needs can be inlined; everything else can be deferred.',
    resources: [
      'https://developer.mozilla.org/en-US/docs/Glossary/Render_blocking',
      'https://developer.mozilla.org/en-US/docs/Web/HTML/Reference/Elements/script#defer',
    ],
  },
  DocumentLatency: {
    summary:
      'This insight judges the request of the HTML document, on which all others wait. It should be answered without redirects, within 600 ms, and with compressed text.',
    resources: [
      'https://developer.mozilla.org/en-US/docs/Glossary/Time_to_first_byte',
      'https://developer.mozilla.org/en-US/docs/Web/HTTP/Guides/Compression',
    ],
  },
  InteractionToNextPaint: {
    summary:
      'Interaction to Next Paint (INP) is the time from an interaction of the user to the next frame that the page paints. It has three phases: the input delay until the event handlers run, the processing duration of the handlers, and the presentation delay until the frame is shown. An INP of up to 200 ms is good; above 500 ms it is poor.',
    resources: [
      'https://www.w3.org/TR/event-timing/',
      'https://developer.mozilla.org/en-US/docs/Glossary/Interaction_to_next_paint',
    ],
  },
};

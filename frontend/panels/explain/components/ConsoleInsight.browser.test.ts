/*
 * Drives the console insight element in a browser against a fake AI service, from clicks to the
 * requests that the service records. Tests mount the element through `explain` and then wait with
 * retrying assertions, because answers, rendering and focus all settle asynchronously. The stored
 * consent and the feature setting decide whether mounting sends a request at once or stops at a
 * teaser. `service` is shared by the hooks and the tests, and is renewed before each test.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {VureClient} from '#core/host/VureClient.ts';
import {CitationSourceType} from '#core/host/VureProtocol.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AiService, type Reply} from '#testing/aiService.ts';
import {setUpPage} from '#testing/page.ts';
import {type PromptBuilder, SourceType} from '../PromptBuilder.ts';
import {ConsoleInsight} from './ConsoleInsight.ts';

/**
 * Markup and a non-ASCII letter make this a strict sample: the test that opens it expects the same
 * characters back, as plain text in UTF-8.
 */
const SOURCES = [{type: SourceType.MESSAGE, value: 'Error: <b>no tea</b> ü'}];
let service: AiService;

beforeEach(() => {
  setUpPage({'console-insights-enabled': true});
  // `disallowLogging: false` comes back in the rating test as `disable_user_content_logging:
  // false`; without the field the element would send true.
  Object.assign(hostConfig, {vureAvailability: {enabled: true, disallowLogging: false}});
  service = new AiService();
});
afterEach(() => {
  // Removing the elements first runs their `disconnectedCallback`, so they no longer listen to
  // settings when the service stops.
  document.body.replaceChildren();
  service.stop();
  vi.restoreAllMocks();
  delete hostConfig.vureAvailability;
});

/**
 * Names the same setting as the element, so a test can grant consent before `explain` or check
 * what a click has stored.
 */
const consent = () => Settings.instance().createLocalSetting('console-insights-onboarding-finished', false);

async function explain(...replies: Reply[]): Promise<ConsoleInsight> {
  // Replies are queued before the element exists, because connecting it sends the request at once
  // if consent is already stored.
  service.reply(...replies);
  const builder = {
    buildPrompt: async () => ({prompt: 'Why?', sources: SOURCES, isPageReloadRecommended: false}),
    getSearchQuery: () => 'no tea',
  };
  // The cast is enough because the element calls just these two methods of the builder.
  const insight = await ConsoleInsight.create(builder as unknown as PromptBuilder, new VureClient());
  // Set before the element is connected, so that answers are rendered without typing. The render
  // in the constructor has already happened, but it shows no answer.
  insight.disableAnimations = true;
  document.body.append(insight);
  return insight;
}

const heading = () => page.getByRole('heading', {level: 2});

it('asks for consent before it sends anything, and then shows the answer', async () => {
  await explain('Because there is `no` tea.');
  await expect.element(heading()).toHaveTextContent('Understand console messages with AI');
  // The awaited heading shows that the element has settled on the reminder, so an empty list here
  // means that nothing was sent ahead of consent.
  expect(service.requests).toEqual([]);
  await userEvent.click(page.getByRole('button', {name: 'Continue'}));
  await expect.element(page.getByText('Because there is')).toBeVisible();
  expect(service.requests[0].current_message.parts).toEqual([{text: 'Why?'}]);
  expect(consent().get()).toBe(true);
  expect(service.requests).toHaveLength(1);
});

// Turning the setting on counts as consent, which is why 'Here.' appears without a click on
// "Continue".
it('begins as soon as the feature is turned on, and asks for it again when it is turned off', async () => {
  const setting = Settings.instance().moduleSetting<boolean>('console-insights-enabled');
  setting.set(false);
  await explain('Here.');
  await expect.element(page.getByRole('link', {name: 'Console insights in Settings'})).toBeVisible();
  expect(heading().query()).toBeNull();
  setting.set(true);
  await expect.element(page.getByText('Here.')).toBeVisible();

  // The first element still listens to the setting and has to go. Consent must be reset too, as
  // turning the setting on has stored it; otherwise the second element would skip the reminder.
  document.body.replaceChildren();
  consent().set(false);
  await explain();
  await expect.element(page.getByRole('button', {name: 'Continue'})).toBeVisible();
  setting.set(false);
  await expect.element(page.getByRole('link', {name: 'Console insights in Settings'})).toBeVisible();
});

// Covers both ways in which reconnecting could ask again: the first removal comes straight after
// mounting, when the request is under way, and the second when the answer is already shown.
it('asks once, however often its row is scrolled out of view', async () => {
  consent().set(true);
  const insight = await explain({texts: ['One', ' answer']});
  insight.remove();
  document.body.append(insight);
  await expect.element(page.getByText('One answer')).toBeVisible();
  insight.remove();
  document.body.append(insight);
  await expect.element(page.getByText('One answer')).toBeVisible();
  expect(service.requests).toHaveLength(1);
});

it('never makes markup of an answer', async () => {
  consent().set(true);
  const insight = await explain(
    '<img src=x onerror="document.title=1"> [here](javascript:alert(1)) ![x](https://a.test/x.png)\n\n<script>document.title = 2</script>\n\nEnd',
  );
  await expect.element(page.getByText('End')).toBeVisible();
  // The markdown view has a shadow root of its own, which a query on the outer root doesn't reach
  // into.
  const view = insight.shadowRoot!.querySelector('rorezuvu-markdown-view')!.shadowRoot!;
  expect(view.querySelector('img, script, a, x-link')).toBeNull();
  expect(view.textContent).toContain('<script>document.title = 2</script>');
});

// The first reply brings text before the timeout, so the insight stays and gains a notice. The
// second fails without the timeout message and ends in the error state.
it('keeps what had arrived when time runs out', async () => {
  consent().set(true);
  await explain({texts: ['Half an'], result: {netErrorName: 'net::ERR_TIMED_OUT'}});
  await expect.element(page.getByText('Generating a response took too long')).toBeVisible();
  await expect.element(page.getByText('Half an')).toBeVisible();
  document.body.replaceChildren();
  await explain({result: {error: 'Not implemented'}});
  await expect.element(heading()).toHaveTextContent('RorEzuvu has encountered an error');
});

// End index 10 is the full stop of "Tea is hot.", so `[1]` stands right before it. The page about
// ice is a fact without a citation and appears as related content.
it('leads from a number to the page that it stands for', async () => {
  consent().set(true);
  await explain({
    texts: ['Tea is hot. Ice is not.'],
    metadata: {
      rpcGlobalId: 7,
      factualityMetadata: {facts: [{sourceUri: 'https://a.test/ice'}]},
      attributionMetadata: {
        attributionAction: 'CITE',
        citations: [{sourceType: CitationSourceType.WORLD_FACTS, endIndex: 10, uri: 'https://a.test/tea'}],
      },
    },
  });
  // Polls because the focus moves only after the list of references has finished its animations.
  const follow = async (): Promise<void> => {
    await userEvent.click(page.getByRole('button', {name: '[1]'}));
    await expect.poll(() => deepActiveElement(document)?.textContent).toBe('https://a.test/tea');
  };
  await follow();
  // The first `follow` has unfolded the list, so this click folds it. The second call then shows
  // that a number unfolds it again.
  await userEvent.click(page.getByText('Sources and related content'));
  await follow();
  await expect.element(page.getByRole('link', {name: 'https://a.test/ice'})).toBeVisible();
});

it('is rated once', async () => {
  consent().set(true);
  await explain('Good.');
  await userEvent.click(page.getByRole('button', {name: 'Good response'}));
  await expect.element(page.getByRole('button', {name: 'Bad response'})).toBeDisabled();
  // Matching against an array also compares the length, so a second event would fail the test.
  expect(service.clientEvents).toMatchObject([
    {
      corresponding_vure_rpc_global_id: 1,
      disable_user_content_logging: false,
      do_conversation_client_event: {user_feedback: {sentiment: 'POSITIVE'}},
    },
  ]);
});

it('opens what was sent as a text', async () => {
  consent().set(true);
  const open = vi.spyOn(host, 'openInNewTab').mockReturnValue();
  await explain('Yes.');
  await userEvent.click(page.getByText('Data used to understand this message'));
  await userEvent.click(page.getByRole('link', {name: 'Console message'}));
  // The mocked host opens nothing but keeps the URL it was given. Fetching that URL yields the
  // type and text that a new tab would have received.
  const response = await fetch(open.mock.calls[0][0]);
  expect([response.headers.get('content-type'), await response.text()]).toEqual([
    'text/plain;charset=utf-8',
    SOURCES[0].value,
  ]);
});

it('leaves the focus where the user moves it while the view opens', async () => {
  const insight = await explain();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  // The class goes only after the element has decided about the focus, so the next assertion can't
  // run too early.
  await expect.poll(() => insight.classList.contains('opening')).toBe(false);
  expect(document.activeElement).toBe(field);
});

it('folds away before it is removed', async () => {
  const insight = await explain();
  const closed = vi.fn();
  document.body.addEventListener('close', closed, {once: true});
  await userEvent.click(page.getByRole('button', {name: 'Close explanation'}));
  // The listener on the body hears the event because it bubbles. The element is still in the
  // document then, folded, as it leaves its removal to the listener.
  await expect.poll(() => closed.mock.calls.length).toBe(1);
  expect(insight.shadowRoot!.querySelector<HTMLElement>('.animation-wrapper')!.clientHeight).toBeLessThan(10);
});

/*
 * Drives the assistant panel as a user would, with a real inspected page and a scripted AiService
 * in place of the remote model. Replies are queued with service.reply before the question that
 * consumes them, and the results are read from the panel, the page, the workspace file or the chat
 * history. Singletons are recreated before each test, since the panel, Context and history would
 * otherwise carry state over. startChat prepares the usual setting, and showPanel can be called
 * again to imitate a reload.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {AiHistoryStorage} from '#models/ai_assistance/AiHistoryStorage.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {workspaceDiff} from '#models/workspace_diff/WorkspaceDiff.ts';
import {AiService} from '#testing/aiService.ts';
import {setUpPage} from '#testing/page.ts';
import {createPersistence} from '#testing/persistence.ts';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {Panel, panelFlavor} from '#ui/legacy/views/Panel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {AiAssistancePanel} from './AiAssistancePanel.ts';

/**
 * The iframe comes from another origin, which the test on keeping origins apart relies on. The
 * style sheet is the file that patches are applied to.
 */
const SITE = {
  'index.html': `<link rel="stylesheet" href="site.css"><h1>Shop</h1><iframe src="{{otherOrigin}}/frame.html"></iframe>`,
  'frame.html': '<p>Elsewhere</p>',
  'site.css': 'h1 {\n  color: green;\n}\n',
};

let service: AiService;
let root: VBox;

beforeEach(() => {
  setUpPage({'ai-assistance-enabled': true});
  // Cleared first, so that registerModels starts from an empty registry before each test.
  SDKModel.registeredModels.clear();
  registerModels();
  ActionRegistry.instance({forceNew: true});
  Context.instance({forceNew: true});
  AiHistoryStorage.instance({forceNew: true});
  // The stub offers a single method, so using more of InspectorView in the panel would fail here.
  vi.spyOn(InspectorView, 'instance').mockReturnValue({setDefaultDrawerHeight() {}} as never);
  Object.assign(hostConfig, {
    vureAvailability: {enabled: true},
    rorEzuvuQuenfold: {enabled: true, functionCalling: true, patching: true},
  });
  service = new AiService();
  root = new VBox();
  root.markAsRoot();
  root.element.style.cssText = 'position: absolute; inset: 0';
  root.show(document.body);
});
afterEach(() => {
  root.detach();
  service.stop();
  vi.restoreAllMocks();
  // restoreAllMocks undoes spies but not plain assignments, so the keys added to hostConfig are
  // removed by hand.
  delete hostConfig.rorEzuvuQuenfold;
  delete hostConfig.vureAvailability;
});

async function showPanel(): Promise<void> {
  const panel = await AiAssistancePanel.instance({forceNew: true});
  // Takes off the panel shown earlier, so that queries find the controls of the new one alone.
  root.detachChildWidgets();
  panel.show(root.element);
}

/** The panel beside the Elements panel, in which an element of a real page is selected. */
async function startChat() {
  createPersistence();
  // Created after the persistence, and anew for each chat, so no change from an earlier test
  // counts as unsaved.
  workspaceDiff({forceNew: true});
  const site = await attachToPage(SITE);
  const domModel = site.target.model(DOMModel)!;
  // This document node hides the outer root within the function; showPanel still uses the widget.
  const root = (await domModel.requestDocument())!;
  const title = domModel.nodeForId((await domModel.querySelector(root.id, 'h1')) ?? null);
  Context.instance().setFlavor(DOMNode, title);
  // Both flavors are set before the panel is created, so it starts with the heading and the
  // Elements panel already in Context.
  Context.instance().setFlavor(panelFlavor('elements'), new Panel('elements'));
  await showPanel();
  return site;
}

const input = () => page.getByRole('textbox');
/**
 * The exact match matters because names overlap: "New chat" would otherwise also find "Start new
 * chat".
 */
const button = (name: string) => page.getByRole('button', {name, exact: true});
async function ask(question: string): Promise<void> {
  await userEvent.fill(input(), question);
  await userEvent.keyboard('{Enter}');
}
/**
 * A model reply that asks to run code. Setting a style changes the page, which is why the panel
 * asks before running it.
 */
const recolor = {
  functionCall: {
    name: 'gatherInformation',
    args: {title: 'Recoloring', thought: '', action: 'await setElementStyles($0, {color: "red"}); const data = 1;'},
  },
};

it('changes the page after a yes, carries that into the files, and takes both back', async () => {
  const {page: site} = await startChat();
  const color = () => site.evaluate('getComputedStyle(document.querySelector("h1")).color');
  // Two replies for one question: the first requests the function, the second is the answer after
  // its result. The markup in the answer has to appear as text, not become an image.
  service.reply(recolor, 'It is **red** <img src=x>');
  await ask('Make it red');
  await expect.element(page.getByText('This code may modify page content. Continue?')).toBeVisible();
  // Still green, that is rgb(0, 128, 0): the code must not have run before Continue is clicked.
  expect(await color()).toBe('rgb(0, 128, 0)');
  await userEvent.click(button('Continue'));
  await expect.element(page.getByText('<img src=x>')).toBeVisible();
  expect(await color()).toBe('rgb(255, 0, 0)');

  const file = WorkspaceImpl.instance()
    .uiSourceCodes()
    .find(file => file.name().startsWith('site.css'))!;
  const patch = async (): Promise<void> => {
    // Applying the changes takes three replies in this order: the call that names the file, the
    // new content of that file, and a closing text.
    service.reply(
      {functionCall: {name: 'updateFiles', args: {files: ['/site.css']}}},
      'h1 {\n  color: red;\n}\n',
      'Done',
    );
    await userEvent.click(button('Apply to page tree'));
    await expect.element(page.getByText('File changes in page')).toBeVisible();
  };
  await userEvent.click(page.getByText('Unsaved changes'));
  await patch();
  expect(file.workingCopy()).toContain('red');
  await userEvent.click(button('Discard'));
  await expect.element(page.getByText('Unsaved changes')).toBeVisible();
  // Discarding restores the file to its original text, but the change in the page remains and can
  // be applied again, as the next step does.
  expect([file.workingCopy(), file.isDirty()]).toEqual([SITE['site.css'], false]);

  await patch();
  const save = vi.spyOn(host, 'save');
  await userEvent.click(button('Export patch file'));
  await expect.element(page.getByText('Changes exported as patch file')).toBeVisible();
  // Only the file name and the content are compared. One line of three is replaced, hence the
  // range 1,3 on both sides.
  expect(save.mock.calls[0].slice(0, 2)).toEqual([
    'changes.patch',
    '--- a/site.css\n+++ b/site.css\n@@ -1,3 +1,3 @@\n h1 {\n-  color: green;\n+  color: red;\n }\n',
  ]);
});

it('keeps origins apart, and can be stopped', async () => {
  const {target} = await startChat();
  // The reply sends part of its text and stays open, so there is still a response to cancel.
  service.reply({texts: ['Let me'], stays: true});
  await ask('Why?');
  await expect.element(page.getByText('Let me')).toBeVisible();
  await userEvent.click(button('Cancel'));
  await expect.element(page.getByText('You stopped this response')).toBeVisible();

  const frame = await childTarget(target, Type.FRAME);
  const {documentElement} = (await frame.model(DOMModel)!.requestDocument())!;
  // The chat began with the main page, so selecting an element of the frame blocks the input until
  // a new chat starts.
  Context.instance().setFlavor(DOMNode, documentElement);
  await expect.element(input()).toBeDisabled();
  await expect.element(page.getByPlaceholder('To talk about data from another origin')).toBeVisible();
  // More than one button has this name at this point, and the last one is used.
  await userEvent.click(button('Start new chat').last());
  await expect.element(input()).toBeEnabled();
  // Just the first question reached the service; neither the cancelled response nor the switch of
  // origin sent another request.
  expect(service.requests).toHaveLength(1);
});

it('shows past chats after a reload, until they are deleted', async () => {
  await startChat();
  // Long enough together to overflow their row, which brings up the scroll button.
  const suggestions = ['tea', 'coffee', 'milk'].map(drink => `What would change if this were the color of ${drink}?`);
  service.reply(`Because of tea.\n\nSUGGESTIONS: ${JSON.stringify(suggestions)}`);
  await ask('Why is it green?');
  await expect.element(button('Scroll to next suggestions')).toBeVisible();
  // A new panel stands in for the reload. The history storage stays as it is, so the chat has to
  // come from there.
  await showPanel();
  await userEvent.click(button('History'));
  await userEvent.click(page.getByText('Why is it green?'));
  await expect.element(page.getByText('Because of tea.')).toBeVisible();
  await expect.element(page.getByText("You're viewing a past conversation.")).toBeVisible();
  // A past chat is read-only, so there is no text box at all. query() looks once without waiting,
  // which is enough after the notice above.
  expect(input().query()).toBeNull();

  await userEvent.click(button('Delete local chat'));
  await expect.poll(() => AiHistoryStorage.instance().getHistory()).toEqual([]);
  await expect.element(page.getByText('How can I help you?')).toBeVisible();
});

it('shows the rating of an answer at that answer only', async () => {
  await startChat();
  for (const [question, answer] of [
    ['Why is it green?', 'Because of tea.'],
    ['Why is it large?', 'Because of h1.'],
  ]) {
    service.reply(answer);
    await ask(question);
    await expect.element(page.getByText(answer)).toBeVisible();
    // Closes the chat, so that the two questions become two entries in the history.
    await userEvent.click(button('New chat'));
  }
  const open = async (question: string, answer: string) => {
    await userEvent.click(button('History'));
    await userEvent.click(page.getByText(question));
    await expect.element(page.getByText(answer)).toBeVisible();
  };
  await open('Why is it green?', 'Because of tea.');
  await userEvent.click(button('Good response'));
  await expect.element(page.getByPlaceholder('Provide additional feedback')).toBeVisible();
  // Both answers stand at the same place in their chats, so a rating or form tied to the position
  // instead of the answer would show up here.
  await open('Why is it large?', 'Because of h1.');
  expect(page.getByPlaceholder('Provide additional feedback').query()).toBeNull();
  await expect.element(button('Good response')).toHaveAttribute('aria-pressed', 'false');
});

it('forgets its chats when the feature is turned off', async () => {
  await startChat();
  service.reply('Because.');
  await ask('Why?');
  // The rating button shows that the answer is complete before the feature is turned off.
  await expect.element(button('Good response')).toBeVisible();
  const setting = Settings.instance().moduleSetting<boolean>('ai-assistance-enabled');
  setting.set(false);
  await expect.element(page.getByText('AI assistance in Settings')).toBeVisible();
  // Turning the setting on again must not bring the chats back: they are deleted, not just hidden.
  setting.set(true);
  await userEvent.click(button('History'));
  await expect.element(page.getByText('No past conversations')).toBeVisible();
});

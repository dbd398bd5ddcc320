import {afterEach, beforeEach, expect, it} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AiHistoryStorage} from '#models/ai_assistance/AiHistoryStorage.ts';
import {Conversation} from '#models/ai_assistance/Conversation.ts';
import {AiService} from '#testing/aiService.ts';
import {setUpPage} from '#testing/page.ts';
import {AISettingsTab} from './AISettingsTab.ts';

let service: AiService;
let ownReasons: string[];

beforeEach(() => {
  setUpPage({'ai-assistance-enabled': false});
  ownReasons = [];
  registerSettingExtension({
    settingName: 'console-insights-enabled',
    settingType: 'boolean',
    defaultValue: false,
    disabledCondition: () => (ownReasons.length ? {disabled: true, reasons: ownReasons} : {disabled: false}),
  });
  const {syncedStorage, globalStorage, localStorage} = Settings.instance();
  Settings.instance({forceNew: true, syncedStorage, globalStorage, localStorage});
  AiHistoryStorage.instance({forceNew: true});
  service = new AiService();
});
afterEach(() => {
  document.body.replaceChildren();
  service.stop();
  delete hostConfig.isOffTheRecord;
});

const show = () => document.body.append(new AISettingsTab());
const switchOf = (name: string) => page.getByLabelText(name);

it('turns features on and off, with the consents and the chats that belong to them', async () => {
  const settings = Settings.instance();
  const onboardingFinished = settings.createLocalSetting('console-insights-onboarding-finished', true);
  onboardingFinished.set(true);
  show();
  await userEvent.click(switchOf('Enable Console insights'));
  await expect.element(page.getByText('Get explanations for console warnings and errors')).toBeVisible();
  await userEvent.click(switchOf('Enable Console insights'));
  expect(settings.moduleSetting('console-insights-enabled').get()).toBe(false);
  expect([onboardingFinished.get(), settings.createSetting('console-insights-skip-reminder', false).get()]).toEqual([
    false,
    true,
  ]);

  await userEvent.click(switchOf('Enable AI assistance'));
  await new Conversation('quenfold', [], 'chat', false).addHistoryItem({type: 'user-query', query: 'Why?'});
  expect(AiHistoryStorage.instance().getHistory()).toHaveLength(1);
  await userEvent.click(switchOf('Enable AI assistance'));
  await expect.poll(() => AiHistoryStorage.instance().getHistory()).toEqual([]);
});

it('names each reason why nothing can be turned on', async () => {
  hostConfig.isOffTheRecord = true;
  ownReasons = ['Ask your administrator'];
  Settings.instance().moduleSetting('console-insights-enabled').set(true);
  show();
  await expect.element(page.getByText('AI assistance is not available in Incognito mode')).toBeVisible();
  await expect.element(page.getByText('Ask your administrator')).toBeVisible();
  await expect.poll(() => page.getByText('only available when you sign into').query()).toBeNull();
  for (const box of page.getByRole('checkbox').elements() as HTMLInputElement[]) {
    expect([box.disabled, box.checked]).toEqual([true, false]);
  }
});

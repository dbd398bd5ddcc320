/*
 * These browser tests run conversations against the real history storage and simulate a page
 * reload by replacing the storage singleton. A conversation looks up that singleton both when it
 * is constructed and when it adds an item, so it matters whether a chat is created before or after
 * a reload. Pictures outlast an instance in the browser's database, which is why the hooks empty
 * the storage around each test.
 */
import {afterEach, beforeEach, expect, test} from 'vitest';
import {createSettings} from '#testing/settings.ts';
import type {AgentResponse} from './AgentResponse.ts';
import {AiHistoryStorage} from './AiHistoryStorage.ts';
import {Conversation} from './Conversation.ts';

const question = (id: string, data = id): AgentResponse => ({
  type: 'user-query',
  query: `Question ${id}`,
  imageId: id,
  imageInput: {inlineData: {data, mimeType: 'image/png'}},
});

/**
 * Passing undefined selects a random id. A live chat isn't read-only, so its first item calls
 * `begin`, which a restored chat never does.
 */
const live = () => new Conversation('quenfold', [], undefined, false);

/** The history as the next page finds it. */
async function reload(maxStorageSize?: number): Promise<AiHistoryStorage> {
  const storage = AiHistoryStorage.instance({forceNew: true, maxStorageSize});
  // Conversations copy their pictures in the constructor, so building one before this resolves
  // would miss the stored ones.
  await storage.loaded;
  return storage;
}

const pastChats = (storage: AiHistoryStorage) =>
  storage.getHistory().map(({type, history, id}) => new Conversation(type, history, id));

beforeEach(async () => {
  createSettings();
  // The first instance exists only to empty what is stored. The second starts without any ids
  // marked as deleted.
  await (await reload()).deleteAll();
  await reload();
});
afterEach(() => AiHistoryStorage.instance().deleteAll());

test('a chat returns read-only after a reload, with its pictures and in order', async () => {
  const chat = live();
  const items: AgentResponse[] = [
    question('one'),
    {type: 'querying'},
    {type: 'side-effect', confirm: () => {}},
    {type: 'answer', text: 'So.', complete: true},
  ];
  // The calls deliberately overlap, so the expected order depends on the storage handling them one
  // after another.
  await Promise.all(items.map(item => chat.addHistoryItem(item)));
  const [past] = pastChats(await reload());
  expect([past.id, past.title, past.isReadOnly, chat.isReadOnly]).toEqual([chat.id, 'Question one', true, false]);
  expect(past.history).toEqual(items.map(({...item}) => ('confirm' in item ? {type: item.type} : item)));
  expect(JSON.stringify(AiHistoryStorage.instance().getHistory())).not.toContain('inlineData');
});

test.each([
  ['x'.repeat(80), 'x'.repeat(80)],
  ['x'.repeat(81), `${'x'.repeat(80)}…`],
])('the title of %s', (query, title) => {
  expect(new Conversation('quenfold', [{type: 'user-query', query}]).title).toBe(title);
});

test('the oldest pictures make room, and leave a mark', async () => {
  const storage = await reload(10);
  const chat = live();
  for (const id of ['one', 'two', 'three']) {
    await chat.addHistoryItem(question(id, '123456'));
  }
  // Each picture has 6 characters and the limit is 10. Counting from the newest, 'two' starts at 6
  // and stays, while 'one' would start at 12 and goes.
  expect(storage.getImageHistory().map(({id}) => id)).toEqual(['two', 'three']);
  await chat.addHistoryItem(question('huge', 'x'.repeat(50)));
  const next = await reload(10);
  expect(next.getImageHistory().map(({id}) => id)).toEqual(['huge']);
  expect(pastChats(next)[0].history[0]).toMatchObject({imageInput: {inlineData: {data: '', mimeType: 'image/jpeg'}}});
});

test('the oldest chats make room for the settings', async () => {
  const chats = [live(), live(), live()];
  for (const [index, chat] of chats.entries()) {
    await chat.addHistoryItem(question(`${index}`));
    await chat.addHistoryItem({type: 'answer', text: 'x'.repeat(900_000), complete: true});
  }
  const storage = AiHistoryStorage.instance();
  // Three answers of 900,000 characters exceed the limit of 2,000,000, but two fit. The first chat
  // goes, and its picture '0' with it.
  expect(storage.getHistory().map(({id}) => id)).toEqual(chats.slice(1).map(({id}) => id));
  expect(storage.getImageHistory().map(({id}) => id)).toEqual(['1', '2']);
});

test('a deleted chat stores nothing more, and takes only its own pictures along', async () => {
  const [kept, deleted] = [live(), live()];
  await kept.addHistoryItem(question('kept'));
  const adding = deleted.addHistoryItem(question('deleted'));
  const storage = AiHistoryStorage.instance();
  await storage.deleteHistoryEntry(deleted.id);
  await adding;
  // The history already has an item, so this call doesn't reach `begin` and the chat stays
  // deleted.
  await deleted.addHistoryItem(question('late'));
  expect(storage.getHistory().map(({id}) => id)).toEqual([kept.id]);
  const next = await reload();
  expect(next.getImageHistory().map(({id}) => id)).toEqual(['kept']);

  // Both chats register with the current instance when constructed, so `deleteAll` covers them
  // although nothing is stored yet.
  const [unsaved, open] = [live(), live()];
  await next.deleteAll();
  // Archiving makes the chat read-only, which keeps its first item from lifting the deletion. The
  // open chat below does lift it.
  unsaved.archiveConversation();
  await unsaved.addHistoryItem(question('unsaved'));
  expect([next.getHistory(), next.getImageHistory()]).toEqual([[], []]);
  await open.addHistoryItem(question('new'));
  expect(next.getHistory().map(({id}) => id)).toEqual([open.id]);
});

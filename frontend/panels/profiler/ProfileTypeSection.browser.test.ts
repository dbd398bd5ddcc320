/*
 * Runs a section of the sidebar in a real page with three profiles, two of which share a title. It
 * follows the group from its creation by the second "load" to its end when only one member is
 * left, and checks that the selected profile stays the only one ever shown.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import {ProfileTypeSection} from './ProfileTypeSection.ts';
import {SamplingHeapProfileHeader, SamplingHeapProfileType} from './sampling/SamplingHeapProfileType.ts';

beforeEach(() => setUpPage());

it('gathers profiles of one title as runs, and dissolves the group without moving the selection', () => {
  const type = new SamplingHeapProfileType();
  const showProfile = vi.fn();
  const section = new ProfileTypeSection({showProfile, showObject: vi.fn(), linkifyObject: vi.fn()}, type);
  new TreeOutline().appendChild(section);
  const titles = () => [...section.childrenListElement.querySelectorAll('.title')].map(title => title.textContent);
  const [first, other, second] = ['load', 'other', 'load'].map(
    title => new SamplingHeapProfileHeader(null, type, title),
  );
  section.addProfileHeader(first);
  section.sidebarElementForProfile(first)?.select();
  section.addProfileHeader(other);
  section.addProfileHeader(second);
  expect(titles()).toEqual(['load', 'Run 1', 'Run 2', 'other']);

  // Renaming does not change the group a profile was added to, so removing it still dissolves
  // "load".
  second.setTitle('renamed');
  expect(section.removeProfileHeader(second)).toBe(false);
  expect(titles()).toEqual(['load', 'other']);
  expect(new Set(showProfile.mock.calls.flat())).toEqual(new Set([first]));
  // Removal runs in array order: "first" remains after "other" goes, and the section is empty only
  // after the second call.
  expect([other, first].map(profile => section.removeProfileHeader(profile))).toEqual([false, true]);
});

/*
 * Fills the shared registry once, while the module loads, and then checks it from two sides: each
 * tool leads to exactly one view, and the names listed per place are registered.
 */
import { expect, test } from 'vitest';
import { SIDEBAR_PANELS } from '../../viewer/sidebar/sidebar-panels.ts';
import { contributed } from '../tools/contributed.ts';
import { PROPERTY_SECTIONS, SETTINGS_PLACES } from '../tools/contributions.ts';
import { contributeAll } from './contributions.ts';
import { TOOLS } from './tools.ts';

contributeAll();

test('every tool has a panel, a main view or a dialog, and only one of them', () => {
  const { panels, mainViews, dialogs } = contributed;
  // A tool without a dialog gives undefined in the third slot. Tools with no view or with several
  // stay in the filtered list, so a failure prints their ids.
  const views = TOOLS.map(({ id, dialog }) => [id, [panels[id], mainViews[id], dialog && dialogs[dialog]]] as const);
  expect(views.filter(([, found]) => found.filter(Boolean).length !== 1).map(([id]) => id)).toEqual([]);
});

// The frame leaves out what nobody brings, so a lost line would show nowhere else.
test.each([
  ['mainViews', ['reflow']],
  ['dialogs', ['shortcuts', 'about', 'settings', 'cloud', 'account']],
  ['sidebarPanels', SIDEBAR_PANELS.map(({ id }) => id).filter((id) => id !== 'thumbnails' && id !== 'search')],
  ['propertySections', Object.values(PROPERTY_SECTIONS).flat()],
  ['settingsSections', SETTINGS_PLACES.trust],
  ['editSections', ['links']],
  ['toolbarParts', ['slots', 'share']],
  ['converters', ['office', 'invoice', 'certificates', 'textBoxes', 'standards']],
] as const)('nothing is missing among the %s', (place, names) => {
  // Looks only for the key. No loader is called, so a broken import path inside one would not show
  // here.
  expect(names.filter((name) => !(name in contributed[place]))).toEqual([]);
});

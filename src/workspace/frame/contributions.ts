/** The one list of everything that brings views to the program: the tool folders, and last the frame itself. */

import { annotations } from '../../annotations/contributions.ts';
import { batch } from '../../batch/contributions.ts';
import { checks } from '../../checks/contributions.ts';
import { convert } from '../../convert/contributions.ts';
import { editing } from '../../editing/contributions.ts';
import { einvoice } from '../../einvoice/contributions.ts';
import { exporting } from '../../export/contributions.ts';
import { forms } from '../../forms/contributions.ts';
import { ocr } from '../../ocr/contributions.ts';
import { pages } from '../../pages/contributions.ts';
import { protection } from '../../protection/contributions.ts';
import { signing } from '../../signing/contributions.ts';
import { validation } from '../../validation/contributions.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';
import { contribute } from '../tools/contributed.ts';
import type { Contributions } from '../tools/contributions.ts';

/**
 * Each value is a function with the import inside it, so a view's code is fetched when the loader
 * is called and not when this module loads. Most loaders pick one named export, while the draft
 * editor hands over its whole module. The desktop section depends on desktopBridge, which is read
 * once, as this object is built.
 */
const frame: Contributions = {
  panels: { properties: async () => (await import('./document/properties-panel.tsx')).PropertiesPanel },
  mainViews: { reflow: async () => (await import('../../viewer/reading/reading-view.tsx')).ReadingView },
  dialogs: {
    // The keys are what a dialog is looked up by: a tool's `dialog` value has to equal one of
    // them, or the tool has no view. Renaming a key means renaming it there and in the test's list
    // as well.
    shortcuts: async () => (await import('./keys/shortcuts-dialog.tsx')).ShortcutsDialog,
    settings: async () => (await import('../settings/settings-dialog.tsx')).SettingsDialog,
    cloud: async () => (await import('../cloud/cloud-dialog.tsx')).CloudDialog,
    account: async () => (await import('../account/account-dialog.tsx')).AccountDialog,
    about: async () => (await import('./window/about-dialog.tsx')).AboutDialog,
  },
  draftEditors: { properties: () => import('./document/property-drafts.ts') },
  sidebarPanels: { versions: async () => (await import('./document/versions-panel.tsx')).VersionsPanel },
  headerParts: [async () => (await import('../account/account-button.tsx')).AccountButton],
  converters: { serverFiles: async () => (await import('../cloud/reach-cloud-file.ts')).reachCloudFile },
  settingsSections: desktopBridge
    ? { desktop: async () => (await import('../settings/program-section.tsx')).ProgramSection }
    : {},
};

/**
 * A tool folder takes part only through its entry here; importing it above is not enough. They are
 * registered in this order.
 */
const CONTRIBUTIONS = [
  editing,
  annotations,
  forms,
  signing,
  validation,
  protection,
  pages,
  batch,
  convert,
  exporting,
  checks,
  einvoice,
  ocr,
  frame,
];

/**
 * Has to run before anything is looked up in the shared registry, since the entries get there
 * through this loop.
 */
export function contributeAll(): void {
  for (const contributions of CONTRIBUTIONS) contribute(contributions);
}

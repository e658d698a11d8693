/**
 * Every view that a tool brings, one line each, loaded when first opened. With its line a tool appears by itself
 * wherever tools are listed; without one it is shown nowhere. Nothing but the start imports this file.
 */

import { globalDialog, headerView, toolMainView, toolPanel } from './tool-registry.ts';

export function registerToolViews(): void {
  toolPanel('edit', async () => (await import('../../editing/edit-panel.tsx')).EditPanel);
  toolMainView('invoice', async () => (await import('../../einvoice/invoice-view.tsx')).InvoiceView);
  toolMainView('reflow', async () => (await import('../../viewer/reading/reading-view.tsx')).ReadingView);
  toolPanel('properties', async () => (await import('./document/properties-panel.tsx')).PropertiesPanel);

  globalDialog('shortcuts', async () => (await import('./keys/shortcuts-dialog.tsx')).ShortcutsDialog);
  globalDialog('responses', async () => (await import('../../forms/responses-dialog.tsx')).ResponsesDialog);
  globalDialog('settings', async () => (await import('../settings/settings-dialog.tsx')).SettingsDialog);
  globalDialog('cloud', async () => (await import('../cloud/cloud-dialog.tsx')).CloudDialog);
  globalDialog('account', async () => (await import('../account/account-dialog.tsx')).AccountDialog);
  globalDialog('about', async () => (await import('./window/about-dialog.tsx')).AboutDialog);

  headerView(async () => (await import('../account/account-button.tsx')).AccountButton);
}

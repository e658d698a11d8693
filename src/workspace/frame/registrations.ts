/**
 * Hands the lower floors what upper ones add to them: converters of the open path, parts drawn into document views,
 * sidebar panels. One line each, loaded when first used.
 */

import { attachToViews } from '../../viewer/overlays/view-attachments.ts';
import { registerSidebarPanel } from '../../viewer/sidebar/sidebar-panels.ts';
import { fillToolbarPart } from '../../viewer/toolbar/toolbar-parts.ts';
import { registerConverters } from '../files/converters.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';
import { enableOpenNotice } from '../files/open-notices.ts';
import { settingsBlock } from '../settings/settings-blocks.ts';

/**
 * Hands over functions and runs none of them, so calling this loads no part by itself. Each
 * function resolves to the one export that is wanted, not to the module. The paths stay literal
 * inside `import()`, since the bundler has to read them to split the parts off.
 */
export function registerUpperFloors(): void {
  registerConverters({
    office: async () => (await import('../../convert/convert-to-pdf.ts')).convertToPdf,
    certificates: async () => (await import('../../protection/certificate-tools.ts')).certificateTools,
    invoice: async () => (await import('../../einvoice/invoice-reader.ts')).invoiceReader,
  });
  enableOpenNotice('invoice');
  // Shared by every attachment below. A part that should also appear in other views has to be
  // attached without it.
  const mainViewOnly = { mainViewOnly: true };
  attachToViews(
    'text-editors',
    async () => (await import('../../editing/text-editors/text-editors.tsx')).TextEditors,
    mainViewOnly,
  );
  attachToViews(
    'direct-edit',
    async () => (await import('../../editing/direct/direct-edit-controller.tsx')).DirectEditController,
    mainViewOnly,
  );
  attachToViews(
    'text-layers',
    async () => (await import('../../editing/text-edit-overlay.tsx')).TextEditOverlay,
    mainViewOnly,
  );
  attachToViews(
    'images',
    async () => (await import('../../editing/images/image-edit-overlay.tsx')).ImageEditOverlay,
    mainViewOnly,
  );
  attachToViews(
    'slots',
    async () => (await import('../../editing/placement/slot-overlay.tsx')).SlotOverlay,
    mainViewOnly,
  );
  attachToViews('flash', async () => (await import('../../viewer/overlays/flash-box.tsx')).FlashBox, mainViewOnly);
  attachToViews(
    'read-aloud',
    async () => (await import('../../viewer/reading/read-aloud-bar.tsx')).ReadAloudBar,
    mainViewOnly,
  );
  // These names are separate from those of the attachments: the toggle fills 'readAloud', while
  // the bar above is attached as 'read-aloud'. A toggle and its overlay are registered
  // independently, so removing a feature means removing both.
  fillToolbarPart('slots', async () => (await import('../../editing/placement/slots-toggle.tsx')).SlotsToggle);
  fillToolbarPart(
    'readAloud',
    async () => (await import('../../viewer/reading/read-aloud-toggle.tsx')).ReadAloudToggle,
  );
  registerSidebarPanel('search', async () => (await import('../../viewer/search/search-panel.tsx')).SearchPanel);
  registerSidebarPanel('versions', async () => (await import('./document/versions-panel.tsx')).VersionsPanel);
  // Decided once, when this function runs. Without the desktop bridge the block isn't registered,
  // so nothing here would load its module.
  if (desktopBridge) {
    settingsBlock('program', async () => (await import('../settings/program-section.tsx')).ProgramSection);
  }
}

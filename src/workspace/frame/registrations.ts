/**
 * Hands the lower floors what upper ones add to them: converters of the open path, parts drawn into document views,
 * sidebar panels. One line each, loaded when first used.
 */

import { registerSidebarPanel } from '../../viewer/sidebar-panels.ts';
import { registerConverters } from '../files/converters.ts';

export function registerUpperFloors(): void {
  registerConverters({
    certificates: async () => (await import('../../protection/certificate-tools.ts')).certificateTools,
  });
  registerSidebarPanel('versions', async () => (await import('./versions-panel.tsx')).VersionsPanel);
}

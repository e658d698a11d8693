/** What tools add to the settings dialog. They register here at start; a section without any content isn't shown. */

import type { ComponentType } from 'react';
import { latePart } from '../../ui/late-view.tsx';

type Place = 'trust' | 'program';

export const SETTINGS_BLOCKS: Record<Place, ComponentType[]> = { trust: [], program: [] };

/** Blocks stand in the order in which they register. */
export function settingsBlock(place: Place, load: () => Promise<ComponentType>): void {
  SETTINGS_BLOCKS[place].push(latePart(load));
}

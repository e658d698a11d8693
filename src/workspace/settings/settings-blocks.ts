/** What tools add to the settings dialog. They register here at start; a section without any content isn't shown. */

import { type ComponentType, type LazyExoticComponent, lazy } from 'react';

type Place = 'trust' | 'program';

export const SETTINGS_BLOCKS: Record<Place, LazyExoticComponent<ComponentType>[]> = { trust: [], program: [] };

/** Blocks stand in the order in which they register. */
export function settingsBlock(place: Place, load: () => Promise<ComponentType>): void {
  SETTINGS_BLOCKS[place].push(lazy(async () => ({ default: await load() })));
}

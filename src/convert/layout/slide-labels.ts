/** Bullets and numbers on slides. */

import type { FlowLayout } from './flow-layout.ts';

/** How far a text stands behind its bullet or number. */
export function labelRoom(layout: FlowLayout, label: string | undefined, size: number): number {
  return label ? Math.max(1.1, layout.regular.width(label) + 0.4) * size : 0;
}

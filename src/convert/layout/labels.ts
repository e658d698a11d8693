/** The bullets, numbers and signs in front of list items and of texts on slides. */

import { lineWidth } from '../../pdf/typesetting/typesetter.ts';
import type { FlowLayout } from './flow-layout.ts';
import { FLOW_TEXT_COLOR } from './flow-style.ts';

/** Set like any other text, since circled or Japanese numbers take another type. */
const tokensOf = (layout: FlowLayout, label: string, size: number) => layout.tokens([{ text: label }], size);

export const labelWidth = (layout: FlowLayout, label: string, size: number): number =>
  lineWidth(tokensOf(layout, label, size));

export function drawLabel(layout: FlowLayout, label: string, size: number, x: number, baseline: number): void {
  layout.showTokens(tokensOf(layout, label, size), x, baseline, size, FLOW_TEXT_COLOR);
}

/** How far a text on a slide stands behind its label. */
export function labelRoom(layout: FlowLayout, label: string | undefined, size: number): number {
  return label ? Math.max(1.1 * size, labelWidth(layout, label, size) + 0.4 * size) : 0;
}

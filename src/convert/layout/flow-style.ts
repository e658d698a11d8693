/** The look that every converted document gets. Lengths in points. */

import type { Rgb } from '../../pdf/geometry/colors.ts';
import { INK } from '../../pdf/typesetting/page-ink.ts';

/** 25 mm on all sides. */
export const FLOW_MARGIN = 70.87;
export const BODY_SIZE = 10.5;
export const BODY_LEADING = BODY_SIZE * 1.45;
export const HEADING_SIZES = [20, 16, 13.5, 12, 11, 10.5];

/** By nesting level, again from the first after the last. */
export const LIST_BULLETS = ['•', '–', '•'];

export const FLOW_TEXT_COLOR: Rgb = INK.ink;
export const FLOW_LINE_COLOR: Rgb = [0.75, 0.78, 0.84];
export const FLOW_HEADER_FILL: Rgb = [0.937, 0.945, 0.961];
export const FLOW_CODE_FILL: Rgb = [0.957, 0.965, 0.98];
export const FLOW_MUTED_COLOR: Rgb = INK.muted;

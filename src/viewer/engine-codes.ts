/** The rendering engine's numeric codes and the names the interface uses for them. */

export type ScrollModeName = 'vertical' | 'horizontal' | 'wrapped' | 'page';
export type SpreadModeName = 'none' | 'odd' | 'even';
export type FindStateName = 'idle' | 'found' | 'notfound' | 'wrapped' | 'pending';

export const SCROLL_MODES: readonly ScrollModeName[] = ['vertical', 'horizontal', 'wrapped', 'page'];
export const SCROLL_MODE_CODES: Record<ScrollModeName, number> = { vertical: 0, horizontal: 1, wrapped: 2, page: 3 };

export const SPREAD_MODES: readonly SpreadModeName[] = ['none', 'odd', 'even'];
export const SPREAD_MODE_CODES: Record<SpreadModeName, number> = { none: 0, odd: 1, even: 2 };

export const FIND_STATES: readonly FindStateName[] = ['found', 'notfound', 'wrapped', 'pending'];

/** Zoom values that depend on the size of the view and are set again when that changes. */
export const SCALE_KEYWORDS: ReadonlySet<string> = new Set(['auto', 'page-width', 'page-fit', 'page-actual']);

/** No annotation editor is on; comment tools switch to the engine's other codes. */
export const EDITOR_MODE_NONE = 0;

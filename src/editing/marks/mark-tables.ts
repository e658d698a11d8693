/** What the dialogs for page marks offer. */

export const MARK_SLOTS = ['left', 'center', 'right'] as const;
export type MarkSlot = (typeof MARK_SLOTS)[number];

export const SLOT_LABELS: Record<MarkSlot, string> = { left: 'Links', center: 'Mitte', right: 'Rechts' };

export type PageMarkKind = 'watermark' | 'bates';
/** Page numbers are a footer. */
export type HeaderKind = 'headerFooter' | 'pageNumbers';

/** "#rrggbb" */
export const PAGE_BACKGROUND_COLORS = ['#F5F7FB', '#FFF8E6', '#EEF6EE', '#F3EEF8', '#FDEDEF'];

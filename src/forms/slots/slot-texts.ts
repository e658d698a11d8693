/** How the places of a flat form are named in hints and menus. */

import { pointsToMm } from '../../pdf/geometry/units.ts';
import type { Slot, SlotKind } from './slot.ts';

export const SLOT_ACTION_LABELS: Record<SlotKind, string> = {
  cell: 'In diese Zelle schreiben …',
  line: 'Auf diese Linie schreiben …',
  box: 'In dieses Feld schreiben …',
  gap: 'Hier ausfüllen …',
  check: 'Ankreuzen',
};

/**
 * Gaps are left out because `describeSlot` words them before it looks here.
 */
const PLACES: Record<Exclude<SlotKind, 'gap'>, string> = {
  cell: 'In der Zelle',
  line: 'Auf der Linie',
  box: 'Im Feld',
  check: 'Im Kästchen',
};

/** Long labels are cut. */
function quoteLabel(label: string): string {
  // 28 characters stay whole; from 29 on, 27 and the ellipsis remain, so the result never exceeds
  // 28 between the quotes.
  return `„${label.length > 28 ? `${label.slice(0, 27)}…` : label}“`;
}

export function describeSlot({ kind, label }: Pick<Slot, 'kind' | 'label'>): string {
  // Gap labels are stored without their colon. It is put back before the cut and counts towards
  // the length: a label of 28 characters is shortened here, but not below.
  if (kind === 'gap') return label ? `Hinter ${quoteLabel(`${label}:`)}` : 'In der Lücke';
  return label ? `${PLACES[kind]} ${quoteLabel(label)}` : PLACES[kind];
}

export function slotHint({ kind }: Pick<Slot, 'kind'>): string {
  return kind === 'check' ? 'Ankreuzen' : 'Bearbeiten';
}

export function formatMm(points: number): string {
  return `${Math.round(pointsToMm(points))} mm`;
}

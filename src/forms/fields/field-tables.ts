/** The fixed choices of the form dialogs, and the small conversions that they share. */

import {
  Calendar,
  CircleDot,
  Hash,
  ListCollapse,
  type LucideIcon,
  MousePointerClick,
  Signature,
  SquareCheck,
  TextAlignStart,
  Type,
} from 'lucide-react';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { decimalText } from '../rules/numbers.ts';
import type { FieldAction } from './button-actions.ts';
import type { FieldKind } from './create-field.ts';
import type { FieldInfo } from './field-info.ts';
import { readableFieldName } from './field-names.ts';

export const FIELD_KINDS: readonly { kind: FieldKind; label: string; icon: LucideIcon }[] = [
  { kind: 'text', label: 'Text', icon: Type },
  { kind: 'multiline', label: 'Mehrzeilig', icon: TextAlignStart },
  { kind: 'number', label: 'Zahl', icon: Hash },
  { kind: 'date', label: 'Datum', icon: Calendar },
  { kind: 'checkbox', label: 'Kästchen', icon: SquareCheck },
  { kind: 'dropdown', label: 'Auswahl', icon: ListCollapse },
  { kind: 'radio', label: 'Option', icon: CircleDot },
  { kind: 'signature', label: 'Signatur', icon: Signature },
  { kind: 'button', label: 'Schaltfläche', icon: MousePointerClick },
];

/**
 * The type rejects a `value` that is no kind of `FieldAction`, but a kind that this list lacks
 * raises no error.
 */
export const BUTTON_ACTIONS: readonly { value: FieldAction['kind']; label: string }[] = [
  { value: 'url', label: 'Webadresse öffnen' },
  { value: 'page', label: 'Zu einer Seite springen' },
  { value: 'reset', label: 'Formular zurücksetzen' },
  { value: 'print', label: 'Drucken' },
  { value: 'email', label: 'Per E-Mail senden' },
];

export type ColorPresets = readonly { label: string; color: Rgb | null }[];

/**
 * "Keine" has to stay first here and in `FILL_PRESETS`: `presetIndex` falls back to index 0.
 */
export const BORDER_PRESETS: ColorPresets = [
  { label: 'Keine', color: null },
  { label: 'Grau', color: [0.6, 0.65, 0.73] },
  { label: 'Schwarz', color: [0, 0, 0] },
  { label: 'Blau', color: [0.19, 0.33, 0.91] },
];

export const FILL_PRESETS: ColorPresets = [
  { label: 'Keine', color: null },
  { label: 'Hellgelb', color: [1, 0.98, 0.84] },
  { label: 'Hellblau', color: [0.9, 0.93, 0.99] },
  { label: 'Hellgrau', color: [0.95, 0.96, 0.97] },
];

/** 0 when none matches. */
export function presetIndex(presets: ColorPresets, color: Rgb | null): number {
  // Each part may differ by less than 0.02, so a stored grey of [0.61, 0.65, 0.72] still finds
  // "Grau". Null on either side is never near.
  const isNear = (other: Rgb | null) => other && color?.every((part, index) => Math.abs(part - other[index]) < 0.02);
  // For null, `findIndex` gives -1, which becomes 0 and so lands on "Keine"; a colour outside the
  // presets ends there too.
  return Math.max(
    0,
    presets.findIndex((preset) => isNear(preset.color)),
  );
}

/** With a decimal comma or point. */
export function parseDecimal(text: string): number | undefined {
  // Only the first comma is replaced: "1,5" gives 1.5, while "1.234,5" becomes "1.234.5" and thus
  // undefined.
  const number = Number(text.replace(',', '.'));
  // `Number` turns blank text into 0, so an empty input needs its own check to stay undefined.
  return text.trim() && Number.isFinite(number) ? number : undefined;
}

export function formatDecimal(number: number | undefined): string {
  return number === undefined ? '' : decimalText(number).replace('.', ',');
}

/**
 * An empty label counts as missing too, hence `||` and not `??`.
 */
export function fieldTitle({ label, name }: Pick<FieldInfo, 'label' | 'name'>): string {
  return label || name;
}

/** The name where the title is another; else nothing. */
export function otherFieldName(field: Pick<FieldInfo, 'label' | 'name'>): string | undefined {
  // Compared in readable form: "Stra#C3#9Fe" without a label of its own gets the label "Straße"
  // from `listFields`, and the same name isn't shown twice.
  const name = readableFieldName(field.name);
  return name === fieldTitle(field) ? undefined : name;
}

/** What a field may be asked in order to show another. The value is empty for "anything", "Off", or "=" and an option. */
export function conditionChoices(field: FieldInfo | undefined): { value: string; label: string }[] {
  if (!field) return [];
  // Asked before the options, so boxes that exclude each other get these two choices as well,
  // though `listFields` gives them options.
  if (field.type === 'checkbox') {
    return [
      { value: '', label: 'angekreuzt ist' },
      { value: 'Off', label: 'nicht angekreuzt ist' },
    ];
  }
  const { options, optionValues } = field;
  if (!options) return [{ value: '', label: 'ausgefüllt ist' }];
  // The "=" keeps an option that is stored as "Off" or as empty text apart from the special
  // values. Both lists run in parallel, so an option stored as "DE" and shown as "Deutschland"
  // yields "=DE" under the readable label.
  return [
    { value: '', label: 'etwas gewählt ist' },
    ...options.map((option, index) => ({
      value: `=${optionValues?.[index] ?? option}`,
      label: `„${option}“ gewählt ist`,
    })),
  ];
}

/** Number fields of the dialogs for page marks: they hold what was typed, and a default stands in for what is no number. */

import { TextField, type TextFieldProps } from '../../ui/controls/text-input.tsx';

/** `allowsZero`: the field's own range begins at 0; else 0 counts as nothing typed. */
export function typedNumber(text: string, fallback: number, allowsZero = false): number {
  const value = text.trim() ? Number(text.trim().replace(',', '.')) : Number.NaN;
  return Number.isFinite(value) && (value !== 0 || allowsZero) ? value : fallback;
}

interface NumberFieldProps extends Pick<TextFieldProps, 'min' | 'max' | 'step' | 'styleClass'> {
  label: string;
  value: string;
  onChange: (text: string) => void;
}

export function NumberField({ onChange, ...rest }: NumberFieldProps) {
  return <TextField {...rest} type="number" inputMode="decimal" onChange={({ target }) => onChange(target.value)} />;
}

/** Fields for numbers: one that holds the typed text, for dialogs, and one that holds a number, for panels. */

import { useState } from 'react';
import { TextField, type TextFieldProps } from './text-input.tsx';

/** `allowsZero`: the field's own range begins at 0; else 0 counts as nothing typed. */
export function typedNumber(text: string, fallback: number, allowsZero = false): number {
  const value = text.trim() ? Number(text.trim().replace(',', '.')) : Number.NaN;
  return Number.isFinite(value) && (value !== 0 || allowsZero) ? value : fallback;
}

interface NumberFieldProps extends Omit<TextFieldProps, 'value' | 'onChange' | 'type'> {
  value: string;
  onChange: (text: string) => void;
}

/** Reports every key. Read the text with `typedNumber`. */
export function NumberField({ onChange, ...rest }: NumberFieldProps) {
  return <TextField {...rest} type="number" inputMode="decimal" onChange={({ target }) => onChange(target.value)} />;
}

interface BoundedNumberFieldProps extends Omit<NumberFieldProps, 'value' | 'onChange' | 'onBlur' | 'onKeyDown'> {
  value: number;
  onChange: (value: number) => void;
  min: number;
  max: number;
  /** Stands in for what is no number; by default the value before. */
  fallback?: number;
}

/** Reports on Enter and when it is left, held within its bounds: on the way to 12 the 1 changes nothing. */
export function BoundedNumberField({ value, onChange, fallback = value, ...rest }: BoundedNumberFieldProps) {
  const [typed, setTyped] = useState<string>();
  const apply = () => {
    if (typed === undefined) return;
    const next = Math.min(rest.max, Math.max(rest.min, typedNumber(typed, fallback, rest.min <= 0)));
    setTyped(undefined);
    if (next !== value) onChange(next);
  };
  return (
    <NumberField
      {...rest}
      value={typed ?? String(value)}
      onChange={setTyped}
      onBlur={apply}
      onKeyDown={({ key }) => key === 'Enter' && apply()}
    />
  );
}

/** A checkbox whose whole row, hint included, can be pressed. */

import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';

interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The label. */
  children: ReactNode;
  hint?: ReactNode;
  disabled?: boolean;
}

export function Checkbox({ checked, onChange, children, hint, disabled }: CheckboxProps) {
  const id = useId();
  return (
    <label className={classes('flex items-start gap-2.5 py-1 text-label', disabled ? 'text-faint' : 'cursor-pointer')}>
      <input
        type="checkbox"
        aria-labelledby={`${id}label`}
        aria-describedby={hint ? `${id}hint` : undefined}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
        className="mt-[calc((1lh-18px)/2)] size-[18px] shrink-0 accent-ink"
      />
      <span className="min-w-0">
        <span id={`${id}label`} className="font-medium">
          {children}
        </span>
        {hint && (
          <span id={`${id}hint`} className={classes('block text-caption', !disabled && 'text-muted')}>
            {hint}
          </span>
        )}
      </span>
    </label>
  );
}

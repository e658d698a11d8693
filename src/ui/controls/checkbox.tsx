/** A checkbox whose whole row, hint included, can be pressed. */

import { Check } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';

interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The label. */
  children: ReactNode;
  hint?: ReactNode;
  /** The id of what it belongs to, where several have the same label. */
  aboutId?: string;
  disabled?: boolean;
}

export function Checkbox({ checked, onChange, children, hint, aboutId, disabled }: CheckboxProps) {
  const id = useId();
  return (
    <label className={classes('flex items-start gap-2.5 py-1 text-label', disabled ? 'text-faint' : 'cursor-pointer')}>
      {/* Drawn here: with a light accent the platform gives an empty box a white ground, also in the dark. */}
      <span className="relative mt-[calc((1lh-18px)/2)] size-[18px] shrink-0">
        <input
          type="checkbox"
          aria-labelledby={`${id}label`}
          aria-describedby={[aboutId, hint && `${id}hint`].filter(Boolean).join(' ') || undefined}
          checked={checked}
          disabled={disabled}
          onChange={(event) => onChange(event.target.checked)}
          className={classes(
            'peer block size-full appearance-none rounded-[5px] border border-line-strong bg-surface',
            'transition-colors checked:border-ink checked:bg-ink disabled:opacity-50',
            !disabled && 'cursor-pointer',
          )}
        />
        <Check
          aria-hidden
          strokeWidth={3.5}
          className="pointer-events-none absolute inset-[2px] size-[14px] text-surface opacity-0 peer-checked:opacity-100"
        />
      </span>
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

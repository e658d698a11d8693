/** A control with its label above and a hint or an error below. */

import type { ReactNode } from 'react';
import { classes } from './classes.ts';

export interface FieldProps {
  label: ReactNode;
  /** The id of the control the label names. */
  controlId: string;
  children: ReactNode;
  hint?: ReactNode;
  /** Takes the place of the hint. */
  error?: ReactNode;
  styleClass?: string;
}

export function Field({ label, controlId, children, hint, error, styleClass }: FieldProps) {
  return (
    <div className={classes('flex min-w-0 flex-col gap-1.5', styleClass)}>
      <label htmlFor={controlId} className="w-fit text-label font-semibold">
        {label}
      </label>
      {children}
      {hint && !error && <p className="text-caption text-muted">{hint}</p>}
      {error && (
        <p role="alert" className="text-caption font-medium text-danger">
          {error}
        </p>
      )}
    </div>
  );
}

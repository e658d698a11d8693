/** A control with its label above and a hint or an error below. */

import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import { Hint } from './hint.tsx';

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
      {hint && !error && <Hint>{hint}</Hint>}
      {error && (
        <p role="alert" className="text-caption font-medium text-danger">
          {error}
        </p>
      )}
    </div>
  );
}

/** The visible label above a group of controls that carries the same name itself. */
export function GroupLabel({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <span aria-hidden className="text-label font-semibold">
        {label}
      </span>
      {children}
    </div>
  );
}

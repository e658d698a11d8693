/** A group of the invoice's fields, in two columns. */

import type { ReactNode } from 'react';
import { classes } from '../../ui/controls/classes.ts';

/** For a field that takes both columns. */
export const FULL = 'col-span-full';

/** The problem to show at a field, by its path. */
export type ErrorOf = (field: string) => string | undefined;

export function FormSection({ title, wide, children }: { title: string; wide?: boolean; children: ReactNode }) {
  return (
    <fieldset className={classes('min-w-0', wide && 'lg:col-span-2')}>
      <legend className="mb-3 w-full border-b border-line pb-2 text-body font-bold">{title}</legend>
      {/* In a narrow window, half of one is too little for an invoice's number or a date. */}
      <div className="grid grid-cols-1 gap-3 min-[24rem]:grid-cols-2">{children}</div>
    </fieldset>
  );
}

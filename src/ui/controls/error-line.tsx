/** Says why something failed; without a text it takes no room. */

import type { ReactNode } from 'react';
import { classes } from './classes.ts';

export function ErrorLine({ children, styleClass }: { children?: ReactNode; styleClass?: string }) {
  if (!children) return null;
  return (
    <p role="alert" className={classes('text-label font-medium wrap-anywhere text-danger', styleClass)}>
      {children}
    </p>
  );
}

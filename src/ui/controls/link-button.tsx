/** A command that stands in a sentence, or beside the real buttons. */

import type { ReactNode } from 'react';

export const LINK_STYLE = 'w-fit rounded-key text-left font-semibold text-accent-ink underline underline-offset-2';

export function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button type="button" className={LINK_STYLE} onClick={onClick}>
      {children}
    </button>
  );
}

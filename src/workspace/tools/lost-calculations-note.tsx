/** Shown before a form loses its scripts, and with them its totals and the fields that come with a choice. */

import type { ReactNode } from 'react';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from './contributions.ts';

export function LostCalculationsNote({ doc: { proxy }, children }: DocumentProps & { children: ReactNode }) {
  const { value: calculated } = useLoaded(() => proxy.getCalculationOrderIds(), [proxy]);
  return (
    !!calculated?.length && (
      <Note tone="warn">
        Das Formular rechnet dann nicht mehr und blendet keine Felder mehr ein oder aus. {children}
      </Note>
    )
  );
}

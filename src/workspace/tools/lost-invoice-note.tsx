/** Shown before an e-invoice loses its XML file, and with it what makes it one. */

import type { ReactNode } from 'react';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { carriesInvoice } from './carries-invoice.ts';
import type { DocumentProps } from './contributions.ts';

export function LostInvoiceNote({ doc: { proxy }, children }: DocumentProps & { children: ReactNode }) {
  const { value: isInvoice } = useLoaded(() => carriesInvoice(proxy), [proxy]);
  return isInvoice && <Note tone="warn">{children}</Note>;
}

/** Shown before an e-invoice loses its XML file, and with it what makes it one. */

import type { ReactNode } from 'react';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { attachmentNames, INVOICE_ATTACHMENTS } from '../files/open-notices.ts';
import type { DocumentProps } from './contributions.ts';

export function LostInvoiceNote({ doc: { proxy }, children }: DocumentProps & { children: ReactNode }) {
  const { value: names = [] } = useLoaded(() => attachmentNames(proxy), [proxy]);
  return names.some((name) => INVOICE_ATTACHMENTS.test(name)) && <Note tone="warn">{children}</Note>;
}

/** What a tool shows in place of its controls when the document is a dynamic form. */

import { TextCursorInput } from 'lucide-react';
import type { ReactNode } from 'react';
import { ONLY_FIELDS } from '../pdf/xfa/hidden-pages.ts';
import { EmptyState } from '../ui/controls/empty-state.tsx';

export function OnlyFields({ children }: { children?: ReactNode }) {
  return (
    <EmptyState icon={<TextCursorInput aria-hidden />} title={ONLY_FIELDS}>
      {children}
    </EmptyState>
  );
}

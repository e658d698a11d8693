/** Shown before a document goes out that still holds what people may take for gone. */

import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { warningsOf } from './staying-text.ts';

export function StayingTextNotes({ doc: { bytes, password } }: DocumentProps) {
  const { value: warnings = [] } = useLoaded((signal) => warningsOf(bytes, password, signal), [bytes, password]);
  return warnings.map((warning) => (
    <Note key={warning} tone="warn">
      {warning}
    </Note>
  ));
}

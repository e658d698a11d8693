/** The button that starts and stops reading aloud, in the toolbar and in the text view. */

import { Volume2 } from 'lucide-react';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { isReadAloud, readAloudStore, toggleReadAloud } from './read-aloud.ts';
import { canSpeak } from './speech.ts';

export function ReadAloudToggle({ documentId }: { documentId: string }) {
  const active = readAloudStore((state) => isReadAloud(documentId, state));
  if (!canSpeak()) return null;
  return (
    <IconButton
      label={active ? 'Vorlesen beenden' : 'Vorlesen'}
      shortcut="Strg+Umschalt+Y"
      active={active}
      onClick={() => toggleReadAloud(documentId)}
    >
      <Volume2 aria-hidden />
    </IconButton>
  );
}

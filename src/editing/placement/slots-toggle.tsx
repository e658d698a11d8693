/** The toolbar's button that shows or hides the fillable places. */

import { TextCursorInput } from 'lucide-react';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { textPlacementStore } from './text-placement.ts';

export function SlotsToggle() {
  const isShown = textPlacementStore((state) => state.showSlots);
  return (
    <IconButton
      label={isShown ? 'Ausfüllbare Stellen ausblenden' : 'Ausfüllbare Stellen zeigen'}
      active={isShown}
      onClick={() => textPlacementStore.getState().toggleSlots()}
    >
      <TextCursorInput aria-hidden />
    </IconButton>
  );
}

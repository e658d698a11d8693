/** The toolbar's button that shows or hides the fillable places. */

import { TextCursorInput } from 'lucide-react';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { slotsShownStore } from './slots-shown.ts';

/**
 * The label names what a press will do, while `active` tells the present state. Both come from the
 * shared store, so the button and the overlays change together.
 */
export function SlotsToggle() {
  const isShown = slotsShownStore((state) => state.isShown);
  return (
    <IconButton
      label={isShown ? 'Ausfüllbare Stellen ausblenden' : 'Ausfüllbare Stellen zeigen'}
      active={isShown}
      onClick={() => slotsShownStore.getState().toggle()}
    >
      <TextCursorInput aria-hidden />
    </IconButton>
  );
}

/** Shows the one global dialog that is open. */

import { dialogStore } from '../../../ui/dialog-store.ts';
import { PartBoundary } from '../../../ui/part-boundary.tsx';
import { contributed } from '../../tools/contributed.ts';

/**
 * The key ties the boundary to one dialog: when `current` changes, the old subtree unmounts
 * instead of handing its state to the next.
 */
export function GlobalDialogs() {
  const current = dialogStore((state) => state.current);
  const View = current && contributed.dialogs[current];
  if (!View) return null;
  return (
    <PartBoundary key={current} onGone={dialogStore.getState().close}>
      <View />
    </PartBoundary>
  );
}

/** Shows the one global dialog that is open. */

import { dialogStore } from '../../../ui/dialog-store.ts';
import { PartBoundary } from '../../../ui/part-boundary.tsx';
import { DIALOG_VIEWS } from '../tool-registry.ts';

export function GlobalDialogs() {
  const current = dialogStore((state) => state.current);
  const View = current && DIALOG_VIEWS[current];
  if (!View) return null;
  return (
    <PartBoundary key={current} onGone={dialogStore.getState().close}>
      <View />
    </PartBoundary>
  );
}

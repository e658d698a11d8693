/** Shows the one global dialog that is open. */

import { dialogStore } from '../../../ui/dialog-store.ts';
import { DIALOG_VIEWS } from '../tool-registry.ts';

export function GlobalDialogs() {
  const current = dialogStore((state) => state.current);
  const View = current && DIALOG_VIEWS[current];
  return View ? <View /> : null;
}

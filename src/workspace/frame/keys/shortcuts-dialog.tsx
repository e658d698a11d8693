/** The list of keys. */

import { Dialog } from '../../../ui/controls/dialog.tsx';
import { Shortcut } from '../../../ui/controls/shortcut-badge.tsx';
import { dialogStore } from '../../../ui/dialog-store.ts';
import { SHORTCUT_GROUPS } from './shortcut-groups.ts';

/**
 * `open` is fixed, so the dialog can't hide itself: closing only tells the dialog store, and the
 * list goes when its parent no longer renders it.
 */
export function ShortcutsDialog() {
  // The groups flow into two columns from the `sm` width on. `break-inside-avoid` keeps a group
  // from being split between them, and the group titles serve as React keys, so they must differ.
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && dialogStore.getState().close()}
      width="lg"
      title="Tastenkürzel"
      description="Einige Kombinationen wirken nur, soweit der Browser sie der Seite überlässt."
    >
      <div className="columns-1 gap-10 sm:columns-2">
        {SHORTCUT_GROUPS.map(({ title, rows }) => (
          <section key={title} className="mb-6 break-inside-avoid">
            <h3 className="mb-1 text-label font-bold">{title}</h3>
            <dl className="text-label">
              {rows.map(([keys, label]) => (
                <div key={keys} className="flex min-h-9 items-center justify-between gap-4 border-line border-b py-1.5">
                  <dt>{label}</dt>
                  <dd className="shrink-0">
                    <Shortcut>{keys}</Shortcut>
                  </dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
      </div>
    </Dialog>
  );
}

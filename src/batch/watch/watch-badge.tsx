/** Says in the top bar that a folder is being watched, and leads to the dialog. */

import { FolderSync } from 'lucide-react';
import { Button } from '../../ui/controls/button.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { watchStore } from './watch-store.ts';

export function WatchBadge() {
  const watch = watchStore((state) => state.watch);
  if (!watch) return null;
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={<FolderSync aria-hidden />}
      onClick={() => dialogStore.getState().open('actions')}
    >
      <span className="max-w-56 truncate max-md:sr-only">{`Überwacht „${watch.input.name}“`}</span>
    </Button>
  );
}

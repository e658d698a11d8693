/** The button that asks for one file, and the name of the one that is chosen. */

import { Button } from './button.tsx';

export function FileChoice({ id, name, onChoose }: { id?: string; name?: string; onChoose: () => void }) {
  return (
    <div className="flex items-center gap-3">
      <Button id={id} size="sm" onClick={onChoose}>
        {name ? 'Andere Datei' : 'Datei wählen'}
      </Button>
      <span title={name} className="min-w-0 truncate text-label text-muted">
        {name ?? 'Keine Datei gewählt'}
      </span>
    </div>
  );
}

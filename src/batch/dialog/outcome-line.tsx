/** A file's name with a mark for what became of it, in the file list and in the watch's log. */

import { FileText } from 'lucide-react';
import { ToneSign } from '../../ui/controls/lists/finding.tsx';

interface OutcomeLineProps {
  name: string;
  /** Makes it a failure. */
  error?: string;
  /** Makes it a success, also when empty. */
  notes?: readonly string[];
  /** Stands below the name unless it failed. */
  detail?: string;
  /** To be known before anything became of it. */
  warning?: string;
}

function Mark({ error, notes }: OutcomeLineProps) {
  if (error) return <ToneSign tone="danger" label="fehlgeschlagen" />;
  if (notes) return <ToneSign tone="ok" label="bearbeitet" />;
  return <FileText aria-hidden className="mt-0.5 size-4 shrink-0 text-muted" />;
}

export function OutcomeLine(props: OutcomeLineProps) {
  const { name, error, notes = [], detail, warning } = props;
  const remarks = [warning ?? [], notes].flat();
  return (
    <div className="flex min-w-0 flex-1 gap-2.5">
      <Mark {...props} />
      <div className="min-w-0 flex-1 break-words text-caption">
        <p className="font-medium text-label">{name}</p>
        {error ? <p className="text-danger">{error}</p> : <p className="text-muted">{detail}</p>}
        {remarks.length > 0 && <p className="text-warn">{remarks.join(' ')}</p>}
      </div>
    </div>
  );
}

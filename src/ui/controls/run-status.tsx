/** Shows a run of `useRun`: its progress with a way to cancel, afterwards its error, else nothing. */

import type { Run } from '../use-run.ts';
import { Button } from './button.tsx';
import { ErrorLine } from './error-line.tsx';
import { ProgressBar } from './progress-bar.tsx';

interface RunStatusProps {
  run: Omit<Run, 'start'>;
  /** Names the bar, and stands above it until the run reports a text of its own. */
  label: string;
  /** False where the run can't be stopped, or the dialog has its own button for it. */
  cancellable?: boolean;
}

export function RunStatus({ run, label, cancellable = true }: RunStatusProps) {
  if (!run.busy) return <ErrorLine>{run.error}</ErrorLine>;
  return (
    <div className="flex items-center gap-3">
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <p role="status" className="truncate text-caption text-muted tabular-nums">
          {run.text ?? label}
        </p>
        <ProgressBar label={label} value={run.progress} />
      </div>
      {cancellable && (
        <Button variant="ghost" size="sm" onClick={run.cancel}>
          Abbrechen
        </Button>
      )}
    </div>
  );
}

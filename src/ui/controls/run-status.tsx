/** Shows a run of `useRun`: its progress with a way to cancel, afterwards its error, else nothing. */

import { useEffect, useRef } from 'react';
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
  const status = useRef<HTMLDivElement>(null);
  // Below a long list nobody would see that anything happens.
  useEffect(() => {
    if (run.busy) status.current?.scrollIntoView({ block: 'nearest' });
  }, [run.busy]);

  if (!run.busy) return <ErrorLine>{run.error}</ErrorLine>;
  return (
    <div ref={status}>
      <p role="status" className="line-clamp-2 text-caption text-muted tabular-nums wrap-anywhere">
        {run.text ?? label}
      </p>
      <div className="flex min-h-8 items-center gap-3">
        <ProgressBar label={label} value={run.progress} />
        {cancellable && (
          <Button variant="ghost" size="sm" onClick={run.cancel}>
            Abbrechen
          </Button>
        )}
      </div>
    </div>
  );
}

/** How far a task is, or that it runs. */

interface ProgressBarProps {
  /** 0 to 1, or null when the amount isn't known. */
  value: number | null;
  /** Accessible name. */
  label?: string;
}

export function ProgressBar({ value, label }: ProgressBarProps) {
  const percent = value === null ? null : Math.min(100, Math.max(0, value * 100));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent === null ? undefined : Math.round(percent)}
      className="h-1.5 w-full overflow-hidden rounded-full bg-track"
    >
      {percent === null ? (
        <div className="pv-sweep h-full w-1/3 rounded-full bg-accent" />
      ) : (
        <div
          className="h-full rounded-full bg-accent transition-[width] duration-240"
          style={{ width: `${Math.max(2, percent)}%` }}
        />
      )}
    </div>
  );
}

/** The findings of a check in the properties, and the section around them that runs it. */

import { CircleCheck, CircleQuestionMark, CircleX, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../ui/controls/classes.ts';

/** The gravest first. */
const VERDICT_STYLES = {
  fail: { Icon: CircleX, color: 'text-danger' },
  warn: { Icon: TriangleAlert, color: 'text-warn' },
  ok: { Icon: CircleCheck, color: 'text-ok' },
  manual: { Icon: CircleQuestionMark, color: 'text-muted' },
};

type Verdict = keyof typeof VERDICT_STYLES;

/** The first shape of each icon is its outline, the others are the sign inside. */
const FILLED = '[&>:first-child]:fill-current [&>:not(:first-child)]:stroke-surface';

interface FindingProps {
  verdict: Verdict;
  /** What screen readers say for the icon. */
  label?: string;
  title: string;
  detail?: string;
  children?: ReactNode;
}

export function Finding({ verdict, label, title, detail, children }: FindingProps) {
  const { Icon, color } = VERDICT_STYLES[verdict];
  return (
    <li className="flex gap-2 text-label">
      <Icon role="img" aria-label={label} className={classes('mt-0.5 size-4 shrink-0', FILLED, color)} />
      <div className="min-w-0 wrap-anywhere">
        <p className="font-medium">{title}</p>
        {detail && <p className="text-caption text-muted">{detail}</p>}
        {children}
      </div>
    </li>
  );
}

interface FindingListProps {
  items: readonly { id: string; verdict: Verdict; title: string; detail?: string }[];
  /** What screen readers say for each icon. */
  labels: Partial<Record<Verdict, string>>;
}

export function FindingList({ items, labels }: FindingListProps) {
  const sorted = Object.keys(VERDICT_STYLES).flatMap((verdict) => items.filter((item) => item.verdict === verdict));
  return (
    <ul className="flex flex-col gap-2.5">
      {sorted.map(({ id, verdict, title, detail }) => (
        <Finding key={id} verdict={verdict} label={labels[verdict]} title={title} detail={detail} />
      ))}
    </ul>
  );
}

export function CheckSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} aria-live="polite" className="flex flex-col gap-3">
      <h3 className="text-label font-bold">{title}</h3>
      {children}
    </section>
  );
}

/** The findings of a check in the properties, and the section around them that runs it. */

import type { ReactNode } from 'react';
import { Finding } from '../ui/controls/lists/finding.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';

/** The gravest first. */
const VERDICT_TONES = { fail: 'danger', warn: 'warn', ok: 'ok', manual: 'neutral' } as const;

type Verdict = keyof typeof VERDICT_TONES;

interface FindingListProps {
  items: readonly { id: string; verdict: Verdict; title: string; detail?: string }[];
  /** What screen readers say for each icon. */
  labels: Partial<Record<Verdict, string>>;
}

export function FindingList({ items, labels }: FindingListProps) {
  const sorted = Object.keys(VERDICT_TONES).flatMap((verdict) => items.filter((item) => item.verdict === verdict));
  return (
    <ul className="flex flex-col gap-2.5">
      {sorted.map(({ id, verdict, title, detail }) => (
        <Finding key={id} tone={VERDICT_TONES[verdict]} label={labels[verdict]} title={title} detail={detail} />
      ))}
    </ul>
  );
}

export function CheckSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <PanelSection title={title}>
      <div aria-live="polite" className="flex flex-col gap-3">
        {children}
      </div>
    </PanelSection>
  );
}

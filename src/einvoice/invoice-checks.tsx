/** What the checks say about an invoice: first whether it is valid, then what is wrong, the rest on request. */

import { ChevronRight, CircleAlert, CircleCheck, type LucideIcon, TriangleAlert } from 'lucide-react';
import { classes } from '../ui/controls/classes.ts';
import type { InvoiceRuleResult } from './rules/rule-values.ts';

interface Verdict {
  icon: LucideIcon;
  label: string;
  color: string;
  ground: string;
}

const ERROR: Verdict = { icon: CircleAlert, label: 'Fehler', color: 'text-danger', ground: 'bg-danger-soft' };
const HINT: Verdict = { icon: TriangleAlert, label: 'Hinweis', color: 'text-warn', ground: 'bg-warn-soft' };
const MET: Verdict = { icon: CircleCheck, label: 'erfüllt', color: 'text-ok', ground: 'bg-ok-soft' };

function summarize(errors: number, hints: number): [Verdict, text: string] {
  if (errors > 0) {
    return [ERROR, `${errors === 1 ? 'Ein' : errors} Fehler: Die Rechnung entspricht nicht der Norm.`];
  }
  if (hints > 0) return [HINT, `Gültig, mit ${hints === 1 ? 'einem Hinweis' : `${hints} Hinweisen`}.`];
  return [MET, 'Gültig: alle Regeln erfüllt.'];
}

function RuleList({ rules, verdict }: { rules: readonly InvoiceRuleResult[]; verdict: Verdict }) {
  const { icon: Icon, label, color } = verdict;
  return rules.map(({ id, text }, index) => (
    <li key={index} className="flex gap-2.5 py-1.5">
      <Icon role="img" aria-label={label} className={classes('mt-0.5 size-4 shrink-0', color)} />
      <p className="min-w-0 wrap-anywhere">
        {text} <span className="inline-block text-faint">({id})</span>
      </p>
    </li>
  ));
}

function CheckResults({ rules }: { rules: readonly InvoiceRuleResult[] }) {
  const failed = rules.filter(({ ok }) => !ok);
  const errors = failed.filter(({ level }) => level !== 'warning');
  const hints = failed.filter(({ level }) => level === 'warning');
  const met = rules.filter(({ ok }) => ok);
  const [{ icon: Icon, color, ground }, summary] = summarize(errors.length, hints.length);
  return (
    <>
      <p className={classes('mt-3 flex gap-2.5 rounded-field px-3 py-2.5 font-semibold', color, ground)}>
        <Icon aria-hidden className="mt-0.5 size-4 shrink-0" />
        {summary}
      </p>
      {failed.length > 0 && (
        <ul className="mt-3">
          <RuleList rules={errors} verdict={ERROR} />
          <RuleList rules={hints} verdict={HINT} />
        </ul>
      )}
      {met.length > 0 && (
        <details className="group mt-3 border-t border-line pt-3">
          <summary className="flex list-none items-center gap-1.5 rounded-key font-semibold [&::-webkit-details-marker]:hidden">
            <ChevronRight aria-hidden className="size-4 text-muted transition-transform group-open:rotate-90" />
            {met.length === 1 ? 'Eine erfüllte Regel' : `${met.length} erfüllte Regeln`}
          </summary>
          <ul className="mt-2 text-caption">
            <RuleList rules={met} verdict={MET} />
          </ul>
        </details>
      )}
      <p className="mt-3 border-t border-line pt-3 text-caption text-muted">
        Der Aufbau nach dem offiziellen XML-Schema und die Geschäftsregeln der EN 16931 und der XRechnung mit
        Codelisten, wie sie der KoSIT-Validator prüft.
      </p>
    </>
  );
}

export function InvoiceChecks({ rules }: { rules: readonly InvoiceRuleResult[] | null }) {
  return (
    <section aria-labelledby="invoice-checks" className="rounded-panel bg-surface p-5 text-label shadow-page">
      <h3 id="invoice-checks" className="text-body font-bold">
        Prüfung
      </h3>
      {rules ? <CheckResults rules={rules} /> : <p className="mt-3 text-muted">Wird gelesen …</p>}
    </section>
  );
}

/** What the checks say about an invoice: first whether it is valid, then what is wrong, the rest on request. */

import { Disclosure } from '../ui/controls/disclosure.tsx';
import { Waiting } from '../ui/controls/hint.tsx';
import { Finding } from '../ui/controls/lists/finding.tsx';
import { Note } from '../ui/controls/note.tsx';
import type { Tone } from '../ui/controls/tones.ts';
import { type InvoiceRuleResult, publishedRuleId } from './rules/rule-values.ts';

/**
 * The tone colours the finding or the note; the label is what a single finding carries.
 */
type Verdict = { tone: Tone; label: string };

const ERROR: Verdict = { tone: 'danger', label: 'Fehler' };
const HINT: Verdict = { tone: 'warn', label: 'Hinweis' };
const MET: Verdict = { tone: 'ok', label: 'erfüllt' };

/**
 * Errors outrank hints: with two errors and one hint the sentence is "2 Fehler: …", and the hint
 * shows only in the list below. One of a kind is written as a word, "Ein" or "einem Hinweis".
 */
function summarize(errors: number, hints: number): [Verdict, text: string] {
  if (errors > 0) {
    return [ERROR, `${errors === 1 ? 'Ein' : errors} Fehler: Die Rechnung entspricht nicht der Norm.`];
  }
  if (hints > 0) return [HINT, `Gültig, mit ${hints === 1 ? 'einem Hinweis' : `${hints} Hinweisen`}.`];
  return [MET, 'Gültig: alle Regeln erfüllt.'];
}

/**
 * Keyed by position, so two results with the same rule id don't clash. The verdict is the same for
 * the whole list, which is why the caller sorts the rules first.
 */
function RuleList({ rules, verdict }: { rules: readonly InvoiceRuleResult[]; verdict: Verdict }) {
  return rules.map(({ id, text }, index) => (
    <Finding
      key={index}
      {...verdict}
      title={
        <>
          {text} <span className="inline-block text-faint">({publishedRuleId(id)})</span>
        </>
      }
    />
  ));
}

function CheckResults({ rules }: { rules: readonly InvoiceRuleResult[] }) {
  const failed = rules.filter(({ ok }) => !ok);
  // Whatever isn't a 'warning' counts as an error, a failed rule without a level too, so none
  // drops out of both lists.
  const errors = failed.filter(({ level }) => level !== 'warning');
  const hints = failed.filter(({ level }) => level === 'warning');
  // Goes by `ok` alone: a met rule of level 'warning' is listed here as well.
  const met = rules.filter(({ ok }) => ok);
  // Only the tone is taken from the verdict, as the sentence replaces its label.
  const [{ tone }, summary] = summarize(errors.length, hints.length);
  return (
    <>
      <Note tone={tone} title={summary} />
      {failed.length > 0 && (
        <div>
          {/* Most rules are worded as what they demand. */}
          <p className="mb-1.5 text-caption text-muted">Nicht erfüllt:</p>
          <ul className="flex flex-col gap-2.5">
            <RuleList rules={errors} verdict={ERROR} />
            <RuleList rules={hints} verdict={HINT} />
          </ul>
        </div>
      )}
      {met.length > 0 && (
        <Disclosure summary={met.length === 1 ? 'Eine erfüllte Regel' : `${met.length} erfüllte Regeln`}>
          <ul className="mt-2 flex flex-col gap-2.5">
            <RuleList rules={met} verdict={MET} />
          </ul>
        </Disclosure>
      )}
      <p className="border-t border-line pt-3 text-caption text-muted">
        Der Aufbau nach dem offiziellen XML-Schema und die Geschäftsregeln der EN 16931 und der XRechnung mit
        Codelisten, wie sie der KoSIT-Validator prüft.
      </p>
    </>
  );
}

/**
 * Null stands for checks that still run and shows the waiting text. An empty list is truthy, so it
 * counts as a finished check.
 */
export function InvoiceChecks({ rules }: { rules: readonly InvoiceRuleResult[] | null }) {
  return (
    <section
      aria-labelledby="invoice-checks"
      className="flex flex-col gap-3 rounded-panel bg-surface p-5 text-label shadow-page"
    >
      <h3 id="invoice-checks" className="text-body font-bold">
        Prüfung
      </h3>
      {rules ? <CheckResults rules={rules} /> : <Waiting>Wird geprüft …</Waiting>}
    </section>
  );
}

/** One finding of the accessibility check. */

export type Verdict = 'pass' | 'fail' | 'warn' | 'manual';

export interface CheckItem {
  /** Those about the structure tree begin with "ua-". */
  id: string;
  title: string;
  /** "warn" is only a hint; "manual" is for a person to judge. */
  verdict: Verdict;
  detail: string;
  /** The clauses that were tested. */
  rule: string;
  /** Whether the program can repair it. */
  fixable?: boolean;
}

export type Outcome = Pick<CheckItem, 'verdict' | 'detail'> & Partial<Pick<CheckItem, 'rule' | 'fixable'>>;

/** A line of a table of checks. Without an outcome it doesn't apply to the document. */
export interface Check<Facts> extends Pick<CheckItem, 'id' | 'title' | 'rule'> {
  run(facts: Facts): Outcome | undefined;
}

export const pass = (detail: string): Outcome => ({ verdict: 'pass', detail });
export const fail = (detail: string): Outcome => ({ verdict: 'fail', detail });
export const warn = (detail: string): Outcome => ({ verdict: 'warn', detail });

/** Whatever the verdict: only what isn't passed is offered for repair. */
export const repairable = (outcome: Outcome): Outcome => ({ ...outcome, fixable: true });

export function runChecks<Facts>(checks: readonly Check<Facts>[], facts: Facts): CheckItem[] {
  return checks.flatMap(({ run, ...check }) => {
    const outcome = run(facts);
    return outcome ? [{ ...check, ...outcome }] : [];
  });
}

export function isRepairable({ fixable, verdict }: CheckItem): boolean {
  return fixable === true && verdict !== 'pass';
}

export function countVerdicts(items: readonly CheckItem[]): Record<Verdict, number> {
  const counts = { pass: 0, fail: 0, warn: 0, manual: 0 };
  for (const { verdict } of items) counts[verdict]++;
  return counts;
}

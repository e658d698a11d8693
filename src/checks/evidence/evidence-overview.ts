/** The five lines at the top of the evidence. */

import type { Tone } from '../../pdf/typesetting/page-ink.ts';
import { pluralCount } from '../../ui/formats.ts';
import { summarizeSignatures } from '../../validation/signature-summary.ts';
import { countVerdicts } from '../accessibility/check-item.ts';
import type { ConformanceEvidence } from './collect-evidence.ts';

interface EvidenceRow {
  label: string;
  text: string;
  tone: Tone;
}

/**
 * Turns the evidence into one sentence or more and the tone of the row, without changing anything.
 */
type Summary = (evidence: ConformanceEvidence) => [text: string, tone: Tone];

export const countRules = (count: number) => pluralCount(count, 'Regel', 'Regeln');

const archive: Summary = ({ pdfa: { claim, checks } }) => {
  const failed = checks.filter(({ ok }) => !ok).length;
  // Without a claim, failed rules are no broken promise, so the row stays muted. With three
  // failures it says that three rules would still have to be met.
  if (!claim) {
    const outlook = failed
      ? `${countRules(failed)} wären für PDF/A noch zu erfüllen.`
      : 'Die Vorprüfung findet nichts, was dagegen spricht.';
    return [`Keine PDF/A-Erklärung. ${outlook}`, 'muted'];
  }
  // Part 2 with conformance "B" gives "PDF/A-2b".
  const claimed = `Erklärt PDF/A-${claim.part}${claim.conformance.toLowerCase()}.`;
  return failed
    ? [`${claimed} ${countRules(failed)} der Vorprüfung nicht erfüllt.`, 'bad']
    : [`${claimed} Alle Regeln der Vorprüfung erfüllt.`, 'ok'];
};

/**
 * The worst verdict sets the tone: a single failure makes it bad, and warnings count only where
 * nothing fails. Items left for a person don't affect it.
 */
const access: Summary = ({ accessibility }) => {
  const { pass, fail, warn, manual } = countVerdicts(accessibility);
  return [
    `${pass} erfüllt, ${fail} nicht erfüllt, ${warn} Hinweise, ${manual} von Hand zu prüfen.`,
    fail ? 'bad' : warn ? 'warn' : 'ok',
  ];
};

const signed: Summary = ({ signatures }) => {
  if (signatures.length === 0) return ['Keine digitalen Signaturen.', 'muted'];
  // The evidence holds no long-term results, so an empty map is handed over.
  return summarizeSignatures({ signatures, longTerm: new Map() });
};

const billing: Summary = ({ invoice }) => {
  if (!invoice) return ['Keine eingebettete E-Rechnung.', 'muted'];
  // A failed rule is a hint only if its level is "warning"; one without a level counts as an
  // error. Of three rules, one failed without a level, one failed as a warning and one passed, so
  // `failed` has 2 entries, `hints` is 1 and `errors` is 1. Hints alone leave the tone at ok.
  const failed = invoice.rules.filter(({ ok }) => !ok);
  const hints = failed.filter(({ level }) => level === 'warning').length;
  const errors = failed.length - hints;
  const sentences = [
    `${invoice.profile} in ${invoice.file}.`,
    errors ? `${countRules(errors)} nicht erfüllt.` : 'Alle geprüften Regeln erfüllt.',
  ];
  if (hints) sentences.push(`${pluralCount(hints, 'Hinweis', 'Hinweise')}.`);
  return [sentences.join(' '), errors ? 'bad' : 'ok'];
};

/**
 * The keys are the kinds of protection. `security` swaps the text "AES-256" for another wording,
 * so that spelling has to stay as it is in both encrypted texts.
 */
const ENCRYPTION = {
  certificates: 'Für Zertifikate verschlüsselt (AES-256).',
  password: 'Mit Kennwort verschlüsselt (AES-256).',
  none: 'Nicht verschlüsselt.',
};

const security: Summary = ({ protection, hasOlderCipher, scripts, attachments }) => {
  const sentences = [
    hasOlderCipher ? ENCRYPTION[protection].replace('AES-256', 'älteres Verfahren') : ENCRYPTION[protection],
    scripts ? 'Enthält Skripte.' : 'Keine Skripte.',
    attachments.length > 0 ? `${pluralCount(attachments.length, 'Anlage', 'Anlagen')}.` : 'Keine Anlagen.',
  ];
  // Only scripts raise the tone. A missing encryption or an attachment is stated without a
  // warning.
  return [sentences.join(' '), scripts ? 'warn' : 'ok'];
};

/**
 * The keys are printed as labels, and their order is the order of the rows.
 */
const SUMMARIES = {
  'PDF/A': archive,
  Barrierefreiheit: access,
  Signaturen: signed,
  'E-Rechnung': billing,
  Sicherheit: security,
};

export function evidenceOverview(evidence: ConformanceEvidence): EvidenceRow[] {
  return Object.entries(SUMMARIES).map(([label, summarize]) => {
    const [text, tone] = summarize(evidence);
    return { label, text, tone };
  });
}

/** The one sentence in which reports sum up a document's signatures. */

import type { Tone } from '../pdf/typesetting/page-ink.ts';
import type { CheckedSignatures } from './signature-checks.ts';
import { classifyDocument, invalidReason, type SignatureState, uncheckedReason } from './signature-state.ts';
import { describeDocumentState } from './signature-texts.ts';

/**
 * Keyed by `SignatureState`, so a new state won't compile until it has a tone. 'changed' stays at
 * 'warn'; 'bad' is kept for invalid signatures.
 */
const SUMMARY_TONES: Record<SignatureState, Tone> = {
  intact: 'ok',
  unchecked: 'muted',
  unconfirmed: 'warn',
  appended: 'warn',
  changed: 'warn',
  invalid: 'bad',
};

export function summarizeSignatures({ signatures, longTerm }: CheckedSignatures): [text: string, tone: Tone] {
  // Must come first: without signatures `classifyDocument` would take the maximum of nothing, and
  // the state would be undefined.
  if (signatures.length === 0) return ['Das Dokument enthält keine digitalen Signaturen.', 'ok'];
  const count = signatures.length === 1 ? 'Eine Signatur' : `${signatures.length} Signaturen`;
  const state = classifyDocument(signatures, longTerm);
  const tone = SUMMARY_TONES[state];
  const invalid = signatures.filter((signature) => invalidReason(signature, longTerm.get(signature))).length;
  // An invalid signature makes the whole document's state 'invalid', so the tone is 'bad' here and
  // other findings are left unsaid.
  if (invalid > 0) return [`${count}, davon ${invalid} ungültig.`, tone];
  const unchecked = signatures.filter(uncheckedReason).length;
  const counted = unchecked > 0 ? `davon ${unchecked} nicht prüfbar` : 'die signierten Fassungen sind unverändert';
  // An unchecked state is already told by the count. Other states add a sentence, which comes
  // without a full stop.
  const more = state === 'intact' || state === 'unchecked' ? '' : ` ${describeDocumentState(signatures, state)}.`;
  return [`${count}, ${counted}.${more}`, tone];
}

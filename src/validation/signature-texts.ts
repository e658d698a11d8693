/** How the results of a check are worded, where bar, panel and report say the same or a rule decides the words. */

import type { Certificate } from '../crypto/certificate.ts';
import type { DnAttributes } from '../crypto/names.ts';
import { formatDate } from '../ui/formats.ts';
import { type SignatureInfo, validTimestamp } from './read-signatures.ts';
import type { LaterNote } from './revisions/later-annotations.ts';
import { CHANGES } from './revisions/later-changes.ts';
import { REVOCATION_STATUS_TEXTS } from './revocation/answer.ts';
import type { LongTermInfo } from './revocation/long-term-info.ts';
import { breaksCertification, doubtAbout, type SignatureState, uncheckedReason } from './signature-state.ts';
import type { EidasInfo, Qualification } from './trust/qualification.ts';

/**
 * Missing and empty parts are dropped before joining, so no stray commas appear: a name with just
 * CN 'A' and C 'DE' becomes 'A, DE', and one without these parts gives an empty string.
 */
export function formatDistinguishedName({ CN, O, OU, L, C }: DnAttributes): string {
  return [CN, O, OU, L, C].filter(Boolean).join(', ');
}

/**
 * RSA keys are described by their size and EC keys by their curve. For other types the algorithm's
 * bare OID is shown, so the reader still gets something to look up.
 */
export function describeKey({ key }: Certificate): string {
  if (key.type === 'RSA') return `RSA, ${key.bits} Bit`;
  return key.type === 'EC' ? `ECDSA, ${key.curve}` : key.oid;
}

/** Empty when the signature names none. */
export function describeFormat(signature: SignatureInfo, longTerm?: LongTermInfo): string {
  // Document time stamps are settled before `pades` is looked at, so that flag has no effect on
  // them.
  if (signature.kind === 'timestamp') return 'Dokumentzeitstempel (ETSI.RFC3161)';
  if (!signature.pades) return signature.subFilter;
  // A level from the long-term information wins. Without one, a valid time stamp makes the
  // difference between B-T and B-B.
  return `PAdES ${longTerm?.level ?? (validTimestamp(signature) ? 'B-T' : 'B-B')} (ETSI.CAdES.detached)`;
}

/**
 * The page is left out when it is undefined or 0. A visible field 'Feld1' on page 3 gives 'Feld1,
 * Seite 3'; an invisible one without a page gives 'Feld1, unsichtbar'.
 */
export function describeField({ field, page, visible }: SignatureInfo): string {
  return `${field}${page ? `, Seite ${page}` : ''}${visible ? '' : ', unsichtbar'}`;
}

/**
 * Exported so that the report can put its own prefix before the same words that
 * `describeIntegrity` returns bare.
 */
export const UNCHANGED = 'Das Dokument ist seit dieser Signatur unverändert.';
export const ONLY_ARCHIVED =
  'Das Dokument ist seit dieser Signatur unverändert; danach kamen nur Zeitstempel und Validierungsdaten hinzu.';

/**
 * Used by `describeIntegrity`. The report's result row passes a shorter list of examples instead,
 * which is why `describeAppended` takes them as a parameter.
 */
const LATER_EXAMPLES = 'etwa eine weitere Signatur, Kommentare oder Formulareingaben';

/** What came after the signed revision, as a sentence. */
export function describeAppended(signature: SignatureInfo, examples: string): string {
  // Tested first because a breach of the certification outweighs the kind of change: even a
  // comment is reported this way if the certification rules it out.
  if (breaksCertification(signature)) {
    const rule = signature.allowedChanges === CHANGES.nothing ? 'jede Änderung ausschließt' : 'das nicht erlaubt';
    return `Danach wurde etwas angehängt, obwohl die Zertifizierung ${rule}.`;
  }
  // This kind and the next are matched by exact value before the comparison further down, which
  // knows nothing but the order of the numbers and would word them too generally.
  if (signature.laterChanges === CHANGES.refilled) {
    return 'Danach wurden Felder geändert, die beim Signieren ausgefüllt oder gesperrt waren.';
  }
  if (signature.laterChanges === CHANGES.covering) {
    return 'Danach wurde etwas angehängt, das Text der signierten Fassung verdeckt, ergänzt oder ersetzt.';
  }
  // Relies on the values in `CHANGES` rising with gravity. A kind inserted there in the wrong
  // place would get the wrong sentence here, and a wrong state in `classifySignature`.
  return signature.laterChanges > CHANGES.covering
    ? 'Danach wurde mehr geändert als Signaturen, Kommentare und Formulareingaben.'
    : `Danach wurde etwas angehängt, ${examples}.`;
}

/** In letters, and how many are told. */
const LONGEST_QUOTE = 80;
const MOST_NOTES = 8;

/**
 * A text of exactly 80 is left whole. A longer one is cut to 80, loses trailing blanks and gets '
 * …', so at most 82 characters stand between the marks. An undefined text gives empty marks.
 */
const quote = (text = '') => `„${text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE).trimEnd()} …` : text}“`;

/**
 * Typed by the kinds of `LaterNote`, so a new kind needs its wording before this compiles. Entries
 * such as 'drawn' ignore both quotes, which are passed regardless.
 */
const NOTE_TEXTS: Record<LaterNote['kind'], (text: string, signedText: string) => string> = {
  before: (text, signedText) => `${text} vor ${signedText}`,
  behind: (text, signedText) => `${text} hinter ${signedText}`,
  instead: (text, signedText) => `${text} statt ${signedText}`,
  written: (text) => text,
  struck: (text) => `${text} durchgestrichen`,
  drawn: () => 'Bild oder Zeichnung',
  pictured: (text) => `${text} im Bild einer Signatur`,
  unread: () => 'Schrift im Bild einer Signatur, die sich nicht lesen ließ',
};

/** What came later and may change how the signed text reads, for people to judge. Empty when nothing did. */
export function describeLaterNotes({ laterNotes }: SignatureInfo): string {
  if (laterNotes.length === 0) return '';
  const all = laterNotes.map(({ kind, text, signedText, pageNumber }) => {
    return `${NOTE_TEXTS[kind](quote(text), quote(signedText))} (Seite ${pageNumber})`;
  });
  // Duplicates are judged by the finished wording, page included: the same words on pages 2 and 3
  // stay two entries, while two long texts on one page that differ after the cut merge into one.
  // The order of first appearance is kept.
  const different = [...new Set(all)];
  const told = different.slice(0, MOST_NOTES);
  // Counted after merging, so the number refers to different entries: of 11, 8 are told and the
  // sentence ends with 'und 3 weitere'.
  const others = different.length - told.length;
  return `Nach dieser Signatur eingetragen oder ergänzt: ${told.join('; ')}${others > 0 ? ` und ${others} weitere` : ''}.`;
}

/** What the bar adds when an earlier signature has such notes. Most drawings are signatures by hand. */
export function hintAtNotes(signatures: readonly SignatureInfo[]): string {
  // Anything but 'drawn' counts as text, including 'unread', whose writing couldn't be made out
  // but is there for people to look at.
  const hasTexts = signatures.some(({ laterNotes }) => laterNotes.some(({ kind }) => kind !== 'drawn'));
  return hasTexts ? 'Einträge zwischen den Signaturen' : '';
}

/**
 * Speaks about the bytes alone. Doubts about the certificate aren't mentioned, so callers that
 * want them must ask `doubtAbout`, as the report does.
 */
export function describeIntegrity(signature: SignatureInfo): string {
  const { integrity, coversWholeFile, archivalOnlyAfter } = signature;
  if (!integrity.ok) {
    // What was appended is added just for signatures that couldn't be checked. For a failed one
    // the reason stands alone, as a remark on later changes would mean little once the signed
    // version itself doesn't hold.
    const isFollowed = integrity.unchecked && !coversWholeFile && !archivalOnlyAfter;
    return isFollowed ? `${integrity.reason} ${describeAppended(signature, LATER_EXAMPLES)}` : integrity.reason;
  }
  if (signature.kind === 'timestamp') {
    const confirmed = `${signature.signer} bestätigt, dass das Dokument zu diesem Zeitpunkt so bestand.`;
    if (coversWholeFile) return `${confirmed} Seitdem ist es unverändert.`;
    if (archivalOnlyAfter) return `${confirmed} Seitdem kamen nur Zeitstempel und Validierungsdaten hinzu.`;
    // A time stamp vouches for the state at its time and no more, so the kind of later change
    // isn't spelled out as it is for signatures below.
    return `${confirmed} Danach wurde etwas angehängt.`;
  }
  if (coversWholeFile) return UNCHANGED;
  if (archivalOnlyAfter) return ONLY_ARCHIVED;
  return `Die signierte Fassung ist unverändert. ${describeAppended(signature, LATER_EXAMPLES)}`;
}

/** Empty when the document holds no answer. */
export function describeRevocation({ answers, complete }: LongTermInfo): string {
  // Revoked certificates are collected first, and if there are any, nothing else is said: good
  // answers for the others would only distract. The date is added where the answer gives one.
  const revoked = answers.flatMap(({ subject, answer }) => {
    if (answer?.status !== 'revoked') return [];
    return [`${subject}: gesperrt${answer.revokedAt ? ` seit ${formatDate(answer.revokedAt)}` : ''}.`];
  });
  if (revoked.length > 0) return revoked.join(' ');
  // `flatMap` removes the empty arrays that stand in for missing answers, so `given.length` can be
  // set against `answers.length`, as in '2 von 3 Zertifikaten'.
  const given = answers.flatMap(({ answer }) => answer ?? []);
  if (given.length === 0) return '';
  if (!complete) {
    return `${given.length} von ${answers.length} Zertifikaten ${REVOCATION_STATUS_TEXTS.good}; für die übrigen fehlt eine Auskunft im Dokument.`;
  }
  const sources = [...new Set(given.map(({ source }) => source))].join(' und ');
  // Takes the most recent of the answers' dates. `given` isn't empty at this point, so the maximum
  // is a real time and not -Infinity.
  const newest = Math.max(...given.map(({ thisUpdate }) => thisUpdate.getTime()));
  return `Kein Zertifikat gesperrt, laut ${sources} im Dokument (Stand ${formatDate(newest)}).`;
}

/**
 * Works through the cases from least to most recognised: no service found, service not trusted at
 * that time, then the grades of trusted ones. Each step returns, so later wordings can rely on
 * `service` being set and trusted.
 */
export function describeQualification(rating: Qualification, of: 'signature' | 'timestamp' = 'signature'): string {
  const { service, period, qualified } = rating;
  if (!service) {
    return of === 'timestamp'
      ? 'Der Zeitstempeldienst steht in keiner EU-Vertrauensliste.'
      : 'Der Aussteller steht in keiner EU-Vertrauensliste.';
  }
  const provider = `${service.provider} (${service.territory})`;
  if (!rating.trusted) {
    // The status in brackets appears when a period was found for the time in question; otherwise
    // the sentence ends after the general statement.
    return `${provider} war zu diesem Zeitpunkt nicht als qualifiziert anerkannt${period ? ` (Status: ${period.status})` : ''}.`;
  }
  // Time stamps are finished here, so that the wordings about seals, signatures and signature
  // devices below can't be used for them.
  if (of === 'timestamp') {
    return qualified
      ? `Qualifizierter Zeitstempel von ${provider}.`
      : `Zeitstempel von ${provider}, anerkannt nach der Signaturrichtlinie; qualifizierte Zeitstempel gibt es erst seit eIDAS (Juli 2016).`;
  }
  // Any other kind than 'seal', including a missing one, is worded as a signature.
  const isSeal = rating.kind === 'seal';
  if (qualified) {
    return isSeal
      ? `Qualifiziertes elektronisches Siegel nach eIDAS, Aussteller ${provider}.`
      : `Qualifizierte elektronische Signatur nach eIDAS, Aussteller ${provider}.`;
  }
  // Reached when the signature isn't qualified: a qualified certificate without proof of the
  // device gets the first sentence, an ordinary certificate from the same kind of provider the
  // second.
  return rating.qualifiedCertificate
    ? `Qualifiziertes Zertifikat von ${provider}, aber ohne Nachweis einer qualifizierten Signaturerstellungseinheit: fortgeschrittene ${isSeal ? 'Siegel' : 'Signatur'} mit qualifiziertem Zertifikat.`
    : `Ausgestellt von ${provider}, einem qualifizierten Vertrauensdiensteanbieter, aber kein qualifiziertes Zertifikat.`;
}

/**
 * Document time stamps don't count as signers. Two signatures and one time stamp give '2
 * Signaturen, mit Dokumentzeitstempel'; with no signature at all the answer is just
 * 'Dokumentzeitstempel'.
 */
export function describeSigners(signatures: readonly SignatureInfo[]): string {
  const signed = signatures.filter(({ kind }) => kind === 'signature');
  if (signed.length === 0) return 'Dokumentzeitstempel';
  const who = signed.length === 1 ? `Signiert von ${signed[0].signer || 'Unbekannt'}` : `${signed.length} Signaturen`;
  return signed.length < signatures.length ? `${who}, mit Dokumentzeitstempel` : who;
}

export const UNFIT_CERTIFICATE = 'Laut Zertifikat nicht zum Signieren vorgesehen.';

/** Why the signer's name stands for nothing, as a sentence of the bar. */
const DOUBTS = {
  own: ['Unverändert, aber niemand bestätigt, wer dahintersteht', 'Mindestens eine Signatur ist selbst ausgestellt'],
  unfit: [
    'Unverändert, aber das Zertifikat ist nicht zum Signieren vorgesehen',
    'Mindestens ein Zertifikat ist nicht zum Signieren vorgesehen',
  ],
  expired: [
    'Unverändert, aber das Zertifikat war beim Signieren nicht gültig',
    'Mindestens ein Zertifikat war beim Signieren nicht gültig',
  ],
};

/**
 * Needs at least one signature in the list, because the fallback with `at(-1)!` would otherwise
 * yield undefined and reading `laterChanges` would throw.
 */
function describeChange(signatures: readonly SignatureInfo[]): string {
  if (signatures.some(breaksCertification))
    return 'Das Dokument wurde geändert, obwohl die Zertifizierung es ausschließt';
  const last = signatures.findLast(({ kind }) => kind === 'signature') ?? signatures.at(-1)!;
  // If nothing graver than comments followed the last signature, the change must lie before it.
  // With changed content after the first of two signatures and none after the second, the text is
  // 'Zwischen den Signaturen wurde der Inhalt geändert'.
  const when = last.laterChanges > CHANGES.comments ? 'Nach der letzten Signatur' : 'Zwischen den Signaturen';
  // The kind of change comes from the gravest value over all signatures, while its place was
  // judged by the last one; the two may stem from different signatures.
  const most = Math.max(...signatures.map(({ laterChanges }) => laterChanges));
  if (most === CHANGES.refilled) return `${when} wurden ausgefüllte oder gesperrte Felder geändert`;
  return `${when} wurde ${most === CHANGES.content ? 'der Inhalt geändert' : 'Text verdeckt, ergänzt oder ersetzt'}`;
}

/** What the bar adds to an unchanged document: the bytes say nothing about whose name they carry. */
export function describeIssuers(signatures: readonly SignatureInfo[], ratings?: ReadonlyMap<SignatureInfo, EidasInfo>) {
  // Missing ratings mean that no check of issuers took place, which must not read like a check
  // that found nobody.
  if (!ratings) return 'Aussteller nicht geprüft';
  const signed = signatures.filter(({ kind }) => kind === 'signature');
  // The length test is needed because `every` is true for an empty list: a document with time
  // stamps alone would otherwise pass without its authorities being looked at. A signature absent
  // from the map counts as not trusted.
  const isKnown = signed.length > 0 ? signed.every((one) => ratings.get(one)?.signature?.trusted) : false;
  const isKnownClock = signed.length === 0 && signatures.every((one) => ratings.get(one)?.timestamp?.trusted);
  return isKnown || isKnownClock ? '' : 'Aussteller steht in keiner EU-Vertrauensliste';
}

/** What the bar says of signatures whose document had its protection set, changed or removed. */
export const REPROTECTED = 'Durch den geänderten Schutz in der Datei ungültig';

/** Without a full stop: it stands in the bar. */
export function describeDocumentState(signatures: readonly SignatureInfo[], state: SignatureState): string {
  const single = signatures.length === 1;
  switch (state) {
    case 'invalid':
      return single ? 'Die Signatur ist ungültig' : 'Mindestens eine Signatur ist ungültig';
    case 'changed':
      return describeChange(signatures);
    case 'appended':
      return 'Nach der letzten Signatur wurde etwas angehängt';
    case 'unconfirmed': {
      // The first doubt in the order of signatures chooses the wording. The pair in `DOUBTS` holds
      // the sentence for a single signature at 0 and the one for several at 1.
      const doubt = signatures.map(doubtAbout).find((found) => found) ?? 'own';
      return DOUBTS[doubt][single ? 0 : 1];
    }
    case 'unchecked': {
      // Just the first reason is told, even if several signatures can't be checked for different
      // ones. Its full stop is stripped below, since the result stands in the bar without one.
      const reason = signatures.map(uncheckedReason).find((found) => found) ?? '';
      return `${signatures.every(uncheckedReason) ? 'Nicht prüfbar' : 'Mindestens eine Signatur ist nicht prüfbar'}: ${reason.replace(/\.$/, '')}`;
    }
  }
  // The state 'intact' matches no case and arrives here. The last entry of the list decides
  // whether the wording speaks of a time stamp or a signature.
  if (signatures.at(-1)?.kind === 'timestamp') return 'Dokument seit dem Zeitstempel unverändert';
  return single ? 'Dokument seit der Signatur unverändert' : 'Dokument seit der letzten Signatur unverändert';
}

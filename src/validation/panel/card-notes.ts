/** The sentences on a signature's card, in their order. */

import { displayName } from '../../crypto/names.ts';
import { formatDate } from '../../ui/formats.ts';
import { type SignatureInfo, validTimestamp } from '../read-signatures.ts';
import type { LongTermInfo, PadesLevel } from '../revocation/long-term-info.ts';
import { doubtAbout, invalidReason, isUnfit, shownVerdicts, uncheckedReason } from '../signature-state.ts';
import {
  describeIntegrity,
  describeLaterNotes,
  describeQualification,
  describeRevocation,
  UNFIT_CERTIFICATE,
} from '../signature-texts.ts';
import type { EidasInfo } from '../trust/qualification.ts';

export type NoteTone = 'plain' | 'muted' | 'qualified' | 'ok' | 'warn' | 'danger';
type Note = [text: string | false | null | undefined, tone: NoteTone];

const PADES_LEVEL_TEXTS: Record<PadesLevel, string> = {
  'B-B': 'ohne Zeitstempel und Validierungsdaten.',
  'B-T': 'mit Zeitstempel; Validierungsdaten für die Langzeitprüfung fehlen.',
  'B-LT': 'mit Zeitstempel und Validierungsdaten, auch nach Ablauf der Zertifikate prüfbar.',
  'B-LTA': 'mit Validierungsdaten und Dokumentzeitstempel, für die Langzeitarchivierung.',
};

function timeNote({ kind, timestamp, signedAt }: SignatureInfo): Note {
  if (kind === 'timestamp') return [null, 'muted'];
  if (!timestamp) {
    return [signedAt && 'Die Zeit stammt vom Computer des Unterzeichners, nicht von einem Zeitstempeldienst.', 'muted'];
  }
  const { integrity, authority, time } = timestamp;
  if (!integrity.ok) return [integrity.reason, integrity.unchecked ? 'muted' : 'danger'];
  return [`Zeitstempel von ${authority}: Die Signatur bestand am ${formatDate(time)}.`, 'muted'];
}

function revocationNote(signature: SignatureInfo, longTerm: LongTermInfo | undefined): Note {
  const text = longTerm && describeRevocation(longTerm);
  if (!longTerm?.revoked) return [text, 'muted'];
  if (longTerm.revokedBeforeSigning) return [text, 'danger'];
  // Whoever has stolen a key can set their clock back.
  const condition = validTimestamp(signature) ? '' : ' Das gilt nur, wenn die Zeit des Unterzeichners stimmt.';
  return [`${text} Die Sperrung kam nach dem Signieren; die Signatur bleibt gültig.${condition}`, 'warn'];
}

function issuerNote({ certificate, isOwnCertificate }: SignatureInfo, isRated: boolean): Note {
  if (!certificate) return ['Ohne Zertifikat lässt sich nicht sagen, wer signiert hat.', 'muted'];
  if (isOwnCertificate) return ['Selbst ausgestellt: Niemand bestätigt, wer dahintersteht.', 'warn'];
  const issuer = displayName(certificate.issuer);
  const text = `Ausgestellt von ${issuer}. Ob diese Stelle vertrauenswürdig ist, zeigt die EU-Vertrauensliste.`;
  return [!isRated && text, 'muted'];
}

export function cardNotes(signature: SignatureInfo, longTerm?: LongTermInfo, eidas?: EidasInfo) {
  const { integrity, certificate, pades, certificateValidAtSigning } = signature;
  const { signature: signer, timestamp: stamp } = shownVerdicts(signature, longTerm, eidas);
  const stands = !invalidReason(signature, longTerm) && !uncheckedReason(signature) && !doubtAbout(signature);
  const claimsQualified = certificate?.qualified && !eidas && stands;
  const notes: Note[] = [
    [describeIntegrity(signature), integrity.ok || integrity.unchecked ? 'plain' : 'danger'],
    [describeLaterNotes(signature), 'plain'],
    timeNote(signature),
    revocationNote(signature, longTerm),
    [signer && describeQualification(signer), signer?.qualified ? 'qualified' : 'muted'],
    [stamp && describeQualification(stamp, 'timestamp'), stamp?.qualified ? 'ok' : 'muted'],
    [pades && longTerm && `PAdES ${longTerm.level}: ${PADES_LEVEL_TEXTS[longTerm.level]}`, 'muted'],
    issuerNote(signature, eidas !== undefined),
    [claimsQualified && 'Laut Zertifikat ein qualifiziertes Zertifikat nach eIDAS.', 'muted'],
    [certificate && isUnfit(certificate) && UNFIT_CERTIFICATE, 'danger'],
    [certificateValidAtSigning === false && 'Zum angegebenen Zeitpunkt war das Zertifikat nicht gültig.', 'danger'],
  ];
  return notes.flatMap(([text, tone]) => (text ? [{ text, tone }] : []));
}

/** One signature in the panel: its state, what was found, and its certificate. */

import { serialHex } from '../../crypto/certificate.ts';
import { Badge } from '../../ui/controls/badge.tsx';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Disclosure } from '../../ui/controls/disclosure.tsx';
import { TONES } from '../../ui/controls/tones.ts';
import { formatDate } from '../../ui/formats.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { type SignatureInfo, signingTime, validTimestamp } from '../read-signatures.ts';
import type { LongTermInfo } from '../revocation/long-term-info.ts';
import { classifySignature } from '../signature-state.ts';
import { describeField, describeFormat, describeKey, formatDistinguishedName } from '../signature-texts.ts';
import type { EidasInfo } from '../trust/qualification.ts';
import { cardNotes, type NoteTone } from './card-notes.ts';
import { openSignedRevision, showSignature } from './signature-commands.ts';
import { SIGNATURE_STATES } from './signature-states.ts';

const NOTE_STYLES: Record<NoteTone, string> = {
  plain: '',
  muted: 'text-muted',
  qualified: 'font-bold text-ok',
  ok: 'text-ok',
  warn: 'text-warn',
  danger: 'font-medium text-danger',
};

function DetailRow({ label, value, mono }: { label: string; value: string | undefined; mono?: boolean }) {
  if (!value) return null;
  return (
    <div className="grid grid-cols-[88px_minmax(0,1fr)]">
      <dt className="text-muted">{label}</dt>
      <dd className={classes(mono && 'font-mono')}>{value}</dd>
    </div>
  );
}

interface SignatureCardProps {
  doc: OpenDocument;
  signature: SignatureInfo;
  index: number;
  longTerm?: LongTermInfo;
  eidas?: EidasInfo;
}

function Details({ signature, index, longTerm }: SignatureCardProps) {
  const { certificate, revisionLength } = signature;
  return (
    <Disclosure summary="Details">
      <dl className="flex flex-col gap-1 pt-1">
        {certificate && (
          <>
            <DetailRow label="Inhaber" value={formatDistinguishedName(certificate.subject)} />
            <DetailRow label="Aussteller" value={formatDistinguishedName(certificate.issuer)} />
            <DetailRow
              label="Gültig"
              value={`${formatDate(certificate.notBefore, false)} bis ${formatDate(certificate.notAfter, false)}`}
            />
            <DetailRow label="Schlüssel" value={describeKey(certificate)} />
            <DetailRow label="Seriennr." value={serialHex(certificate)} mono />
          </>
        )}
        <DetailRow label="Format" value={describeFormat(signature, longTerm) || 'Unbekannt'} />
        <DetailRow label="Feld" value={describeField(signature)} />
        <DetailRow label="Fassung" value={`Nr. ${index + 1}, ${Math.round(revisionLength / 1024)} KB`} />
      </dl>
    </Disclosure>
  );
}

export function SignatureCard(props: SignatureCardProps) {
  const { doc, signature, index, longTerm, eidas } = props;
  const { kind, signer, reason, location, page, visible, coversWholeFile, integrity } = signature;
  const { label, Icon, tone } = SIGNATURE_STATES[classifySignature(signature, longTerm)];
  const stamped = kind === 'signature' && validTimestamp(signature);
  return (
    <li className="flex flex-col gap-2 border-line p-4 text-caption wrap-anywhere not-first:border-t">
      <div className="flex items-start gap-2.5">
        <Icon aria-hidden className={classes('size-5 shrink-0', TONES[tone].ink)} />
        <div className="flex min-w-0 flex-col items-start gap-1">
          <h3 title={signer} className="line-clamp-2 text-label font-bold">
            {kind === 'timestamp' ? 'Dokumentzeitstempel' : signer || 'Unbekannt'}
          </h3>
          <Badge tone={tone}>{label}</Badge>
          <p className="text-muted">
            {formatDate(signingTime(signature)) || 'Ohne Zeitangabe'}
            {stamped && ', mit Zeitstempel'}
          </p>
        </div>
      </div>
      {cardNotes(signature, longTerm, eidas).map(({ text, tone }) => (
        <p key={text} className={NOTE_STYLES[tone]}>
          {text}
        </p>
      ))}
      <dl className="flex flex-col gap-1 empty:hidden">
        <DetailRow label="Grund" value={reason} />
        <DetailRow label="Ort" value={location} />
      </dl>
      <Details {...props} />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {page && visible && (
          <Button size="sm" onClick={() => showSignature(doc.id, signature)}>
            Zur Signatur
          </Button>
        )}
        {!coversWholeFile && (integrity.ok || integrity.unchecked) && (
          <Button size="sm" onClick={() => openSignedRevision(doc, signature, index)}>
            Signierte Fassung öffnen
          </Button>
        )}
      </div>
    </li>
  );
}

/** The card of the certificate that is about to sign. Its warnings inform; they don't keep anybody from signing. */

import { BadgeCheck } from 'lucide-react';
import type { Certificate } from '../../crypto/certificate.ts';
import { displayName } from '../../crypto/names.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { formatMediumDate } from '../../ui/formats.ts';

interface CertificateSummaryProps {
  certificate: Certificate;
  /** Where its key is. */
  source: string;
  onChange: () => void;
}

export function CertificateSummary({ certificate, source, onChange }: CertificateSummaryProps) {
  const { subject, issuer, selfIssued, notBefore, notAfter, qualified, canSign } = certificate;
  const now = new Date();
  const warnings = [
    notAfter < now && `Abgelaufen am ${formatMediumDate(notAfter)}.`,
    notBefore > now && `Erst gültig ab ${formatMediumDate(notBefore)}.`,
    !canSign && 'Laut Zertifikat nicht zum Signieren vorgesehen.',
  ].filter((warning) => warning !== false);
  return (
    <Note
      icon={BadgeCheck}
      title={displayName(subject)}
      action={
        <Button size="sm" onClick={onChange}>
          Wechseln
        </Button>
      }
    >
      <p>
        {selfIssued ? 'Selbst ausgestellt' : `Ausgestellt von ${displayName(issuer)}`}, gültig bis{' '}
        {formatMediumDate(notAfter)}
      </p>
      {qualified && <p>Qualifiziertes Zertifikat (eIDAS)</p>}
      {warnings.map((warning) => (
        <p key={warning} className="font-medium text-danger">
          {warning}
        </p>
      ))}
      {source && <p>{source}</p>}
    </Note>
  );
}

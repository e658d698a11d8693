/** The review round at the end of the comment tools: how to start one, what a participant is asked, and who has answered. */

import { Circle, CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { LINK_STYLE, LinkButton } from '../../ui/controls/link-button.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { formatMediumDate } from '../../ui/formats.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { downloadCopy, endReview, readReturns } from './review-commands.ts';
import { invitationLink, returnLink } from './review-mail.ts';
import { isSamePerson, type ReviewRound, readReviewRound } from './review-round.ts';
import { StartReviewDialog } from './start-review-dialog.tsx';

/**
 * ReviewSection works these out once and hands the same values to either view.
 */
interface RoundProps {
  doc: OpenDocument;
  round: ReviewRound;
  isExpired: boolean;
}

/**
 * The paragraph is there even without a link, because a live region has to exist before its text
 * changes for a screen reader to announce it. While empty it is hidden from sight and takes no
 * room.
 */
function MailHint({ link }: { link?: string }) {
  return (
    <p aria-live="polite" className="text-caption text-muted empty:sr-only">
      {link && (
        <>
          Gespeichert. Jetzt mit der E-Mail verschicken:{' '}
          <a href={link} target="_blank" rel="noreferrer" className={LINK_STYLE}>
            E-Mail vorbereiten
          </a>
          , die Datei dort anhängen.
        </>
      )}
    </p>
  );
}

/**
 * The dialog is mounted only while it is open, so each opening begins with empty fields and looks
 * up the author's name afresh.
 */
function NoRound({ doc }: DocumentProps) {
  const [isAsking, setAsking] = useState(false);
  return (
    <PanelSection title="Prüfung">
      <Hint>
        Mehrere kommentieren je eine Kopie, mit Frist; ihre Kommentare kommen hier zusammen. Die Dateien gehen per
        E-Mail oder Ablage.
      </Hint>
      <Button size="sm" onClick={() => setAsking(true)}>
        Prüfung starten …
      </Button>
      {isAsking && <StartReviewDialog documentId={doc.id} onClose={() => setAsking(false)} />}
    </PanelSection>
  );
}

/**
 * What everyone sees who isn't known as the initiator. The name is needed before sending back: it
 * goes into the file name and the mail, and readReturns ticks participants off by the authors of
 * their comments.
 */
function ParticipantView({
  doc,
  round,
  isExpired,
  author,
  onClaim,
}: RoundProps & { author: string; onClaim: () => void }) {
  // Undefined until a copy was offered; MailHint stays empty for that long.
  const [mail, setMail] = useState<string>();
  const sendBack = async () => {
    // The link appears only after the download, as a mailto link can't carry the file and the
    // person has to attach it.
    if (await downloadCopy(doc.id, 'Zurückschicken', `Kommentare ${author}`))
      setMail(returnLink(doc.name, round, author));
  };
  // Ends in a blank so that the note can follow directly, as in "Frist: 05.03.2026. § 3". Without
  // a due date it is empty and the note stands alone.
  const due = round.due ? `Frist: ${formatMediumDate(round.due)}${isExpired ? ' (abgelaufen)' : ''}. ` : '';
  return (
    <section
      aria-label="Prüfung"
      className="mx-4 mb-4 flex flex-col gap-3 rounded-panel bg-sunken p-3 text-label wrap-anywhere"
    >
      <h3 className="font-bold">Prüfung von {round.initiator}</h3>
      {(due || round.note) && <p>{due + round.note}</p>}
      {author ? (
        <p className="text-muted">Kommentiere als {author}, dann schick das Dokument zurück.</p>
      ) : (
        <p className="text-danger">
          Trag zuerst deinen Namen ein, damit deine Kommentare dir zugeordnet werden.{' '}
          <LinkButton onClick={() => dialogStore.getState().open('settings')}>Einstellungen</LinkButton>
        </p>
      )}
      <Button variant="primary" disabled={!author} onClick={sendBack}>
        Zurückschicken
      </Button>
      <MailHint link={mail} />
      <Hint>
        <LinkButton onClick={onClaim}>Ich habe die Prüfung gestartet</LinkButton>
      </Hint>
    </section>
  );
}

/**
 * Shows who has answered, and holds the steps that change the round: reading returns in and ending
 * it. Sending copies out leaves the round as it is.
 */
function InitiatorView({ doc, round, isExpired }: RoundProps) {
  const [mail, setMail] = useState<string>();
  const send = async () => {
    if (await downloadCopy(doc.id, 'Prüfexemplar verschicken', 'zur Prüfung')) setMail(invitationLink(doc.name, round));
  };
  const { participants } = round;
  // A missing receipt means open: with one of three received, the hint says "2 von 3 noch offen."
  const open = participants.filter(({ received }) => !received).length;
  return (
    <PanelSection title="Prüfung">
      <Hint>
        {round.due && `Frist ${formatMediumDate(round.due)}${isExpired ? ', abgelaufen' : ''}. `}
        {open > 0 ? `${open} von ${participants.length} noch offen.` : 'Alle haben geantwortet.'}
      </Hint>
      <ul className="flex flex-col gap-2 text-label">
        {participants.map(({ name, received }, index) => (
          <li key={index} className="flex items-center gap-2">
            {received ? (
              <CircleCheck aria-hidden className="size-5 shrink-0 fill-ok text-surface" />
            ) : (
              <Circle aria-hidden className="size-5 shrink-0 p-px text-faint" />
            )}
            <span className="min-w-0 flex-1 font-semibold wrap-anywhere">{name}</span>
            <span className="text-caption text-muted">
              {received ? `eingegangen ${formatMediumDate(received)}` : 'offen'}
            </span>
          </li>
        ))}
      </ul>
      <Button variant="primary" onClick={() => readReturns(doc.id, round)}>
        Rückläufer einlesen …
      </Button>
      <Button size="sm" onClick={send}>
        Prüfexemplar verschicken
      </Button>
      <MailHint link={mail} />
      <Button size="sm" variant="ghost" onClick={() => endReview(doc.id)}>
        Prüfung beenden
      </Button>
    </PanelSection>
  );
}

/**
 * Reads the round from the document's bytes and chooses one of three views: no round, the
 * initiator's, or a participant's. The views don't store the round themselves; their commands
 * change the document, and the new bytes bring the new state here.
 */
export function ReviewSection({ doc }: DocumentProps) {
  const { bytes, password } = doc;
  const read = async () => readReviewRound(await pdfDocumentCache(bytes, password));
  // A new version or password reads again.
  const { value: round, loading } = useLoaded(read, [bytes, password], { keep: true });
  // A name of blanks alone becomes empty and counts as none.
  const author = settingsStore(({ authorName }) => authorName.trim());
  // The clock is read once, when the section first appears, so that rendering again gives the same
  // answer. A deadline that passes while the section stays open is not shown as expired until it
  // is mounted anew.
  const [shownSince] = useState(Date.now);
  // Kept in this component only and not written to the document, so the claim ends when the
  // section is unmounted.
  const [isClaimed, setClaimed] = useState(false);

  // Blank only before the first result; during a later read the value at hand stays in view.
  if (round === undefined && loading) return null;
  if (!round) return <NoRound doc={doc} />;
  const props = { doc, round, isExpired: !!round.due && round.due.getTime() < shownSince };
  // The name is compared whatever the letter case. The claim helps an initiator whose name in the
  // settings differs from the one in the round.
  if (isClaimed || (author && isSamePerson(author, round.initiator))) return <InitiatorView {...props} />;
  return <ParticipantView {...props} author={author} onClaim={() => setClaimed(true)} />;
}

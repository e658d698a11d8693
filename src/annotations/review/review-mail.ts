/** The e-mails that go with a review's copies. The program sends nothing itself: a link hands them to the mail program. */

import { formatMediumDate } from '../../ui/formats.ts';
import type { ReviewRound } from './review-round.ts';

/** Without a recipient, so that the mail program asks for one. */
function mailtoLink(subject: string, body: string): string {
  return `mailto:?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}

export function invitationLink(fileName: string, { due, note, initiator }: ReviewRound): string {
  const until = due ? ` bis ${formatMediumDate(due)}` : '';
  const lines = [
    'Hallo,',
    '',
    `bitte prüf das angehängte Dokument${until}${note ? `: ${note}` : '.'}`,
    'Kommentiere es mit Parvela und schick es über „Zurückschicken“ an mich zurück.',
    '',
    initiator,
  ];
  return mailtoLink(`Zur Prüfung: ${fileName}`, lines.join('\n'));
}

export function returnLink(fileName: string, { initiator }: ReviewRound, author: string): string {
  return mailtoLink(
    `Prüfung: ${fileName}, Kommentare von ${author}`,
    `Hallo ${initiator},\n\nanbei meine Kommentare.\n\n${author}`,
  );
}

/** "Weitergeben …": asks for what the document's level demands, and makes the copy. */

import { Download, Share2 } from 'lucide-react';
import { type ChangeEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { documentTitle } from '../../viewer/document-title.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { LostCalculationsNote } from '../../workspace/tools/lost-calculations-note.tsx';
import { LostInvoiceNote } from '../../workspace/tools/lost-invoice-note.tsx';
import { PASSWORDS_DIFFER, SHORTEST_PASSWORD, unsureSignError } from '../encryption/panel/password-choice.ts';
import { CopyWarnings } from './copy-warnings.tsx';
import { planCopy } from './share-copy.ts';
import { type ShareWay, shareDocument } from './share-document.ts';
import { describeLevelRule, type LevelRule, levelLabel, namesRecipient, PolicyError } from './sharing-policy.ts';
import { useLevel } from './use-level.ts';

const NOTHING_TYPED = { recipient: '', password: '', repeated: '' };

/**
 * Looks at what was typed before the task starts, and returns the message for the form or
 * undefined. `createShareCopy` checks the policy again by itself; the length and the repetition of
 * the password are checked only here.
 */
function inputError(rule: LevelRule, { recipient, password, repeated }: typeof NOTHING_TYPED): string | undefined {
  if (namesRecipient(rule) && !recipient.trim())
    return 'Bitte angeben, an wen das Dokument geht: Das Wasserzeichen nennt den Namen.';
  // Without encryption there are no password fields, so their empty values must not count as an
  // error.
  if (rule.weitergeben !== 'verschluesselt') return undefined;
  if (password.length < SHORTEST_PASSWORD) return 'Das Kennwort braucht mindestens 8 Zeichen.';
  // The two entries are compared first; only when they agree does `unsureSignError` have the last
  // word on the password.
  return password === repeated ? unsureSignError(password) : PASSWORDS_DIFFER;
}

function ShareForm({ doc, onClose }: DocumentProps & { onClose: () => void }) {
  // `own` is empty when the document sets no level itself, and `level` and `rule` then follow the
  // standard. `isKnown` holds back the submit button and the remark about the standard until the
  // level is settled.
  const { policy, own, level, rule, isKnown, policyError } = useLevel(doc.proxy);
  const [typed, setTyped] = useState(NOTHING_TYPED);
  const [error, setError] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  // Loaded asynchronously; until it is there, the sentence about the title staying is left out.
  const { value: title } = useLoaded(() => documentTitle(doc.proxy), [doc.proxy]);

  const needsPassword = rule.weitergeben === 'verschluesselt';
  const isForbidden = rule.weitergeben === 'nein';

  // The value and the handler for one text field, to be spread into it. The names are the keys of
  // `NOTHING_TYPED`, so a new input needs an entry there.
  const field = (name: keyof typeof typed) => ({
    value: typed[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setTyped({ ...typed, [name]: target.value }),
  });
  // Both buttons come through here and differ only in `way`. An input error ends it before the
  // dialog becomes busy; a valid input clears the error of an earlier try.
  const share = async (way: ShareWay) => {
    const wrong = inputError(rule, typed);
    setError(wrong);
    if (wrong) return;
    setBusy(true);
    // The password is passed only if the rule demands one, so a leftover entry can't reach the
    // task after the level has changed.
    const outcome = await shareDocument(doc.id, way, {
      recipient: typed.recipient,
      password: needsPassword ? typed.password : undefined,
    });
    setBusy(false);
    // A refusal by the policy is shown in the form. True closes the dialog. False, when the share
    // sheet was dismissed, and undefined leave it open with everything still typed in, ready for
    // another try.
    if (outcome instanceof PolicyError) setError(outcome.message);
    else if (outcome) onClose();
  };
  const heading = {
    title: 'Weitergeben',
    description: `Eine Kopie für jemanden außerhalb, nach der ${policy.name ? `Richtlinie von ${policy.name}` : 'Standardrichtlinie'}.`,
  };
  // Used by both dialogs below, so the level and its rule are shown even where sharing is
  // forbidden.
  const levelNote = (
    <>
      <Note
        title={
          <>
            Schutzstufe: {levelLabel(level)}
            {isKnown && !own && <span className="font-medium"> (nicht festgelegt, es gilt der Standard)</span>}
          </>
        }
      >
        {describeLevelRule(rule)}
      </Note>
      <ErrorLine>{policyError}</ErrorLine>
    </>
  );

  // The preview of the copy, made anew with each key typed. The ellipsis stands for a recipient
  // not yet entered: the default rule for "vertraulich" reads "Vertraulich – für …," and today's
  // date.
  const plan = planCopy(policy, level, {
    recipient: typed.recipient || '…',
    hasHiddenPages: doc.proxy.isPureXfa,
  });
  // Parts that don't apply come out as undefined, false or an empty string and are filtered out,
  // so an empty list means that the note is not shown. The title is mentioned only with cleaning,
  // since otherwise nobody would expect it to go.
  const changes = [
    plan.header && `Oben auf jeder Seite steht „${plan.header}“.`,
    plan.watermark && `Quer über jeder Seite steht „${plan.watermark}“.`,
    plan.isCleaned && 'Metadaten, Skripte, Anlagen und versteckte Ebenen fehlen.',
    plan.isCleaned && title && `Der Titel „${title}“ bleibt.`,
  ].filter(Boolean);

  // A forbidden level gets a plain dialog that can only be closed. `inputError` doesn't look for
  // this case, so the form with its submit button must not be reached.
  if (isForbidden) {
    return (
      <Dialog {...heading} open onOpenChange={onClose} footer={<Button onClick={onClose}>Schließen</Button>}>
        <div className="flex flex-col gap-4">
          {levelNote}
          <ErrorLine>
            Dieses Dokument bleibt in der Organisation. Ist die Schutzstufe zu hoch angesetzt, lässt sie sich im
            Werkzeug „Eigenschaften“ ändern.
          </ErrorLine>
        </div>
      </Dialog>
    );
  }
  // Whether the browser has `navigator.share` decides only if the second button appears. Whether
  // it takes this very file is asked in `shareDocument` once the copy exists, with the download as
  // the fallback.
  return (
    <FormDialog
      {...heading}
      otherWay={
        'share' in navigator && (
          <Button icon={<Share2 aria-hidden />} disabled={isBusy} onClick={() => share('sheet')}>
            Teilen …
          </Button>
        )
      }
      submitLabel="Herunterladen"
      submitIcon={<Download aria-hidden />}
      canSubmit={isKnown && !isBusy}
      error={error}
      onSubmit={() => share('download')}
      onClose={onClose}
    >
      {levelNote}
      <TextField
        label="An wen?"
        autoComplete="organization"
        placeholder="Kanzlei Berger…"
        hint={
          namesRecipient(rule)
            ? 'Steht im Wasserzeichen auf jeder Seite.'
            : 'Für den Dateinamen; frei lassen geht auch.'
        }
        {...field('recipient')}
      />
      {needsPassword && (
        <>
          <TextField
            label="Kennwort zum Öffnen"
            type="password"
            autoComplete="new-password"
            hint="Am besten auf anderem Weg mitteilen als die Datei, etwa am Telefon."
            {...field('password')}
          />
          <TextField label="Kennwort wiederholen" type="password" autoComplete="new-password" {...field('repeated')} />
        </>
      )}
      {changes.length > 0 && <Note title="Das ist in der Kopie anders">{changes.join(' ')}</Note>}
      {plan.isCleaned && (
        <LostInvoiceNote doc={doc}>
          Die Kopie ist keine E-Rechnung mehr: Ihre XML-Datei geht mit den Anlagen verloren. Wer die Rechnung verbuchen
          soll, braucht das Original.
        </LostInvoiceNote>
      )}
      {plan.isCleaned && (
        <LostCalculationsNote doc={doc}>Wer es ausfüllen soll, braucht das Original.</LostCalculationsNote>
      )}
      {doc.protection && !needsPassword && <Note tone="warn">Die Kopie ist nicht verschlüsselt.</Note>}
      <CopyWarnings doc={doc} />
    </FormDialog>
  );
}

/**
 * Looks the document up by its id on each change of the store and renders nothing once it is gone.
 * The form is a component of its own, so its hooks can count on a document being there.
 */
export function ShareDialog({ documentId, onClose }: { documentId: string; onClose: () => void }) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  return doc && <ShareForm doc={doc} onClose={onClose} />;
}

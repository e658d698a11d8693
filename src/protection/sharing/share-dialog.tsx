/** "Weitergeben …": asks for what the document's level demands, and makes the copy. */

import { Download, Share2 } from 'lucide-react';
import { type ChangeEvent, type FormEvent, useId, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { Caution } from '../caution.tsx';
import { PASSWORDS_DIFFER, SHORTEST_PASSWORD } from '../encryption/panel/password-choice.ts';
import { PendingMarks } from './pending-marks.tsx';
import { type ShareWay, shareDocument } from './share-document.ts';
import { describeLevelRule, type LevelRule, levelLabel, namesRecipient, PolicyError } from './sharing-policy.ts';
import { useLevel } from './use-level.ts';

const NOTHING_TYPED = { recipient: '', password: '', repeated: '' };

function inputError(rule: LevelRule, { recipient, password, repeated }: typeof NOTHING_TYPED): string | undefined {
  if (namesRecipient(rule) && !recipient.trim())
    return 'Bitte angeben, an wen das Dokument geht: Das Wasserzeichen nennt den Namen.';
  if (rule.weitergeben !== 'verschluesselt') return undefined;
  if (password.length < SHORTEST_PASSWORD) return 'Das Kennwort braucht mindestens 8 Zeichen.';
  return password === repeated ? undefined : PASSWORDS_DIFFER;
}

function ShareForm({ doc, onClose }: DocumentProps & { onClose: () => void }) {
  const { policy, own, level, rule, isKnown, policyError } = useLevel(doc.proxy);
  const [typed, setTyped] = useState(NOTHING_TYPED);
  const [error, setError] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const formId = useId();
  const needsPassword = rule.weitergeben === 'verschluesselt';
  const isForbidden = rule.weitergeben === 'nein';

  const field = (name: keyof typeof typed) => ({
    value: typed[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setTyped({ ...typed, [name]: target.value }),
  });
  const share = async (way: ShareWay) => {
    const wrong = inputError(rule, typed);
    setError(wrong);
    if (wrong) return;
    setBusy(true);
    const outcome = await shareDocument(doc.id, way, {
      recipient: typed.recipient,
      password: needsPassword ? typed.password : undefined,
    });
    setBusy(false);
    if (outcome instanceof PolicyError) setError(outcome.message);
    else if (outcome) onClose();
  };
  const download = (event: FormEvent) => {
    event.preventDefault();
    void share('download');
  };

  const buttons = (
    <>
      <Button variant="ghost" onClick={onClose}>
        Abbrechen
      </Button>
      {'share' in navigator && (
        <Button icon={<Share2 aria-hidden />} disabled={isBusy} onClick={() => share('sheet')}>
          Teilen …
        </Button>
      )}
      <Button
        type="submit"
        form={formId}
        variant="primary"
        icon={<Download aria-hidden />}
        disabled={!isKnown || isBusy}
      >
        Herunterladen
      </Button>
    </>
  );
  return (
    <Dialog
      open
      width="sm"
      onOpenChange={onClose}
      title="Weitergeben"
      description={`Eine Kopie für jemanden außerhalb, nach der ${policy.name ? `Richtlinie von ${policy.name}` : 'Standardrichtlinie'}.`}
      footer={isForbidden ? <Button onClick={onClose}>Schließen</Button> : buttons}
    >
      <div className="flex flex-col gap-4">
        <div className="rounded-field bg-sunken p-3 text-label">
          <p>
            <strong>Schutzstufe: {levelLabel(level)}</strong>
            {isKnown && !own && ' (nicht festgelegt, es gilt der Standard)'}
          </p>
          <p className="text-caption text-muted">{describeLevelRule(rule)}</p>
        </div>
        <ErrorLine>{policyError}</ErrorLine>
        {isForbidden ? (
          <ErrorLine>
            Dieses Dokument bleibt in der Organisation. Ist die Schutzstufe zu hoch angesetzt, lässt sie sich im
            Werkzeug „Eigenschaften“ ändern.
          </ErrorLine>
        ) : (
          <form id={formId} className="flex flex-col gap-4" onSubmit={download}>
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
                <TextField
                  label="Kennwort wiederholen"
                  type="password"
                  autoComplete="new-password"
                  {...field('repeated')}
                />
              </>
            )}
            {doc.protection && !needsPassword && <Caution>Die Kopie ist nicht verschlüsselt.</Caution>}
            <PendingMarks doc={doc} />
            <ErrorLine>{error}</ErrorLine>
          </form>
        )}
      </div>
    </Dialog>
  );
}

export function ShareDialog({ documentId, onClose }: { documentId: string; onClose: () => void }) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  return doc && <ShareForm doc={doc} onClose={onClose} />;
}

/** A password to open the document, restricted rights, or both. */

import { Eye, EyeOff, KeyRound } from 'lucide-react';
import { type ChangeEvent, type FormEvent, useLayoutEffect, useState } from 'react';
import { isCertificateProtection, type Permissions } from '../../../pdf/encryption/protection-record.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { SelectField } from '../../../ui/controls/labelled-choice.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { notify } from '../../../ui/notify.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { FIRST_CHOICE, generatePassword, type PasswordChoice, ratePassword } from './password-choice.ts';
import { changeChoice, passwordChoiceStore, protectAsChosen, showChoice } from './typed-password.ts';

/**
 * The keys are the rights that are simply on or off. Printing has three states and gets its own
 * list below.
 */
const PERMISSION_OPTIONS = [
  ['copying', 'Text und Bilder kopieren'],
  ['contentAccessibility', 'Text für Screenreader freigeben'],
  ['annotating', 'Kommentieren'],
  ['fillingForms', 'Formulare ausfüllen und unterschreiben'],
  ['documentAssembly', 'Seiten einfügen, drehen, löschen'],
  ['modifying', 'Inhalt ändern'],
] as const;

/**
 * A select needs a string for each option, so "none" stands in for the false that Permissions
 * holds.
 */
const PRINTING = [
  { value: 'highResolution', label: 'Erlaubt' },
  { value: 'lowResolution', label: 'Nur in geringer Auflösung' },
  { value: 'none', label: 'Nicht erlaubt' },
] as const;

/**
 * Holds no state: each change hands the parent a whole new Permissions object with one entry
 * replaced. Printing is translated both ways, false to "none" for display and "none" back to
 * false.
 */
function Rights({ value, onChange }: { value: Permissions; onChange: (permissions: Permissions) => void }) {
  return (
    <>
      <SelectField
        label="Drucken"
        options={PRINTING}
        value={value.printing || 'none'}
        onChange={(printing) => onChange({ ...value, printing: printing !== 'none' && printing })}
      />
      <div>
        {PERMISSION_OPTIONS.map(([key, label]) => (
          <Checkbox key={key} checked={value[key]} onChange={(on) => onChange({ ...value, [key]: on })}>
            {label}
          </Checkbox>
        ))}
      </div>
      <Hint>
        Einschränkungen beachten nicht alle Programme. Für vertrauliche Inhalte zählt das Kennwort zum Öffnen.
      </Hint>
    </>
  );
}

/**
 * The typed values live in passwordChoiceStore under the document's id, outside this component;
 * only the visibility of the passwords and the last error are its own. Each input goes through
 * changeChoice and comes back by way of the store, and submitting passes just the id, since
 * protectAsChosen finds the choice there.
 */
export function PasswordSection({ doc }: DocumentProps) {
  // The fallback stands outside the selector: a document nobody has typed for has no entry, and
  // FIRST_CHOICE is one constant object, so nothing new is made on each render.
  const choice = passwordChoiceStore((choices) => choices[doc.id]) ?? FIRST_CHOICE;
  const [isShown, setShown] = useState(false);
  const [error, setError] = useState<string>();
  // Takes only the fields that change, so a handler can't overwrite the others with values from an
  // older render.
  const change = (changes: Partial<PasswordChoice>) => changeChoice(doc.id, changes);
  // A layout effect runs before the browser paints, and again when the panel moves to another
  // document. What showChoice returns goes to React as the cleanup for the previous id.
  useLayoutEffect(() => showChoice(doc.id), [doc.id]);
  // The props shared by the three password fields. One isShown governs them all, and
  // "new-password" tells the browser that a new password is being set, not a saved one asked for.
  const secret = (field: 'password' | 'repeated' | 'ownerPassword') => ({
    type: isShown ? 'text' : 'password',
    autoComplete: 'new-password',
    spellCheck: false,
    value: choice[field],
    // The computed key turns the field's name into the change, so typing in "repeated" gives {
    // repeated: "…" }.
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => change({ [field]: target.value }),
  });
  const generate = () => {
    const password = generatePassword();
    // Filling both fields at once replaces what was typed and satisfies the comparison in
    // choiceError without retyping.
    change({ password, repeated: password });
    // The user has not seen this password yet and must be able to note it down, above all when
    // copying fails.
    setShown(true);
    // Browsers offer the clipboard only in secure contexts; where it is absent, the optional chain
    // skips "then" as well and nothing throws. When writing is refused, the password is still in
    // the fields, so the second notice asks the user to note it.
    navigator.clipboard?.writeText(password).then(
      () => notify.info('Ein sicheres Kennwort ist eingetragen und in die Zwischenablage kopiert. Bewahre es gut auf.'),
      () => notify.info('Ein sicheres Kennwort ist eingetragen. Notiere es dir.'),
    );
  };
  const protect = (event: FormEvent) => {
    // Otherwise the browser would submit the form and load the page anew, and what is held in
    // memory would be lost.
    event.preventDefault();
    // The result is the message to show; undefined clears the one from an earlier attempt.
    setError(protectAsChosen(doc.id));
  };
  // Unticking a box only takes its fields off the page. Their text stays in the choice and is back
  // when the box is ticked again.
  return (
    <form className="flex flex-col gap-3" onSubmit={protect}>
      <Hint>Das Kennwort bleibt auf diesem Gerät und wird nirgends gespeichert.</Hint>
      <Checkbox checked={choice.toOpen} onChange={(toOpen) => change({ toOpen })}>
        Kennwort zum Öffnen
      </Checkbox>
      {choice.toOpen && (
        <>
          <div className="flex items-center justify-between gap-2">
            <Button size="sm" icon={<KeyRound aria-hidden />} onClick={generate}>
              Sicheres Kennwort erzeugen
            </Button>
            <IconButton
              size="sm"
              label={isShown ? 'Kennwörter verbergen' : 'Kennwörter zeigen'}
              active={isShown}
              onClick={() => setShown(!isShown)}
            >
              {isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
            </IconButton>
          </div>
          <TextField label="Kennwort" hint={ratePassword(choice.password).text} {...secret('password')} />
          <TextField label="Kennwort wiederholen" {...secret('repeated')} />
        </>
      )}
      <Checkbox
        checked={choice.restricted}
        onChange={(restricted) => change({ restricted })}
        hint="Wer das Berechtigungskennwort nicht kennt, darf nur, was erlaubt ist."
      >
        Bearbeiten und Drucken einschränken
      </Checkbox>
      {choice.restricted && (
        <>
          <TextField label="Berechtigungskennwort" {...secret('ownerPassword')} />
          <Rights value={choice.permissions} onChange={(permissions) => change({ permissions })} />
        </>
      )}
      <ErrorLine>{error}</ErrorLine>
      <Button type="submit" variant="primary">
        {doc.protection && !isCertificateProtection(doc.protection) ? 'Schutz ändern' : 'Mit Kennwort schützen'}
      </Button>
    </form>
  );
}

/** Asks where a document is to be split, and what becomes of the parts. */

import { type ReactNode, useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextField, TextInput } from '../../ui/controls/text-input.tsx';
import { errorMessage } from '../../ui/error-message.ts';
import { pluralCount } from '../../ui/formats.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { losesRestrictions, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { attachmentNames } from '../../workspace/files/open-notices.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { splitNotes } from '../copy-notes.ts';
import { LOST_RESTRICTIONS } from '../lost-restrictions.ts';
import { type SplitOutput, splitDocument } from './split-command.ts';
import { planSplit, type SplitChoice, type SplitMode } from './split-plan.ts';

/**
 * The values are the same strings as `SplitMode`, because a chosen one goes to `changeMode` and
 * then picks an entry of `controls`. `as const` keeps them literal types; as plain strings they
 * would no longer fit.
 */
const MODES = [
  { value: 'every', label: 'Seitenzahl' },
  { value: 'bookmarks', label: 'Lesezeichen' },
  { value: 'selected', label: 'Auswahl' },
  { value: 'ranges', label: 'Bereiche' },
  { value: 'size', label: 'Größe' },
] as const;

function FieldInLine({ before, after, children }: { before: string; after: string; children: ReactNode }) {
  return (
    <div className="flex items-center gap-2">
      {before}
      <span className="w-20 shrink-0">{children}</span>
      {after}
    </div>
  );
}

/** Most documents have no attachments, and needn't be read for them. */
async function notesOn({ proxy, bytes, password }: OpenDocument) {
  const names = await attachmentNames(proxy);
  // Undefined stands for no notes: the dialog reads hints and warning through `?.` and then shows
  // neither.
  return names.length > 0 ? splitNotes(await pdfDocumentCache(bytes, password)) : undefined;
}

export function SplitDialog({
  doc,
  selected,
  onClose,
}: DocumentProps & { selected: readonly number[]; onClose: () => void }) {
  // The selection decides only the mode at opening. `useState` ignores its argument on later
  // renders, so the user's own choice stays.
  const [mode, setMode] = useState<SplitMode>(selected.length > 0 ? 'selected' : 'every');
  // Text is kept for each mode that has a field, so switching back and forth loses nothing. The
  // keys match the fields of `SplitChoice`, which lets `start` spread the whole object into the
  // choice.
  const [texts, setTexts] = useState({ every: '1', ranges: '', size: '10' });
  const [error, setError] = useState<string>();
  const { numPages } = doc.proxy;
  const { value: notes } = useLoaded(() => notesOn(doc), [doc.bytes]);

  // Both buttons end here and differ only in `output`. The fields go to `planSplit` as typed, and
  // its checks decide: "0" pages per part, for instance, is refused there with a sentence for the
  // dialog.
  const start = async (output: SplitOutput) => {
    const choice: SplitChoice = { mode, ...texts, selected };
    // `setError` returns nothing, so a refused plan becomes undefined. The next line then stops,
    // with the dialog still open and the reason in it.
    const plan = await planSplit(doc.name, doc.proxy, choice).catch((reason) => setError(errorMessage(reason)));
    if (!plan) return;
    // The dialog closes before the parts are made, so only failures of the planning can appear in
    // it.
    onClose();
    await splitDocument(doc.id, plan, output);
  };
  const changeMode = (next: SplitMode) => {
    // The message belonged to the input of the mode that is being left.
    setError(undefined);
    setMode(next);
  };
  // Props that tie an input to one entry of `texts`, spread into `TextInput` and `TextField`
  // alike. A change copies the other entries, since the state is one object.
  const field = (name: keyof typeof texts) => ({
    value: texts[name],
    onChange: ({ target }: { target: { value: string } }) => setTexts({ ...texts, [name]: target.value }),
  });

  // Typed as a record over `SplitMode`, so a new mode doesn't compile until it has an entry here.
  // Selected pages count from 0 and are shown from 1: [3, 7] reads "4, 8".
  const controls: Record<SplitMode, ReactNode> = {
    every: (
      <FieldInLine before="Alle" after="Seiten ein neuer Teil">
        <TextInput type="number" min={1} max={numPages} aria-label="Seiten je Teil" {...field('every')} />
      </FieldInLine>
    ),
    bookmarks: <p>Jedes Lesezeichen der obersten Ebene beginnt einen eigenen Teil.</p>,
    selected: (
      <p>
        {selected.length > 0
          ? `Neue Teile beginnen bei Seite ${selected.map((index) => index + 1).join(', ')}.`
          : 'Wähle in der Übersicht die Seiten, mit denen ein neuer Teil beginnt.'}
      </p>
    ),
    ranges: (
      <TextField
        label="Teile"
        placeholder="1-3; 4-10; 11-"
        hint="Ein Teil je Abschnitt, getrennt durch Semikolon. Innerhalb eines Teils trennt ein Komma."
        {...field('ranges')}
      />
    ),
    size: (
      <div className="flex flex-col gap-1.5">
        <FieldInLine before="Höchstens" after="MB je Teil">
          <TextInput inputMode="decimal" aria-label="Größe je Teil in MB" {...field('size')} />
        </FieldInLine>
        <Hint>Zum Beispiel für die Größengrenze von E-Mail-Anhängen. Die Teile bleiben in der Seitenfolge.</Hint>
      </div>
    ),
  };

  // Submitting the form saves the ZIP file, while the other button opens tabs. Only the controls
  // of the current mode are shown; the notes and warnings below them don't depend on the mode.
  return (
    <FormDialog
      title="Dokument teilen"
      description={`${doc.name} hat ${pluralCount(numPages, 'Seite', 'Seiten')}.`}
      otherWay={<Button onClick={() => start('tabs')}>Als Tabs öffnen</Button>}
      submitLabel="Als ZIP speichern"
      error={error}
      noValidate
      onSubmit={() => start('zip')}
      onClose={onClose}
    >
      <div className="flex min-h-36 flex-col gap-4 text-label">
        <SegmentedControl label="Teilen nach" value={mode} onChange={changeMode} options={MODES} />
        {controls[mode]}
        {notes?.hints.map((text) => (
          <Hint key={text}>{text}</Hint>
        ))}
        {notes?.warning && <Note tone="warn">{notes.warning}</Note>}
        {losesRestrictions(doc) && <Note tone="warn">{LOST_RESTRICTIONS}</Note>}
        {doc.protection && (
          <Note tone="warn">
            Die Teile in der ZIP-Datei sind nicht verschlüsselt. Als Tabs behalten sie den Schutz.
          </Note>
        )}
      </div>
    </FormDialog>
  );
}

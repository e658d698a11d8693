/** The dialog for letterheads and background colours. */

import { PenLine } from 'lucide-react';
import { useId, useState } from 'react';
import { ProfileDialog } from '../../forms/profile/profile-dialog.tsx';
import { profileStore } from '../../forms/profile/profile-store.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { Button } from '../../ui/controls/button.tsx';
import { ColorSwatches } from '../../ui/controls/color-swatches.tsx';
import { Field, GroupLabel } from '../../ui/controls/field.tsx';
import { FileChoice } from '../../ui/controls/file-choice.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { LabelledChoice } from '../../ui/controls/labelled-choice.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import type { MarkDialogProps } from '../marks/dialogs/mark-dialog-frame.tsx';
import { StampPreview } from '../marks/dialogs/stamp-preview.tsx';
import { PAGE_BACKGROUND_COLORS } from '../marks/mark-tables.ts';
import { type CompanyLetterheads, loadCompanyLetterheads } from './company-letterheads.ts';
import { makeDin5008Letterhead, senderName } from './din5008-letterhead.ts';
import { applyLetterhead, type LetterheadPages, type Paper } from './letterhead.ts';
import { writeLetterhead } from './write-letterhead.ts';

type Source = 'din' | 'company' | 'file';

const KINDS = [
  { value: 'letterhead', label: 'Briefpapier' },
  { value: 'color', label: 'Farbe' },
] as const;

const PAGES = [
  { value: 'all', label: 'Alle' },
  { value: 'first', label: 'Nur erste' },
  { value: 'rest', label: 'Ab Seite 2' },
] as const;

const SWATCHES = PAGE_BACKGROUND_COLORS.map((value) => ({ value, label: value }));

interface OwnFile {
  name: string;
  bytes: Uint8Array;
}

function DinNotes() {
  const sender = profileStore(({ profile }) => senderName(profile));
  const [isEditing, setEditing] = useState(false);
  const close = () => setEditing(false);
  return (
    <div className="flex flex-col items-start gap-2 text-caption text-muted">
      <p>
        Geschäftsbrief Form B: Falz- und Lochmarken, Rücksendeangabe über dem Anschriftfeld, Fußzeile mit Kontakt, Bank
        und Steuernummern.
      </p>
      <p>{sender ? `Absender: ${sender}, aus „Meine Daten“.` : 'Noch ohne Absender: Trage deine Daten ein.'}</p>
      <Button size="sm" icon={<PenLine aria-hidden />} onClick={() => setEditing(true)}>
        Meine Daten bearbeiten
      </Button>
      {isEditing && <ProfileDialog onClose={close} onSaved={close} />}
    </div>
  );
}

interface CompanyChoiceProps {
  company: CompanyLetterheads;
  chosen: number;
  onChange: (index: number) => void;
}

function CompanyChoice({ company: { name, letterheads }, chosen, onChange }: CompanyChoiceProps) {
  const id = useId();
  return (
    <Field label={`Briefpapier${name ? ` von ${name}` : ''}`} controlId={id} hint={letterheads[chosen]?.description}>
      <Select id={id} value={chosen} onChange={({ target }) => onChange(Number(target.value))}>
        {letterheads.map(({ title }, index) => (
          <option key={index} value={index}>
            {title}
          </option>
        ))}
      </Select>
    </Field>
  );
}

function OwnFileField({ file, onChange }: { file: OwnFile | null; onChange: (file: OwnFile) => void }) {
  const id = useId();
  const choose = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['pdf'] });
    if (picked) onChange({ name: picked.file.name, bytes: await readFileBytes(picked.file) });
  };
  return (
    <Field
      label="Briefpapier als PDF"
      controlId={id}
      hint="Hat die Datei zwei Seiten, kommt die zweite auf die Folgeseiten."
    >
      <FileChoice id={id} name={file?.name} onChoose={choose} />
    </Field>
  );
}

export function LetterheadDialog({ doc, onClose }: MarkDialogProps) {
  const [kind, setKind] = useState<'letterhead' | 'color'>('letterhead');
  const [source, setSource] = useState<Source>('din');
  const company: CompanyLetterheads = useLoaded(loadCompanyLetterheads, []).value ?? { letterheads: [] };
  const [chosen, setChosen] = useState(0);
  const [file, setFile] = useState<OwnFile | null>(null);
  const [color, setColor] = useState(PAGE_BACKGROUND_COLORS[0]);
  const [pages, setPages] = useState<LetterheadPages>('all');
  const profile = profileStore((state) => state.profile);

  /** As it is now: the person may still change their own data. */
  const readPaper = async (): Promise<Paper> => {
    if (kind === 'color') return { color: hexToRgb(color) };
    if (source === 'company') return { letterhead: await company.letterheads[chosen].read() };
    if (source === 'file' && file) return { letterhead: file.bytes };
    return { letterhead: await makeDin5008Letterhead(profileStore.getState().profile) };
  };
  const isReady = kind === 'color' || source !== 'file' || file !== null;
  const insert = () => {
    onClose();
    const label = kind === 'color' ? 'Hintergrund' : 'Briefpapier';
    void writeLetterhead(doc.id, label, pages, readPaper);
  };

  const sources: { value: Source; label: string }[] = [
    { value: 'din', label: 'DIN 5008' },
    ...(company.letterheads.length > 0 ? [{ value: 'company', label: 'Der Firma' } as const] : []),
    { value: 'file', label: 'Eigene Datei' },
  ];
  return (
    <FormDialog
      width="lg"
      title="Briefpapier und Hintergrund"
      description="Liegt unter dem Inhalt der Seiten, wie vorgedrucktes Papier."
      submitLabel="Einfügen"
      canSubmit={isReady}
      onSubmit={insert}
      onClose={onClose}
    >
      <div className="flex flex-col gap-6 sm:flex-row">
        <div className="flex min-w-0 flex-1 flex-col gap-4">
          <SegmentedControl label="Art" value={kind} onChange={setKind} options={KINDS} />
          {kind === 'letterhead' && (
            <SegmentedControl label="Briefpapier" value={source} onChange={setSource} options={sources} />
          )}
          {kind === 'letterhead' && source === 'din' && <DinNotes />}
          {kind === 'letterhead' && source === 'company' && (
            <CompanyChoice company={company} chosen={chosen} onChange={setChosen} />
          )}
          {kind === 'letterhead' && source === 'file' && <OwnFileField file={file} onChange={setFile} />}
          {kind === 'color' && (
            <GroupLabel label="Farbe">
              <ColorSwatches label="Farbe" colors={SWATCHES} value={color} onChange={setColor} />
            </GroupLabel>
          )}
          <LabelledChoice label="Seiten" value={pages} onChange={setPages} options={PAGES} />
        </div>
        <div className="flex shrink-0 justify-center">
          <StampPreview
            doc={doc}
            page={pages === 'rest' ? Math.min(1, doc.proxy.numPages - 1) : 0}
            settings={JSON.stringify([kind, source, chosen, file?.name, file?.bytes.length, color, pages, profile])}
            apply={async (loaded) => {
              if (isReady) await applyLetterhead(loaded, { ...(await readPaper()), pages });
            }}
          />
        </div>
      </div>
    </FormDialog>
  );
}

/** Makes the picture of a signature or of initials: drawn, typed or photographed. */

import { ImageIcon } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ColorSwatches } from '../../ui/controls/color-swatches.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { RadioGroup } from '../../ui/controls/radio-group.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { useRun } from '../../ui/use-run.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { type SavedSignature, type SignatureKind, savedSignaturesStore } from './saved-signatures.ts';
import { draftSignature, signatureDraftStore } from './signature-draft.ts';
import { SIGNATURE_KINDS } from './signature-kinds.ts';
import { SignaturePad } from './signature-pad.tsx';
import {
  HANDWRITING_FONTS,
  initialsOf,
  loadSignatureImage,
  renderTypedSignature,
  trimCanvasToInk,
  withoutWhiteBackground,
} from './signature-pictures.ts';

/**
 * The first one is preselected. The ink applies to drawing and typing; a photo keeps its own
 * colours.
 */
const INK_COLORS = [
  { value: '#182236', label: 'Schwarz' },
  { value: '#1D3BB8', label: 'Blau' },
];

const MODES = [
  { value: 'draw', label: 'Zeichnen' },
  { value: 'type', label: 'Tippen' },
  { value: 'photo', label: 'Bild' },
] as const;

/**
 * The values are whole CSS font lists, unfit as labels, so the choices are simply numbered.
 */
const FONT_CHOICES = HANDWRITING_FONTS.map((value, index) => ({ value, label: `Schrift ${index + 1}` }));

interface CreatorProps {
  documentId: string;
  kind: SignatureKind;
  onClose: () => void;
  /**
   * Called only after the picture is in the store, and not at all when no ink was found.
   */
  onCreated: (saved: SavedSignature) => void;
}

/**
 * Each of the three ways ends in a canvas: the pad, the rendered text or the loaded photo.
 * `create` takes the one of the current mode, cuts it to its ink, stores it and hands it on. The
 * state of all three is kept side by side, so switching between them loses nothing.
 */
export function SignatureCreatorDialog({ documentId, kind, onClose, onCreated }: CreatorProps) {
  const words = SIGNATURE_KINDS[kind];
  const [mode, setMode] = useState<(typeof MODES)[number]['value']>('draw');
  const [ink, setInk] = useState(INK_COLORS[0].value);
  const [remembered, setRemembered] = useState(true);
  // `SignaturePad` attaches its canvas to this ref. It stays mounted in every mode, so the strokes
  // are still there when `create` reads them.
  const pad = useRef<HTMLCanvasElement>(null);
  // Read once, when the dialog opens. Each finished stroke updates the draft, and those updates
  // must not come back to the pad as a picture to restore.
  const [drawn] = useState(() => signatureDraftStore.getState()[documentId]?.drawn);
  // A restored drawing counts as ink, so it can be submitted without another stroke.
  const [hasInk, setHasInk] = useState(!!drawn);
  // Only a starting value: the author name "Jörg Müßig" gives "JM" for initials and the full name
  // for a signature.
  const [text, setText] = useState(() => {
    const { authorName } = settingsStore.getState();
    return kind === 'initials' ? initialsOf(authorName) : authorName;
  });
  const [font, setFont] = useState(HANDWRITING_FONTS[0]);
  // Kept as loaded, with its background, so that the checkbox can be switched back and forth
  // without choosing the file again.
  const [photo, setPhoto] = useState<HTMLCanvasElement>();
  const [removeWhite, setRemoveWhite] = useState(true);
  // Memoized because clearing the background visits every pixel, and typing or a change of ink
  // renders this dialog too.
  const picture = useMemo(() => (photo && removeWhite ? withoutWhiteBackground(photo) : photo), [photo, removeWhite]);
  const preview = useMemo(() => picture?.toDataURL(), [picture]);
  const run = useRun();

  // `reset` wipes the pixels and also the transform and colours, which the pad sets anew for each
  // stroke. The draft has to go as well, or the wiped drawing would return after a crash.
  const clearPad = () => {
    pad.current?.getContext('2d')?.reset();
    setHasInk(false);
    draftSignature(documentId, undefined);
  };
  // Without a picked file the former photo stays. Loading goes through `run`, whose busy state
  // locks the button and whose error shows below the preview.
  const choosePhoto = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['image'] });
    if (picked) setPhoto(await run.start(() => loadSignatureImage(picked.file)));
  };
  // Waits in the typed mode, because the font has to load before the text can be drawn.
  const create = async () => {
    const source =
      mode === 'type' ? await renderTypedSignature(text.trim(), font, ink) : mode === 'draw' ? pad.current : picture;
    // Undefined when nothing visible is left, for example when a photo shows only paper and its
    // background was removed. Then nothing is stored and `onCreated` isn't called.
    const trimmed = source && trimCanvasToInk(source);
    // `add` comes first because it assigns the id, and the caller gets that finished entry. An
    // unremembered picture is added too, but only for as long as the program runs.
    if (trimmed) onCreated(savedSignaturesStore.getState().add({ kind, ...trimmed, remembered }));
  };

  // `canSubmit` looks up the condition of the current mode: ink on the pad, text that isn't blank,
  // or a loaded photo. `loss` depends on the ink alone, so a drawing is also protected while
  // another mode is showing.
  return (
    <FormDialog
      width="lg"
      title={words.create}
      description="Eine einfache elektronische Signatur: ein Bild deiner Unterschrift auf dem Dokument."
      aside={
        <Checkbox checked={remembered} onChange={setRemembered}>
          Auf diesem Gerät merken
        </Checkbox>
      }
      submitLabel="Übernehmen"
      canSubmit={!!{ draw: hasInk, type: text.trim(), photo }[mode]}
      onSubmit={create}
      onClose={onClose}
      loss={hasInk && { title: `${words.heading} verwerfen?`, text: 'Was du gezeichnet hast, geht verloren.' }}
    >
      <div className="flex flex-wrap items-center justify-between gap-3">
        <SegmentedControl label="Art" value={mode} onChange={setMode} options={MODES} />
        {mode !== 'photo' && <ColorSwatches label="Farbe" colors={INK_COLORS} value={ink} onChange={setInk} />}
      </div>
      {/* Only hidden, so that a look at the other ways doesn't wipe what is drawn. */}
      <div hidden={mode !== 'draw'}>
        <SignaturePad
          ink={ink}
          canvas={pad}
          drawn={drawn}
          onInk={() => setHasInk(true)}
          onStroke={(surface) => draftSignature(documentId, { kind, drawn: surface.toDataURL() })}
        />
        <div className="flex items-center justify-between gap-3 pt-2">
          <Hint>Mit Maus, Finger oder Stift auf der Fläche unterschreiben.</Hint>
          <Button variant="ghost" size="sm" disabled={!hasInk} onClick={clearPad}>
            Leeren
          </Button>
        </div>
      </div>
      {mode === 'type' && (
        <>
          <TextInput
            aria-label={words.input}
            placeholder={words.placeholder}
            autoComplete="name"
            value={text}
            onChange={({ target }) => setText(target.value)}
          />
          <RadioGroup
            label="Schrift"
            value={font}
            onChange={setFont}
            options={FONT_CHOICES}
            styleClass="flex flex-col gap-2"
            optionClass="pv-framed rounded-field border border-line-strong bg-white px-4 py-2 ring-focus data-checked:ring-2"
            renderOption={({ value }) => (
              <span className="block truncate text-[30px] leading-normal" style={{ fontFamily: value, color: ink }}>
                {text.trim() || words.sample}
              </span>
            )}
          />
        </>
      )}
      {mode === 'photo' && (
        <>
          {preview ? (
            <img
              src={preview}
              alt="Geladene Unterschrift"
              className="h-48 w-full rounded-field border border-line-strong bg-white object-contain p-2"
            />
          ) : (
            <EmptyState
              framed
              icon={<ImageIcon aria-hidden />}
              title="Ein Foto oder Scan deiner Unterschrift, als PNG oder JPG."
            />
          )}
          <ErrorLine>{run.error}</ErrorLine>
          <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
            <Button size="sm" disabled={run.busy} onClick={choosePhoto}>
              Bild wählen
            </Button>
            <Checkbox checked={removeWhite} onChange={setRemoveWhite}>
              Weißen Hintergrund entfernen
            </Checkbox>
          </div>
        </>
      )}
    </FormDialog>
  );
}

/** The part of the edit panel that places a video or sound on a page. */

import { Clapperboard, Volume2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { stripExtension } from '../../formats/file-names.ts';
import { centeredRect } from '../../pdf/drawing/page-placement.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { formatByteSize } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { isFrame, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { addMediaAnnotation, type MediaFile, type VideoPoster } from './media-annotation.ts';
import { mediaKind, mediaTypeOf } from './media-types.ts';
import { packFile } from './pack-file.ts';
import { videoPoster } from './video-poster.ts';
import './media.css';

interface ChosenMedia extends MediaFile {
  kind: 'video' | 'audio';
  /**
   * Null for sound, and for a video that gave no still.
   */
  poster: VideoPoster | null;
  /** Address of the still. */
  preview: string | null;
  /**
   * Started when the file is chosen and awaited only when it is placed, so packing can go on while
   * the user types a description.
   */
  packed: Promise<Uint8Array>;
}

/** Words and sizes for each kind; `width` in points, `ratio` of height to width without a still. */
const KINDS = {
  video: { noun: 'Video', object: 'das Video', pronoun: 'es', width: 320, ratio: 9 / 16 },
  audio: { noun: 'Ton', object: 'den Ton', pronoun: 'ihn', width: 180, ratio: 0.3 },
} as const;

/**
 * Null when nothing was picked or the kind can't be placed; only the second case shows a message.
 * A file that can't be read makes it throw, which `choose` reports.
 */
async function chooseMedia(): Promise<ChosenMedia | null> {
  const [picked] = await pickFiles({ multiple: false, kinds: ['media'] });
  if (!picked) return null;
  const { file } = picked;
  const mime = mediaTypeOf(file);
  const kind = mediaKind(mime);
  if (kind === 'other') {
    notify.error('Einfügen lassen sich Videos (MP4, WebM) und Ton (MP3, M4A, WAV, OGG).');
    return null;
  }
  // A missing still doesn't stop the insertion: the area then gets a plain dark ground behind its
  // play button.
  const poster = kind === 'video' ? await videoPoster(file).catch(() => null) : null;
  // This address holds the picture in memory until it is revoked, which the effect in
  // `MediaSection` does.
  const preview = poster && URL.createObjectURL(new Blob([poster.jpg as Uint8Array<ArrayBuffer>]));
  const bytes = await readFileBytes(file);
  const packed = packFile(bytes);
  // Reported when the file is placed.
  packed.catch(() => {});
  return { name: file.name, bytes, mime, kind, poster, preview, packed };
}

/**
 * Turns a file name into a first suggestion for the description: "Rundgang_Teil-2.mp4" becomes
 * "Rundgang Teil 2".
 */
const plainName = (fileName: string) => stripExtension(fileName).replace(/[_-]+/g, ' ').trim();

/**
 * `media` decides what the panel shows: the choose button while it is null, otherwise the file's
 * details with its description. Choosing fills it; a successful placement or cancelling empties it
 * again.
 */
export function MediaSection({ documentId }: { documentId: string }) {
  const [media, setMedia] = useState<ChosenMedia | null>(null);
  const [description, setDescription] = useState('');
  const [isReading, setReading] = useState(false);
  // The cleanup runs when `media` changes and when the panel goes away, so each still's address is
  // released once its picture is no longer shown.
  useEffect(() => () => void (media?.preview && URL.revokeObjectURL(media.preview)), [media]);

  const choose = async () => {
    setReading(true);
    try {
      const chosen = await chooseMedia();
      // A cancelled or unsuitable choice leaves the state as it was; `finally` still enables the
      // button again.
      if (!chosen) return;
      setMedia(chosen);
      setDescription(plainName(chosen.name));
    } catch {
      notify.error('Die Datei ließ sich nicht lesen.');
    } finally {
      setReading(false);
    }
  };

  // Only arms the page for a click or a drag; the document changes in `onPlace`. The label is
  // taken now, so text typed afterwards counts only when the button is pressed again.
  const place = ({ kind, poster, packed, ...file }: ChosenMedia) => {
    const { noun, object, pronoun, width, ratio } = KINDS[kind];
    const label = description.trim() || stripExtension(file.name);
    // Height to width. A still of 960 by 540 gives 0.5625, so a plain click makes an area of 320
    // by 180 points; sound without a still gets 180 * 0.3 = 54 points of height.
    const shape = poster ? poster.height / poster.width : ratio;
    setPlacementMode(documentId, {
      mode: 'drag',
      fitsClick: true,
      preview: 'rect',
      hint: `${forPointer('Klicken oder einen Rahmen aufziehen', 'Auf die Seite tippen')}, um ${object} zu setzen.`,
      onPlace: async (pick) => {
        const { page, rect, start } = pick;
        const isDone = await editDocument(documentId, `${noun} einfügen`, async (doc) => {
          // A drawn frame is used as it is; a mere click gives a default area centred on the
          // point. `page` counts from 1, the document's pages from 0.
          const area = isFrame(pick) ? rect : centeredRect(doc.getPage(page - 1), start, width, width * shape);
          // If packing failed, this await throws before anything is added to the document.
          await addMediaAnnotation(doc, page - 1, area, file, poster, label, await packed);
        });
        // An edit that didn't go through keeps the file in the panel, ready for another try.
        if (!isDone) return;
        notify.ok(`${noun} eingefügt. ${forPointer('Ein Klick', 'Ein Tippen')} auf die Fläche spielt ${pronoun} ab.`);
        setMedia(null);
      },
    });
  };

  const cancel = () => {
    setMedia(null);
    // Without this, a click on the page could still place the file, because the armed `onPlace`
    // holds it independently of the state.
    setPlacementMode(documentId, null);
  };

  return (
    <PanelSection title="Video und Ton">
      {media ? (
        <>
          <div className="flex items-center gap-3">
            {media.preview ? (
              <img
                src={media.preview}
                alt=""
                className="h-14 w-20 shrink-0 rounded-field border border-line object-cover"
              />
            ) : (
              <span className="grid h-14 w-20 shrink-0 place-items-center rounded-field bg-sunken text-muted">
                {media.kind === 'audio' ? <Volume2 aria-hidden /> : <Clapperboard aria-hidden />}
              </span>
            )}
            <div className="min-w-0 text-label">
              <p className="truncate font-semibold" title={media.name}>
                {media.name}
              </p>
              <Hint>
                {KINDS[media.kind].noun}, {formatByteSize(media.bytes.length)}
              </Hint>
            </div>
          </div>
          <TextField
            label="Beschreibung"
            hint="Sagt Screenreadern, was zu sehen oder zu hören ist. Das PDF wird um die Größe der Datei größer."
            autoComplete="off"
            value={description}
            onChange={({ target }) => setDescription(target.value)}
          />
          <div className="flex flex-wrap justify-end gap-2">
            <Button variant="ghost" size="sm" onClick={cancel}>
              Abbrechen
            </Button>
            <Button variant="primary" size="sm" onClick={() => place(media)}>
              Auf die Seite setzen
            </Button>
          </div>
        </>
      ) : (
        <Button size="sm" icon={<Clapperboard aria-hidden />} disabled={isReading} onClick={() => void choose()}>
          Video oder Ton einfügen…
        </Button>
      )}
    </PanelSection>
  );
}

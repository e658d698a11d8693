/** The dialog "Scannen": photos of paper become a new document. */

import { Camera, Images, ScanLine, X } from 'lucide-react';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { useLeaving } from '../../ui/close-after-asking.ts';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { localIsoDate } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { CornerEditor, type ScanShot } from './corner-editor.tsx';
import { keepPhotos, keepUnread, keptPhotos, replacePhotos } from './kept-photos.ts';
import type { ScanLook } from './scan-image.ts';
import { type Photo, photosToPdf, readPhoto } from './scan-pages.ts';

const LOOKS = [
  { value: 'color', label: 'Farbe' },
  { value: 'gray', label: 'Graustufen' },
  { value: 'bw', label: 'Schwarzweiß' },
] as const;

/**
 * Opens the PDF as a document with unsaved changes and offers text recognition. False means that
 * no document came of it; the caller then keeps the photos and the dialog.
 */
async function openScan(bytes: Uint8Array, pageCount: number): Promise<boolean> {
  const id = await openDocumentBytes(`Scan ${localIsoDate()}.pdf`, bytes, { dirty: true });
  if (!id) return false;
  // Not from pageCountText, whose "eine Seite" is in lower case: here the words begin a sentence.
  const pages = pageCount === 1 ? 'Eine Seite' : `${pageCount} Seiten`;
  notify.info(`${pages} gescannt. Mit der Texterkennung wird der Text durchsuchbar.`, {
    label: 'Text erkennen',
    run() {
      // The notice can outlast the document it speaks of.
      if (!getDocument(id)) return;
      documentStore.getState().patch(id, { tool: 'ocr' });
      documentStore.getState().activate(id);
    },
  });
  return true;
}

interface ShotStripProps {
  shots: readonly ScanShot[];
  /**
   * An index into the shots, not an id.
   */
  current: number;
  onChoose: (index: number) => void;
  onRemove: (index: number) => void;
}

function ShotStrip({ shots, current, onChoose, onRemove }: ShotStripProps) {
  return (
    <ul aria-label="Seiten" className="-mx-1 flex gap-3 overflow-x-auto pr-2 pl-1 pt-2 pb-1">
      {shots.map(({ id, url }, index) => (
        <li key={id} className="relative shrink-0">
          <button
            type="button"
            aria-label={`Seite ${index + 1}`}
            aria-current={index === current}
            onClick={() => onChoose(index)}
            className={classes(
              'block overflow-hidden rounded-field border-2',
              index === current ? 'border-focus' : 'border-line',
            )}
          >
            <img src={url} alt="" loading="lazy" className="h-20 w-16 object-cover" />
          </button>
          <button
            type="button"
            aria-label={`Seite ${index + 1} entfernen`}
            onClick={firstPress(() => onRemove(index))}
            className="absolute -top-2 -right-2 grid size-6 place-items-center rounded-full bg-ink text-surface"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </li>
      ))}
    </ul>
  );
}

/** Milliseconds without a change before the photos are written to the device. */
const PAUSE_BEFORE_KEEPING = 300;

const PHOTO_LOSS = { title: 'Fotos verwerfen?', text: 'Fotos aus der Kamera liegen sonst nirgends.' };

const unreadNotice = (names: readonly string[]) => `Kein lesbares Foto: ${names.join(', ')}`;

/**
 * Photos are read, join the shots, get their corners adjusted and are made into one PDF together.
 * The busy text is the status line and the lock in one: while it isn't empty, the controls,
 * dropped files and closing are blocked.
 */
export function ScanDialog() {
  const [shots, setShots] = useState<ScanShot[]>([]);
  const [chosen, setChosen] = useState(0);
  const [look, setLook] = useState<ScanLook>('gray');
  const [busy, setBusy] = useState('');
  // One array for the dialog's whole life, changed in place without drawing again. It also holds
  // the addresses of removed shots, until all are revoked when the dialog goes.
  const [urls] = useState<string[]>([]);
  const [camera, files] = [useRef<HTMLInputElement>(null), useRef<HTMLInputElement>(null)];
  useEffect(() => () => urls.forEach(URL.revokeObjectURL), [urls]);
  const { close } = dialogStore.getState();
  const discard = () => {
    void keepPhotos([]).catch(console.error);
    close();
  };
  const show = (photos: readonly Photo[]) => {
    const added = photos.map((photo) => {
      const url = URL.createObjectURL(photo.jpeg);
      // The new length of the list is the id: 1, 2, 3 and so on. As nothing is taken out of it, no
      // id comes twice, even after shots are removed.
      return { ...photo, url, id: urls.push(url) };
    });
    // Built on the latest state, since the shots seen by this function may be outdated after the
    // reading it waited for.
    setShots((all) => [...all, ...added]);
  };
  // Photos that were already read are shown first, then the unread ones are read as if just
  // chosen. The count is passed on because this run still sees an empty list: after three kept
  // photos, the first new one gets index 3.
  const takeUp = async () => {
    const { photos, unread, unreadable } = await keptPhotos();
    show(photos);
    if (unreadable.length > 0) notify.error(unreadNotice(unreadable));
    add(unread, photos.length);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what an earlier page left behind
  useEffect(() => void takeUp().catch(console.error), []);
  // Each change restarts the pause, so dragging a corner writes once, after it rests. Writing also
  // deletes the unread files, which must stay until their reading has ended. An empty list is
  // skipped: otherwise opening the dialog could delete what an earlier page left.
  useEffect(() => {
    // What is being read isn't among them yet.
    if (shots.length === 0 || busy) return;
    const timer = setTimeout(() => void keepPhotos(shots).catch(console.error), PAUSE_BEFORE_KEEPING);
    return () => clearTimeout(timer);
  }, [shots, busy]);
  // The choice may point past the end after a removal: with index 2 chosen and two shots left,
  // this gives 1. Without shots it is -1, so the editor is drawn only when there are some.
  const current = Math.min(chosen, shots.length - 1);

  // Never rejects: a failure becomes a notice, with the error's own message or else the given
  // sentence, and the lock is lifted either way.
  const work = async (text: string, failure: string, task: () => Promise<void>) => {
    setBusy(text);
    try {
      await task();
    } catch (error) {
      notify.error((error instanceof Error && error.message) || failure);
    }
    setBusy('');
  };
  const add = (chosenFiles: File[], before = shots.length) => {
    if (chosenFiles.length === 0) return;
    void work('Fotos werden gelesen …', 'Die Fotos ließen sich nicht lesen.', async () => {
      // Awaited, so that the files are stored before reading can end the page. If storing fails,
      // they are read all the same.
      await keepUnread(chosenFiles).catch(console.error);
      const photos: Photo[] = [];
      const unread: string[] = [];
      // One at a time, which keeps the chosen order. A file that fails only adds its name to the
      // notice and doesn't stop the rest.
      for (const file of chosenFiles) {
        await readPhoto(file).then(
          (photo) => photos.push(photo),
          () => unread.push(file.name),
        );
      }
      if (unread.length > 0) notify.error(unreadNotice(unread));
      // Without any shots the effect above writes nothing, so the unread files would stay and be
      // tried again at the next start.
      if (photos.length === 0 && before === 0) void keepPhotos([]).catch(console.error);
      if (photos.length === 0) return;
      show(photos);
      // The former count is the index of the first new photo.
      setChosen(before);
    });
  };
  const addChosen = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const chosenFiles = [...(target.files ?? [])];
    // Emptied so that choosing the same file again counts as a change. The files are copied first,
    // because this clears the input's own list.
    target.value = '';
    add(chosenFiles);
  };
  // Photos still being read count as well, though they aren't among the shots yet.
  const leave = useLeaving(() => (shots.length > 0 || !!busy) && PHOTO_LOSS, discard);
  const create = () =>
    work('PDF wird erstellt …', 'Das PDF ließ sich nicht erstellen.', async () => {
      const bytes = await photosToPdf(shots, look, (index) => {
        setBusy(`Seite ${index + 1} von ${shots.length} wird begradigt …`);
        // Should this page fail, it is the one in sight.
        setChosen(index);
      });
      // The photos may exist nowhere else: they go only once the document is there.
      if (!(await openScan(bytes, shots.length))) return;
      // Not awaited: the dialog closes while the session is being saved. Discarding instead would
      // delete the photos without saving the document first.
      void replacePhotos().catch(console.error);
      close();
    });

  const footer = (
    <>
      <p role="status" className="mr-auto text-caption text-muted tabular-nums max-sm:not-empty:w-full">
        {busy}
      </p>
      <Button variant="ghost" disabled={!!busy} onClick={leave}>
        Abbrechen
      </Button>
      <Button variant="primary" disabled={!!busy || shots.length === 0} onClick={create}>
        {shots.length > 1 ? `PDF mit ${shots.length} Seiten erstellen` : 'PDF erstellen'}
      </Button>
    </>
  );
  return (
    <Dialog
      open
      onOpenChange={() => busy || leave()}
      width="xl"
      title="Scannen"
      description={
        shots.length === 0
          ? 'Fotografiere die Seiten mit dem Handy oder wähle Fotos aus. Alles bleibt auf diesem Gerät.'
          : 'Zieh die Ecken auf die Ecken des Blatts. Die Seite wird begradigt und wie ein Scan aufbereitet.'
      }
      footer={footer}
      onDropFiles={(files) => busy || add(files)}
    >
      <fieldset disabled={!!busy} className="flex min-w-0 flex-col gap-3">
        {shots.length > 0 ? (
          <CornerEditor
            shot={shots[current]}
            onChange={(corners) => setShots((all) => all.with(current, { ...all[current], corners }))}
          />
        ) : (
          <EmptyState framed icon={<ScanLine aria-hidden />} title="Noch keine Seite." />
        )}
        <div className="flex flex-wrap items-center gap-2">
          <Button icon={<Camera aria-hidden />} onClick={() => camera.current?.click()}>
            Foto aufnehmen
          </Button>
          <Button icon={<Images aria-hidden />} styleClass="mr-auto" onClick={() => files.current?.click()}>
            Fotos wählen
          </Button>
          {shots.length > 0 && <SegmentedControl label="Aussehen" value={look} onChange={setLook} options={LOOKS} />}
        </div>
        {shots.length > 0 && (
          <ShotStrip
            shots={shots}
            current={current}
            onChoose={setChosen}
            onRemove={(index) => {
              setShots(shots.toSpliced(index, 1));
              // The count from before the removal, so this was the last shot. The effect passes
              // over an empty list, and the photo would come back at the next opening.
              if (shots.length === 1) void keepPhotos([]).catch(console.error);
            }}
          />
        )}
        <input ref={camera} hidden type="file" accept="image/*" capture="environment" onChange={addChosen} />
        <input ref={files} hidden type="file" accept="image/*" multiple onChange={addChosen} />
      </fieldset>
    </Dialog>
  );
}

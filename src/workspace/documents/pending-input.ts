/**
 * What people typed or drew in the view and the engine has not yet written into the bytes. The engine's own store
 * also holds entries that only repeat the file (drawing a page with a chosen radio button makes some), reports the
 * first change only, and keeps everything after a save. So the truth is read from its entries, here.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { randomUuid } from '../../formats/uuid.ts';
import { findLastSection } from '../../pdf/last-section.ts';
import { savedByEngine } from '../../pdf/saved-by-engine.ts';
import { keyInOther, xfaInputs } from '../../pdf/xfa/xfa-inputs.ts';
import { notify } from '../../ui/notify.ts';
import type { DeletedDrawing, TypedField, TypedTextBox } from '../files/converters.ts';
import { currentAuthor } from '../settings/settings.ts';
import { contributed } from '../tools/contributed.ts';
import { documentStore, getDocument, type OpenDocument, type UndoEntry } from './document-store.ts';
import { hasByteRange } from './file-marks.ts';
import { noteDraft } from './open-drafts.ts';

/** The part of the engine's store that its types leave out. */
interface EngineStorage extends Iterable<[string, StoredEntry]> {
  onSetModified: (() => void) | null;
  resetModified(): void;
  getRawValue(key: string): StoredEntry | undefined;
  setValue(key: string, value: object): void;
  remove(key: string): void;
  readonly serializable: { map: Map<string, object> | null };
}

/** A plain record for a form field, or one of the engine's annotation editors. */
interface StoredEntry {
  value?: unknown;
  serialize?(): object | null;
}

/** Entry key to the text of its value. */
export type InputState = Map<string, string>;

interface FieldRecord {
  id: string;
  type: string;
  value: unknown;
  exportValues?: unknown;
  numItems?: number;
}

/** Entries under this prefix become annotations when the engine saves. */
const EDITOR_PREFIX = 'pdfjs_internal_editor_';

export const isDrawingKey = (key: string) => key.startsWith(EDITOR_PREFIX);

export const storageOf = (proxy: PDFDocumentProxy) => proxy.annotationStorage as unknown as EngineStorage;

/** What the file itself says for each field, in the form in which the engine's store would hold it. */
const fileValues = new WeakMap<PDFDocumentProxy, Map<string, unknown>>();

function fileValue({ type, value, exportValues, numItems = 0 }: FieldRecord): unknown {
  // The group around some buttons: where one is chosen, the engine switches it off like the others.
  if (!type) return false;
  if (type === 'checkbox' || type === 'radiobutton') return value === exportValues;
  // The engine gives only the first of several chosen items, so such a list always counts as changed.
  return numItems > 1 ? undefined : (value ?? '');
}

const fieldReads = new WeakMap<PDFDocumentProxy, Promise<void>>();

/** Until this has ended once, an entry that switches something off counts as a repetition. */
function readFileValues(proxy: PDFDocumentProxy): Promise<void> {
  let reading = fieldReads.get(proxy);
  if (!reading) {
    reading = proxy.getFieldObjects().then(
      (fields) => {
        const lists = fields instanceof Map ? [...fields.values()] : Object.values(fields ?? {});
        const records = (lists as (FieldRecord | null)[][]).flat().filter((field) => !!field);
        fileValues.set(proxy, new Map(records.map((field) => [field.id, fileValue(field)])));
      },
      () => {
        fileValues.set(proxy, new Map());
      },
    );
    fieldReads.set(proxy, reading);
  }
  return reading;
}

/** The text of an entry that holds real input, else null. */
function inputText(key: string, entry: StoredEntry, known: Map<string, unknown> | undefined): string | null {
  if (entry.serialize) {
    const drawn = entry.serialize();
    return drawn && JSON.stringify(drawn);
  }
  // Members that were taken back stay there as undefined.
  const isPlain = Object.entries(entry).every(([name, member]) => name === 'value' || member === undefined);
  const before = known ? known.get(key) : false;
  return isPlain && (entry.value === undefined || entry.value === before) ? null : JSON.stringify(entry);
}

function* realInput(proxy: PDFDocumentProxy): Generator<[string, string]> {
  const known = fileValues.get(proxy);
  for (const [key, entry] of storageOf(proxy)) {
    const text = inputText(key, entry, known);
    if (text !== null) yield [key, text];
  }
}

/** Differs for different input; empty for none. */
export function inputKey(input: Iterable<[string, string]>): string {
  return JSON.stringify([...input]).slice(1, -1);
}

/** Changes with every change of the waiting input; empty when none waits. */
export function pendingInputKey(proxy: PDFDocumentProxy): string {
  return inputKey(realInput(proxy));
}

export function hasFormInput({ proxy }: Pick<OpenDocument, 'proxy'>): boolean {
  return !realInput(proxy).next().done;
}

/** Input that waits and that the last save has not written, or that it has written and that was taken back since. */
export function hasUnsavedInput({ proxy, savedInput }: Pick<OpenDocument, 'proxy' | 'savedInput'>): boolean {
  return pendingInputKey(proxy) !== savedInput;
}

/** Differs as soon as anything that a copy of the document holds has changed. */
export function changeKey({ version, name, proxy }: Pick<OpenDocument, 'version' | 'name' | 'proxy'>): string {
  return `${version}:${name}:${pendingInputKey(proxy)}`;
}

/** Notes in the record whether input waits, and marks the document dirty as soon as some isn't saved. */
export function trackFormEdits(id: string, proxy: PDFDocumentProxy): void {
  const storage = storageOf(proxy);
  let checking = false;
  const check = () => {
    checking = false;
    const record = getDocument(id);
    if (record?.proxy !== proxy) return;
    const hasInput = hasFormInput(record);
    const dirty = record.dirty || hasUnsavedInput(record);
    if (dirty !== record.dirty || hasInput !== !!record.hasInput) {
      documentStore.getState().patch(id, { dirty, hasInput });
    }
  };
  const checkSoon = () => {
    if (checking) return;
    checking = true;
    queueMicrotask(check);
  };
  storage.onSetModified = () => {
    // The engine reports only the first change after a reset.
    storage.resetModified();
    noteDraft(id);
    checkSoon();
  };
  // Nothing more would be reported after what was entered before this.
  storage.resetModified();
  // Nor does it report what is taken away.
  const { remove } = storage;
  storage.remove = (key) => {
    remove.call(storage, key);
    noteDraft(id);
    checkSoon();
  };
  // Entries that only repeat the file have counted as input until now.
  void readFileValues(proxy).then(() => proxy.annotationStorage.size > 0 && check());
}

/** Which input some bytes contain, so that only what came later is carried over into the document that shows them. */
const writtenInput = new WeakMap<Uint8Array, InputState>();

/** Empty for the record's own bytes: whatever waits came after them. */
export function inputWrittenInto(bytes: Uint8Array, record: Pick<OpenDocument, 'bytes'>): InputState | undefined {
  return bytes === record.bytes ? new Map() : writtenInput.get(bytes);
}

export function drawnInput(input: InputState): InputState {
  return new Map([...input].filter(([key]) => isDrawingKey(key)));
}

export function currentInput(proxy: PDFDocumentProxy): InputState {
  return new Map(realInput(proxy));
}

/** Whether the file has another text for a field that was filled in, or a comment that was deleted or reworded. */
export function replacesTexts(proxy: PDFDocumentProxy, input: InputState): boolean {
  const known = fileValues.get(proxy);
  return [...input].some(([key, text]) => {
    const { value, deleted, id } = JSON.parse(text);
    if (isDrawingKey(key)) return !!deleted || (!!id && typeof value === 'string');
    const before = known?.get(key);
    // Nobody misses the "0,00" of a total.
    return typeof before === 'string' && /[\p{L}1-9]/u.test(before) && value !== before;
  });
}

const views = new Set<(proxy: PDFDocumentProxy) => boolean>();

/** For what shows documents: `shows` tells which one is on its pages now. Gives the way to take that back. */
export function registerView(shows: (proxy: PDFDocumentProxy) => boolean): () => void {
  views.add(shows);
  return () => views.delete(shows);
}

/** On a busy device, a view goes on with a replaced document for seconds, and things are drawn there. */
export const isOnScreen = (proxy: PDFDocumentProxy) => [...views].some((shows) => shows(proxy));

type FinishInput = (proxy: PDFDocumentProxy, typingGoesOn: boolean) => void;

/** Entries of form fields by their keys, for another engine document of the same file. */
export type FieldEntries = [key: string, entry: object][];

/** An XFA form names its fields anew each time it is opened, so it gives none. */
export function enteredFields(proxy: PDFDocumentProxy): FieldEntries {
  if (proxy.isPureXfa) return [];
  return [...currentInput(proxy)].filter(([key]) => !isDrawingKey(key)).map(([key, text]) => [key, JSON.parse(text)]);
}

/** Has to come before a view shows the document. */
export function enterFields(proxy: PDFDocumentProxy, fields: FieldEntries): void {
  for (const [key, entry] of fields) storageOf(proxy).setValue(key, entry);
}

/** Names the inputs of an XFA form for other engine documents too: the same place among as many inputs. */
function xfaPlaces(proxy: PDFDocumentProxy): [key: string, place: string][] {
  return xfaInputs(proxy).map(({ attributes }, index, all) => [attributes!.dataId!, `${index} of ${all.length}`]);
}

/** Everything that was typed since the last step, when the record's `bytes` are written with this input. */
export function typedSinceStep({ proxy, typed = [] }: OpenDocument, input: InputState): UndoEntry['typed'] {
  const places = new Map(xfaPlaces(proxy));
  const fields = [...input].filter(([key]) => !isDrawingKey(key));
  const entries = fields.map(([key, text]) => [places.get(key) ?? key, JSON.parse(text)] as const);
  return [...new Map([...typed, ...entries])];
}

/** For an earlier version, which may lack some of the fields or hold the same in them. Before a view shows it. */
export async function keepTyped(proxy: PDFDocumentProxy, typed: UndoEntry['typed'] = []): Promise<void> {
  if (typed.length === 0) return;
  if (proxy.isPureXfa) {
    const entries = new Map(typed);
    const kept = xfaPlaces(proxy).filter(([, place]) => entries.has(place));
    enterFields(
      proxy,
      kept.map(([key, place]) => [key, { ...entries.get(place) }]),
    );
    return;
  }
  await readFileValues(proxy);
  const values = fileValues.get(proxy)!;
  const isNews = ([key, entry]: (typeof typed)[number]) =>
    values.has(key) && values.get(key) !== (entry as StoredEntry).value;
  enterFields(
    proxy,
    typed.filter(isNews).map(([key, entry]) => [key, { ...entry }]),
  );
}

const finishers = new Set<FinishInput>();

/**
 * Views register how they end a drawing or a text box that is still being made: it reaches the engine's store only then.
 * Gives the way to take that back.
 */
export function registerInputFinisher(finish: FinishInput): () => void {
  finishers.add(finish);
  return () => finishers.delete(finish);
}

/**
 * With `typingGoesOn` a text box hands over what it holds and stays open. Only for those who leave the document as it is:
 * in a new version, what is typed later would become a second box.
 */
export function finishInput(proxy: PDFDocumentProxy, typingGoesOn = false): void {
  for (const finish of finishers) finish(proxy, typingGoesOn);
}

/** The engine saves what `choose` gives in place of what waits. */
export function saveEntries(
  proxy: PDFDocumentProxy,
  bytes: Uint8Array,
  choose: (waiting: [string, object][]) => [string, object][],
): Promise<Uint8Array> {
  const storage = storageOf(proxy);
  const { map, ...rest } = storage.serializable;
  // The engine reads it at once, and only this once.
  Object.defineProperty(storage, 'serializable', {
    value: { ...rest, map: new Map(choose([...(map ?? [])])) },
    configurable: true,
  });
  try {
    return savedByEngine(proxy, bytes);
  } finally {
    Reflect.deleteProperty(storage, 'serializable');
  }
}

/** By the keys of drawings: a document may be saved several times before it holds them, and they stay the same comments. */
const firstSaved = new WeakMap<PDFDocumentProxy, Map<string, { name: string; date: number }>>();

function commentEntries(proxy: PDFDocumentProxy, key: string) {
  const known = firstSaved.get(proxy) ?? new Map<string, { name: string; date: number }>();
  firstSaved.set(proxy, known);
  const entries = known.get(key) ?? { name: randomUuid(), date: Date.now() };
  known.set(key, entries);
  return entries;
}

/**
 * The engine writes an author and a name when a record has a `user` and a `name`, but its editors never give them.
 * Annotations that the file already had (they carry an `id`) keep theirs. Entries that only repeat the file stay out:
 * their fields would be drawn anew.
 */
async function saveWithAuthor({ bytes, proxy, password }: WithInput, input: InputState): Promise<Uint8Array> {
  const user = currentAuthor();
  const choose = (waiting: [string, object][]) =>
    waiting
      .filter(([key]) => proxy.isPureXfa || isDrawingKey(key) || input.has(key))
      .map(([key, record]): [string, object] => {
        const isNew = isDrawingKey(key) && !(record as { id?: string }).id;
        return [key, isNew ? { ...record, ...commentEntries(proxy, key), user: user || undefined } : record];
      });
  try {
    return await saveEntries(proxy, bytes, choose);
  } catch (error) {
    if (proxy.isPureXfa) throw error;
    const { saveInCopy } = await import('./save-in-copy.ts');
    const entries = choose([...(storageOf(proxy).serializable.map ?? [])]);
    const save: typeof savedByEngine = (copy, copied) => saveEntries(copy, copied, () => entries);
    return saveInCopy({ bytes, password }, save).catch(() => Promise.reject(error));
  }
}

function typedFields(input: InputState): TypedField[] {
  const fields = [...input].filter(([key]) => !isDrawingKey(key));
  return fields.map(([id, text]) => {
    const { value, formattedValue } = JSON.parse(text);
    return { id, value, shown: formattedValue ?? undefined };
  });
}

interface TextBoxDrawing {
  value: string;
  rect: number[];
  fontSize: number;
  rotation: number;
}

/** Of the engine's editors only that for text boxes has a text as its value. */
function typedTextBoxes(input: InputState): TypedTextBox[] {
  return [...drawnInput(input).values()]
    .map((text) => JSON.parse(text))
    .filter(({ value }) => typeof value === 'string')
    .map((drawing) => ({ ...drawing, isWrapped: isWrapped(drawing) }));
}

function deletedDrawings(input: InputState): DeletedDrawing[] {
  return [...drawnInput(input).values()].map((text) => JSON.parse(text)).filter(({ deleted }) => deleted);
}

/** In text sizes, as the engine sets its lines. */
const LINE_STEP = 1.35;

/** The box holds more lines than its text has. */
function isWrapped({ value, rect, fontSize, rotation }: TextBoxDrawing): boolean {
  const height = rotation % 180 === 0 ? rect[3] - rect[1] : rect[2] - rect[0];
  return height > (value.split('\n').length + 0.8) * LINE_STEP * fontSize;
}

/**
 * Of a signed document, the last written bytes and what they hold. The engine writes the time into each file, so saving
 * would otherwise give another one than the report about the signatures was on.
 */
const signedWithInput = new WeakMap<PDFDocumentProxy, { key: string; written: Uint8Array }>();

/** Documents whose input ended what they said about a standard. */
const toldOfLoss = new WeakSet<PDFDocumentProxy>();

type WithInput = Pick<OpenDocument, 'bytes' | 'proxy' | 'password'>;

/** By engine document, what is just being written with its input. */
const writings = new WeakMap<PDFDocumentProxy, Set<Promise<unknown>>>();

/** The document's bytes with the waiting input in them. The engine appends it; the old bytes stay as they are in front. */
export function bytesWithInput(record: WithInput): Promise<Uint8Array> {
  const { proxy } = record;
  const running = writings.get(proxy) ?? new Set();
  writings.set(proxy, running);
  const writing = writeInput(record).finally(() => running.delete(writing));
  running.add(writing);
  return writing;
}

/** On a slow device such a writing outlasts the next change. The engine's document has to stay until then. */
export async function inputWritten(proxy: PDFDocumentProxy): Promise<void> {
  await Promise.allSettled(writings.get(proxy) ?? []);
}

async function writeInput({ bytes, proxy, password }: WithInput): Promise<Uint8Array> {
  if (proxy.annotationStorage.size === 0) return bytes;
  await readFileValues(proxy);
  const input = currentInput(proxy);
  if (input.size === 0) return bytes;
  const key = JSON.stringify([currentAuthor(), ...input]);
  const last = signedWithInput.get(proxy);
  if (last?.key === key) return last.written;
  let written = await saveWithAuthor({ bytes, proxy, password }, input);
  // The engine counts from the first byte, and finds the objects of a damaged file by searching. Other readers then find none.
  if (!proxy.isPureXfa && !hasByteRange(bytes) && findLastSection(bytes)?.base !== 0) {
    const { rewrite } = await import('./write-change.ts');
    written = (await rewrite({ bytes: written, change: () => {}, password, isPureXfa: false })).bytes;
  }
  const typed = proxy.isPureXfa ? [] : typedFields(input);
  const draw = typed.length > 0 && (await contributed.converters.typedFields?.());
  if (draw) written = await draw(bytes, written, typed, password);
  const textBoxes = typedTextBoxes(input);
  const complete = textBoxes.length > 0 && (await contributed.converters.textBoxes?.());
  if (complete) written = await complete(written, textBoxes, { bytes, proxy, password });
  const deleted = deletedDrawings(input);
  const deleteAnswers = deleted.length > 0 && (await contributed.converters.deletedDrawings?.());
  if (deleteAnswers) written = await deleteAnswers(written, deleted, { bytes, password });
  const { metadata } = await proxy.getMetadata();
  const isMarked = !proxy.isPureXfa && /pdf(a|ua)id:part/.test(metadata?.getRaw() ?? '');
  const keep = isMarked && (await contributed.converters.appendedStandards?.());
  if (keep) {
    const { bytes: kept, lost } = await keep(written, bytes, password);
    written = kept;
    // Each save writes the input anew.
    if (!toldOfLoss.has(proxy)) for (const sentence of lost) notify.info(sentence);
    if (lost.length > 0) toldOfLoss.add(proxy);
  }
  writtenInput.set(written, input);
  if (hasByteRange(bytes)) signedWithInput.set(proxy, { key, written });
  return written;
}

let addedDrawings = 0;

/** `drawing` is as the engine would save it. No view shows it before it is written into the bytes. */
export function addDrawing(proxy: PDFDocumentProxy, drawing: object): void {
  storageOf(proxy).setValue(`${EDITOR_PREFIX}added_${addedDrawings++}`, drawing);
}

/**
 * Copies what was entered since the state `before` into another engine document of the same file. Field ids are object
 * numbers and survive a rewrite, except those of XFA forms. `written` has the ids of the annotations that drawings have
 * become there, by their keys. True when something was drawn, changed or deleted: it shows only once the engine has
 * saved it.
 */
export function carryPendingInput(
  before: InputState,
  from: PDFDocumentProxy,
  to: PDFDocumentProxy,
  written: ReadonlyMap<string, string>,
): boolean {
  const now = currentInput(from);
  const changed = [...now.keys()].filter((key) => before.get(key) !== now.get(key));
  // A field that was set back to what the old file says is no input there, but the new bytes hold what it had before.
  const setBack = [...before.keys()].filter((key) => !now.has(key));
  if (changed.length + setBack.length === 0) return false;
  const entries = new Map(storageOf(from));
  const keyInNew = keyInOther(from, to);
  const drawings = changed.some((key) => entries.get(key)?.serialize) ? storageOf(from).serializable.map : null;
  const deleted = setBack.filter((key) => isDrawingKey(key) && written.has(key));
  for (const key of deleted) {
    const { pageIndex } = JSON.parse(before.get(key)!);
    addDrawing(to, { id: written.get(key), deleted: true, pageIndex, popupRef: '' });
  }
  for (const key of [...changed, ...setBack]) {
    const entry = entries.get(key);
    const drawing = entry?.serialize ? drawings?.get(key) : undefined;
    if (drawing) addDrawing(to, written.has(key) ? { ...drawing, id: written.get(key) } : drawing);
    else if (entry && !entry.serialize) storageOf(to).setValue(keyInNew(key), { ...entry });
  }
  return drawings !== null || deleted.length > 0;
}

/**
 * For as long as the replaced document is still on the screen: what is entered there arrives in the new one. Drawings
 * are reported, since no view shows them before they are written into the bytes. Gives the way to end it; until then
 * whoever holds the old document holds all later ones.
 */
export function forwardLateInput(
  from: PDFDocumentProxy,
  to: PDFDocumentProxy,
  written: ReadonlyMap<string, string>,
  onDrawing: () => void,
): () => void {
  let known = currentInput(from);
  const storage = storageOf(from);
  storage.onSetModified = () => {
    storage.resetModified();
    queueMicrotask(() => {
      const before = known;
      known = currentInput(from);
      if (carryPendingInput(before, from, to, written)) onDrawing();
    });
  };
  return () => {
    storage.onSetModified = null;
  };
}

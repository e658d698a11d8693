/**
 * Keeps documents with unsaved changes on the device, so that a crash loses nothing. Each has a record of its own under
 * "session:" and its id, which `restore-session.ts` reopens at the next start. Protected documents are never kept: their
 * bytes would lie here unprotected.
 */

import { notifyFault } from '../../../ui/notify.ts';
import { type KeptFile, keptFile } from '../../files/kept-file.ts';
import { settingsStore } from '../../settings/settings.ts';
import { type ClosedDraft, closedDrafts, forgetClosedDrafts, hasUndoneDrafts, leadsToNow } from '../closed-drafts.ts';
import { storeDelete, storePut } from '../device-store.ts';
import { documentStore, getDocument, isConfidential, type OpenDocument } from '../document-store.ts';
import { takeUpDrawing } from '../install-bytes.ts';
import { type DraftRecords, draftRecords, hasDraft, openFinding, reopenDrafts } from '../open-drafts.ts';
import {
  bytesWithInput,
  changeKey,
  hasFormInput,
  hasUnsavedInput,
  inputKey,
  inputWrittenInto,
} from '../pending-input.ts';
import {
  areKeptQuickly,
  dropKeptBytes,
  dropKeptChanges,
  forgetWhole,
  hasWhole,
  type KeptBytes,
  keepBytes,
  keepWholeAhead,
} from './kept-bytes.ts';
import {
  forgetInput,
  type HeldState,
  heldState,
  inputSince,
  NOTHING_HELD,
  type WaitingInput,
} from './waiting-input.ts';

/** What is being typed into a document, beside its record: it changes with every word. */
export const DRAFT_PREFIX = 'draft:';

export interface KeptDraft extends WaitingInput {
  /** Open editors. */
  texts?: DraftRecords;
  /** Texts that were on their way into the document. The record beside this draft doesn't hold them. */
  closed?: ClosedDraft[];
}

export interface SessionRecord extends KeptFile, KeptBytes {
  name: string;
  recentId?: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** What can wait for an idle moment waits no longer than this. */
const IDLE_LIMIT = 3000;
/** The same for passes: on a busy device no moment is idle, and a change is unprotected until then. */
const UNPROTECTED_LIMIT = 400;
const WITHOUT_IDLE_CALLS = 1500;
/** Writing typed input into the bytes costs a pass through the whole file: the next waits this many times as long. */
const INPUT_PAUSE_FACTOR = 20;
const LONGEST_INPUT_PAUSE = 10_000;

/** Document id to the change key of its record on the device. */
const written = new Map<string, string>();
/** Document id to the newest version that was sent to the device. */
const sent = new Map<string, number>();
/** Document id to what the device has of it, or is being given. */
const held = new Map<string, HeldState>();
/** Document id to the time from which typed input is written again. The device's own clock may be set back meanwhile. */
const inputDueAt = new Map<string, number>();
/** Documents with a draft on the device, and when it was written. */
const drafted = new Map<string, number>();

const isUnsaved = (record: OpenDocument) => record.dirty || hasUnsavedInput(record);

const mayBeKept = (record: OpenDocument) => settingsStore.getState().keepLocal && !isConfidential(record);

export function shouldKeepLocally(record: OpenDocument): boolean {
  return mayBeKept(record) && (isUnsaved(record) || hasDraft(record.id));
}

const isKept = (record: OpenDocument) => shouldKeepLocally(record) && written.get(record.id) === changeKey(record);

/** Would leaving the page now lose something? What is only about to be written counts. */
export function hasUnsavedWork(): boolean {
  const { docs } = documentStore.getState();
  return docs.some(
    (record) =>
      record.busy !== null ||
      // A file is on its way to a server.
      record.serverWait !== undefined ||
      hasDraft(record.id) ||
      openFinding(record.id) !== undefined ||
      (isUnsaved(record) && !isKept(record)),
  );
}

/** For a document that came back from its record: unless a draft beside it holds more, nothing has to be written yet. */
export function markAsKept(record: OpenDocument, isComplete: boolean): void {
  held.set(record.id, heldState(record.version));
  if (isComplete) written.set(record.id, changeKey(record));
}

/** Documents whose last change the device didn't take. */
const refused = new Set<string>();

const REFUSAL = 'recovery';

/** One notice for all of them, as long as there are any. */
function warnOfRefusal(id: string, error: unknown): void {
  const isFirst = refused.size === 0;
  refused.add(id);
  if (!isFirst) return;
  const isFull = (error as Error | null)?.name === 'QuotaExceededError';
  const reason = isFull ? 'Der Speicher des Browsers ist voll' : 'Der Browser nimmt keine Sicherheitskopien an';
  const text = `${reason}. Ungespeicherte Änderungen sind deshalb nicht vor einem Absturz geschützt: Speichere öfter.`;
  notifyFault(REFUSAL, text, { lasting: true });
}

function endRefusal(id: string): void {
  if (refused.delete(id) && refused.size === 0) notifyFault(REFUSAL, null);
}

/** The editor of the pen's drawings takes all of them up again. */
const DRAWING = 'drawing';

/** What is typed into the document and missing in this version of it. */
function draftFor(record: OpenDocument, state: HeldState): KeptDraft {
  const { id } = record;
  const { fields, drawn } = inputSince(record, state);
  const steps = closedDrafts(id, state.version).map(({ version = Number.MAX_VALUE, ...draft }) => ({ version, draft }));
  // A step may have changed which page has a number: what was drawn behind it waits for it.
  const isBehind = ([version]: (typeof drawn)[number]) => steps.some((step) => step.version <= version);
  const behind = drawn.filter(isBehind).map(([version, record]) => ({ version, draft: { name: DRAWING, record } }));
  return {
    texts: draftRecords(id) ?? undefined,
    closed: [...steps, ...behind].sort((a, b) => a.version - b.version).map(({ draft }) => draft),
    fields,
    drawings: drawn.filter((drawing) => !isBehind(drawing)).map(([, drawing]) => drawing),
  };
}

/** An urgent one is on its way when this returns, and may hold the window for it. */
async function putRecord(record: OpenDocument, bytes: Uint8Array, key: string, isUrgent = false): Promise<void> {
  const { id, name, handle, recentId, version } = record;
  const before = held.get(id) ?? NOTHING_HELD;
  const state = heldState(version, inputWrittenInto(bytes, record));
  try {
    const isStored = await keepBytes(id, bytes, isUrgent, () => {
      const now = getDocument(id);
      // While edits follow each other quickly, an older state is better than none, but never the last to be stored.
      if (!now || !shouldKeepLocally(now) || (sent.get(id) ?? 0) > version) return undefined;
      sent.set(id, version);
      held.set(id, state);
      return {
        record: { name, ...keptFile(handle), recentId, at: Date.now() } satisfies Omit<SessionRecord, keyof KeptBytes>,
        // In one step with the record: a text may neither be in both of them nor in none.
        beside: drafted.has(id) ? { [DRAFT_PREFIX + id]: draftFor(now, state) } : undefined,
      };
    });
    if (!isStored) return;
    forgetClosedDrafts(id, version);
    endRefusal(id);
    // Meanwhile it may have been dropped, or declared outdated.
    if (held.get(id) === state) written.set(id, key);
  } catch (error) {
    console.error(error);
    if (held.get(id) === state) held.set(id, before);
    putDraft(record).catch(console.error);
    warnOfRefusal(id, error);
  }
}

/** The change key of a record with these bytes, which `currentBytes` gave. */
function keyOf(record: OpenDocument, bytes: Uint8Array): string {
  return `${record.version}:${record.name}:${inputKey(inputWrittenInto(bytes, record) ?? new Map())}`;
}

/**
 * Before a document is written to its file: an older record would win over the newer file if the program ended right
 * after the write.
 */
export async function keepBeforeSaving(record: OpenDocument, bytes: Uint8Array): Promise<void> {
  const key = keyOf(record, bytes);
  if (shouldKeepLocally(record) && written.get(record.id) !== key) await putRecord(record, bytes, key);
}

const versionOf = (key: string | undefined) => key?.split(':', 1)[0];

/** The file as it is, and the input beside it. */
async function keepFirstInput(record: OpenDocument): Promise<void> {
  const { id, version } = record;
  drafted.set(id, performance.now());
  await putRecord(record, record.bytes, `${version}:first`);
  // What was typed meanwhile.
  await keepDraft(id);
}

/** True when the device has everything that the document held at the start. */
async function saveSessionRecord(record: OpenDocument): Promise<boolean> {
  const { id, version } = record;
  const last = written.get(id);
  if (last === changeKey(record)) return true;
  const onlyInput = versionOf(last) === String(version);
  if (onlyInput && hasFormInput(record) && performance.now() < (inputDueAt.get(id) ?? 0)) return false;
  const start = performance.now();
  if (!last && !record.proxy.isPureXfa && hasFormInput(record)) {
    await keepFirstInput(record);
    // The engine soon lets go of a replaced document. The next pass keeps the new one.
    if (getDocument(id)?.proxy !== record.proxy) return false;
  }
  // Without finishing what is being drawn right now.
  const bytes = await bytesWithInput(record);
  const key = keyOf(record, bytes);
  await putRecord(record, bytes, key);
  if (bytes !== record.bytes) {
    inputDueAt.set(id, start + Math.min(LONGEST_INPUT_PAUSE, INPUT_PAUSE_FACTOR * (performance.now() - start)));
  }
  return written.get(id) === key && getDocument(id)?.version === version;
}

/**
 * The page is going away, so nothing here waits. The browser still drops a write that hasn't had its turn by then: what
 * makes leaving safe is the question before it.
 */
async function saveUrgently(record: OpenDocument): Promise<void> {
  const last = written.get(record.id);
  // When only typed input is new, the last record stays: it may hold earlier input, which the plain bytes lack.
  if (versionOf(last) === String(record.version)) return;
  await putRecord(record, record.bytes, hasFormInput(record) ? `${record.version}:urgent` : changeKey(record), true);
}

/** False for a document whose drafts would have nothing to come back into. */
export const isOnDevice = (id: string) => written.has(id);

const keptDocuments = () => documentStore.getState().docs.filter(shouldKeepLocally);

/** Text that is being typed is kept at once; it goes only after the document holds it. */
export async function keepDraft(id: string): Promise<void> {
  const record = getDocument(id);
  if (!record || !shouldKeepLocally(record)) return;
  if (hasWayToNow(record)) return putDraft(record);
  drafted.set(id, performance.now());
  // Without the document beside it, the draft would have nothing to come back into.
  if (areKeptQuickly(id, record.bytes)) return saveUrgently(record);
  void saveSession();
  return putDraft(record);
}

/** False before the first change, and such as after undo: what comes next builds on a state that the device doesn't have. */
function hasWayToNow({ id }: OpenDocument): boolean {
  const { version } = held.get(id) ?? NOTHING_HELD;
  return version > NOTHING_HELD.version && leadsToNow(id, version);
}

/** For a document that has a new version. Most steps have come to the device while they were being written. */
export async function keepVersion(id: string): Promise<void> {
  const record = getDocument(id);
  if (record && !hasWayToNow(record)) await keepDraft(id);
}

async function putDraft({ id }: OpenDocument): Promise<void> {
  const record = getDocument(id);
  if (!record || !shouldKeepLocally(record)) return;
  const draft = draftFor(record, held.get(id) ?? NOTHING_HELD);
  const isEmpty = !draft.texts && !draft.closed?.length && !draft.fields?.length && !draft.drawings?.length;
  // The last one stays until the document holds it, unless that was taken back.
  if (isEmpty && !hasUndoneDrafts(id)) return;
  drafted.set(id, performance.now());
  await storePut(DRAFT_PREFIX + id, draft);
}

/** After its document came back. */
export function reopenDraft(id: string, { texts = {}, closed, drawings = [] }: KeptDraft): void {
  drafted.set(id, performance.now());
  for (const drawing of drawings) void takeUpDrawing(id, drawing);
  inputSince(getDocument(id)!, NOTHING_HELD);
  reopenDrafts(id, texts, closed);
}

async function dropDraft(id: string): Promise<void> {
  drafted.delete(id);
  forgetInput(id);
  forgetClosedDrafts(id, Number.POSITIVE_INFINITY);
  await storeDelete(DRAFT_PREFIX + id);
}

const isLeft = (id: string) => {
  const record = getDocument(id);
  return !record || !shouldKeepLocally(record);
};

async function keepDocument(record: OpenDocument): Promise<void> {
  const { id } = record;
  const start = performance.now();
  const isTyping = hasDraft(id);
  // A text that has gone into the document stays a draft until the document's record holds it.
  const isComplete = (await saveSessionRecord(record)) && !isTyping && !hasDraft(id);
  if (isComplete && (drafted.get(id) ?? start) < start) await dropDraft(id);
}

/** Documents without changes whose files lie on the device all the same: their next change needs only its own bytes. */
const ahead = new Set<string>();

/** Larger files would take too much room for somebody who may change nothing. */
const LARGEST_AHEAD = 100 * 1024 * 1024;

/** For a document that is about to be changed. */
export async function keepAhead({ id, bytes, dirty }: OpenDocument): Promise<void> {
  const record = getDocument(id);
  if (!record || dirty || written.has(id) || ahead.has(id) || !mayBeKept(record) || bytes.length > LARGEST_AHEAD)
    return;
  ahead.add(id);
  await keepWholeAhead(id, bytes).catch(console.error);
  // It may have been closed meanwhile.
  await dropOldRecords();
}

async function dropRecord(id: string): Promise<void> {
  const record = getDocument(id);
  const isSaved = !!record && mayBeKept(record) && hasWhole(id);
  if (isSaved) ahead.add(id);
  else ahead.delete(id);
  // At once: the next change has to write a new one, also while this one is going.
  written.delete(id);
  held.delete(id);
  try {
    await (isSaved ? dropKeptChanges(id) : dropKeptBytes(id));
  } catch (error) {
    console.error(error);
    // It is still there, and the next pass drops it.
    if (!written.has(id)) written.set(id, '');
  }
}

/** Removes the records of documents that were saved, closed, or may no longer be kept. */
export async function dropOldRecords(): Promise<void> {
  const kept = new Set(keptDocuments().map(({ id }) => id));
  const old = [...written.keys()].filter((id) => !kept.has(id));
  const left = [...ahead].filter((id) => {
    const record = getDocument(id);
    return !written.has(id) && !(record && mayBeKept(record));
  });
  await Promise.all([...old, ...left].map(dropRecord));
}

async function runPass(): Promise<void> {
  await dropOldRecords();
  for (const { id } of keptDocuments()) {
    const record = getDocument(id);
    try {
      if (record && shouldKeepLocally(record)) await keepDocument(record);
    } catch (error) {
      // The engine could not write the input; the other documents go on.
      console.error(error);
    }
  }
  for (const id of [...refused].filter(isLeft)) endRefusal(id);
  await Promise.all([...drafted.keys()].filter(isLeft).map(dropDraft)).catch(console.error);
}

let passes: Promise<void> = Promise.resolve();
/** The last of them, while it waits: it will see all that changes until it begins. */
let waiting: Promise<void> | undefined;

/** Passes run one after another; an urgent one runs at once and doesn't wait. */
export function saveSession(urgent = false): Promise<void> {
  if (urgent) {
    for (const record of keptDocuments()) {
      void saveUrgently(record);
      void keepDraft(record.id);
    }
    void dropOldRecords();
    return Promise.resolve();
  }
  if (waiting) return waiting;
  waiting = passes.then(() => {
    waiting = undefined;
    return runPass();
  });
  passes = waiting;
  return waiting;
}

/** For a document from which something was removed for good: its copy on the device must not hold that any longer. */
export function replaceSessionRecord(id: string): Promise<void> {
  // Behind a pass that may still be writing the state before.
  passes = passes.then(() => {
    forgetWhole(id);
    if (written.has(id) || ahead.has(id)) written.set(id, '');
    // What is on its way may build on the file before.
    held.set(id, { ...(held.get(id) ?? NOTHING_HELD) });
  });
  waiting = undefined;
  return saveSession();
}

/** Somebody is about to leave: what can be written at once is, and typed input follows without its pause. */
export function saveSessionNow(): void {
  inputDueAt.clear();
  void saveSession(true);
  void saveSession();
}

/** At the next idle moment, but soon. */
export function whenIdle(run: () => void, timeout = IDLE_LIMIT): void {
  if ('requestIdleCallback' in window) requestIdleCallback(run, { timeout });
  else setTimeout(run, WITHOUT_IDLE_CALLS);
}

let scheduled = false;

export function scheduleSessionSave(): void {
  if (scheduled) return;
  scheduled = true;
  whenIdle(() => {
    scheduled = false;
    void saveSession();
  }, UNPROTECTED_LIMIT);
}

/** After the device has lost what it held. */
export function keepAnew(): void {
  written.clear();
  held.clear();
  drafted.clear();
  for (const { id } of keptDocuments()) keepDraft(id).catch(console.error);
  scheduleSessionSave();
}

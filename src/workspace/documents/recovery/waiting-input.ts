/**
 * What is typed into fields or drawn on pages waits in the engine, which takes seconds to write it into a large file.
 * Until the document's record on the device holds it, a draft beside the record does.
 */

import type { OpenDocument } from '../document-store.ts';
import { hasDrawings } from '../drawing-steps.ts';
import { enteredFields, type FieldEntries, type InputState, isDrawingKey, storageOf } from '../pending-input.ts';

export interface WaitingInput {
  /** Also some that the record holds: entering a field twice changes nothing. */
  fields?: FieldEntries;
  /** Only what the record lacks, as the engine would save it. */
  drawings?: object[];
}

/** A drawing and the document's version on whose pages it was made. */
type DrawnOn = [version: number, drawing: object];

/** What the device has of a document. */
export interface HeldState {
  version: number;
  /** Keys of the drawings that were written into it. */
  drawings: ReadonlySet<string>;
}

export const heldState = (version: number, input: InputState = new Map()): HeldState => ({
  version,
  drawings: new Set([...input.keys()].filter(isDrawingKey)),
});

/** Lower than any version. */
export const NOTHING_HELD = heldState(-1);

interface Seen {
  version: number;
  fields: FieldEntries;
  drawings: [key: string, drawing: object][];
}

/** Document id to what waited in its versions: the engine document of a later one no longer tells what it has taken up. */
const seen = new Map<string, Seen[]>();

const drawingsIn = (record: OpenDocument): Seen['drawings'] =>
  hasDrawings(record) ? [...(storageOf(record.proxy).serializable.map ?? [])].filter(([key]) => isDrawingKey(key)) : [];

export function inputSince(record: OpenDocument, held: HeldState): { fields: FieldEntries; drawn: DrawnOn[] } {
  const { id, proxy, version } = record;
  const earlier = (seen.get(id) ?? []).filter((state) => state.version >= held.version && state.version !== version);
  const states = [...earlier, { version, fields: enteredFields(proxy), drawings: drawingsIn(record) }];
  seen.set(id, states);
  const lacking = states.flatMap((state) =>
    state.drawings
      .filter(([key]) => state.version > held.version || !held.drawings.has(key))
      .map(([, drawing]): DrawnOn => [state.version, drawing]),
  );
  return {
    fields: [...new Map(states.flatMap(({ fields }) => fields))],
    drawn: lacking,
  };
}

export const forgetInput = (id: string) => seen.delete(id);

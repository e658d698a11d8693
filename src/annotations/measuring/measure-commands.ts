/** The scale of each open document, and the requests for points that measure or calibrate. */

import { createStore } from '../../ui/create-store.ts';
import { type PlacedPoints, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { noteDraftsIn, registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import { threadOf } from '../builders/change-annotation.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import { editComments } from '../comments/comment-commands.ts';
import { confirmLockedChange } from '../comments/locked-comments.ts';
import { addMeasurementAnnotation, type ListedMeasurement, removeMeasurement } from './measurement-annotations.ts';
import {
  DEFAULT_SCALE,
  MEASURE_TOOLS,
  type MeasureKind,
  type Measurement,
  type MeasureScale,
  measure,
  pathLength,
} from './measuring.ts';

const PREVIEW_COLOR = '#B8243C';
/**
 * Shape shown between the points while they are being set: two ends, an open path, or a closed
 * one.
 */
const PREVIEWS = { distance: 'line', perimeter: 'polyline', area: 'polygon' } as const;

interface MeasureScaleState {
  /** Only for as long as the program runs. */
  byDoc: Record<string, MeasureScale>;
  set: (documentId: string, scale: MeasureScale) => void;
}

export const measureScaleStore = createStore<MeasureScaleState>((set) => ({
  byDoc: {},
  // Copies the record instead of changing it, so that subscribers see a new object and the scales
  // of other documents stay.
  set: (documentId, scale) => set(({ byDoc }) => ({ byDoc: { ...byDoc, [documentId]: scale } })),
}));

/**
 * Points on paper to one unit of the page. Falls back to 1 as long as the page has no view or its
 * PDF page isn't loaded.
 */
function userUnitOf(documentId: string, pageNumber: number): number {
  return getPageView(getViewer(documentId), pageNumber)?.pdfPage?.userUnit ?? 1;
}

interface DrawnMeasurement {
  label: string;
  page: number;
  measurement: Measurement;
  scale: MeasureScale;
}

interface BegunMeasurement extends PlacedPoints {
  kind: MeasureKind;
  scale: MeasureScale;
}

/** Corners that belong to no measurement yet. */
export const begunMeasurementStore = createToolState<BegunMeasurement>('measure');

/**
 * An entry of undefined counts as no corners, which is also what `isTyping` tests for.
 */
const dropCorners = (documentId: string) => begunMeasurementStore.setState({ [documentId]: undefined });

noteDraftsIn(begunMeasurementStore);
registerDraftEditor({
  name: 'corners',
  record: (documentId) => begunMeasurementStore.getState()[documentId],
  reopen: (documentId, record) => {
    const begun = record as BegunMeasurement;
    // The scale is held in memory only, so a reopened draft brings back the one its corners were
    // set by.
    measureScaleStore.getState().set(documentId, begun.scale);
    documentStore.getState().patch(documentId, { tool: 'measure' });
    begunMeasurementStore.setState({ [documentId]: begun });
  },
  isTyping: (documentId) => begunMeasurementStore.getState()[documentId] !== undefined,
  // They are no part of the document before the last is set: whoever saves meanwhile goes on measuring.
  write: async (documentId, typingGoesOn) => {
    // An unfinished path is never written as an annotation: it either stays in the store or is let
    // go.
    if (!typingGoesOn) dropCorners(documentId);
    return true;
  },
  discard: dropCorners,
});

const writeMeasurement = lastingEdit(
  'measurement',
  (documentId, { label, page, measurement, scale }: DrawnMeasurement) =>
    editComments(documentId, label, (doc) =>
      addMeasurementAnnotation(doc, page - 1, measurement, scale, currentAuthor()),
    ),
);

export function startMeasuring(documentId: string, kind: MeasureKind): void {
  const { label, hint } = MEASURE_TOOLS[kind];
  // Read at each call and not once at the start: the mode is sticky, and the scale can be changed
  // in the panel between two measurements.
  const scaleNow = () => measureScaleStore.getState().byDoc[documentId] ?? DEFAULT_SCALE;
  setPlacementMode(documentId, {
    mode: kind === 'distance' ? 'drag' : 'points',
    preview: PREVIEWS[kind],
    color: PREVIEW_COLOR,
    sticky: true,
    hint,
    series: {
      read: () => {
        const begun = begunMeasurementStore.getState()[documentId];
        // Corners are handed back only to the tool that set them; those of a perimeter don't go on
        // as an area.
        return begun?.kind === kind ? begun : undefined;
      },
      // Without placed points the entry becomes undefined. Otherwise kind and scale are kept
      // beside the corners, as a reopened draft needs both.
      write: (placed) =>
        begunMeasurementStore.setState({ [documentId]: placed && { ...placed, kind, scale: scaleNow() } }),
    },
    readout: (points, page) => measure(kind, points, scaleNow(), userUnitOf(documentId, page)).label,
    // A drag delivers no `points`, so its start and end stand in for them. The path tools deliver
    // their whole list.
    onPlace: async ({ page, click, start, end, points = [start, end] }) => {
      // A click without a drag would give a distance of length 0.
      if (kind === 'distance' && click) return;
      // Taken once for both uses: the label is computed by this scale and the annotation records
      // it. They would disagree if the scale were read again later.
      const scale = scaleNow();
      const measurement = measure(kind, points, scale, userUnitOf(documentId, page));
      await writeMeasurement(documentId, { label: `${label} messen`, page, measurement, scale });
    },
  });
}

/** `onDrawn` gets the length of the line in points. */
export function startCalibrating(documentId: string, onDrawn: (length: number) => void): void {
  setPlacementMode(documentId, {
    mode: 'drag',
    preview: 'line',
    color: PREVIEW_COLOR,
    hint: 'Eine Strecke bekannter Länge nachziehen, etwa eine Bemaßung.',
    onPlace: ({ page, click, start, end }) => {
      // Coordinates are in units of the page: a line of 100 units at a user unit of 2 is reported
      // as 200 points. A mere click has no length to calibrate by.
      if (!click) onDrawn(pathLength([start, end]) * userUnitOf(documentId, page));
    },
  });
}

export function deleteMeasurement(documentId: string, measurement: ListedMeasurement) {
  return editComments(documentId, 'Messung löschen', async (doc) => {
    const { page, index } = measurement;
    const annot = listPageAnnotations(doc, page)[index]?.dict;
    // Awaited before the removal, so that a rejection leaves the measurement in place. Where the
    // position holds no annotation there is nothing to confirm, and `removeMeasurement` then
    // throws.
    if (annot) await confirmLockedChange(documentId, page, threadOf(doc, page, annot));
    removeMeasurement(doc, measurement);
  });
}

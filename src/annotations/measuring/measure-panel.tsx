/** The measuring tool: the scale, the three ways to measure, and the measurements of the document. */

import { Pentagon, Ruler, RulerDimensionLine, Trash2, Waypoints } from 'lucide-react';
import { useEffect, useState } from 'react';
import { printedSizes } from '../../pages/format/printed-size.ts';
import { Button } from '../../ui/controls/button.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { EntryRow } from '../../ui/controls/lists/entry-row.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { ToolTiles } from '../../ui/controls/tool-tiles.tsx';
import { OnlyFields } from '../../viewer/only-fields.tsx';
import { cancelPlacement, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { goToPage } from '../../viewer/view-commands.ts';
import { viewStateOf } from '../../viewer/view-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { useDocumentList } from '../use-document-list.ts';
import { CalibrateScaleDialog, UnitSelect } from './calibrate-scale-dialog.tsx';
import {
  begunMeasurementStore,
  deleteMeasurement,
  measureScaleStore,
  startCalibrating,
  startMeasuring,
} from './measure-commands.ts';
import { type ListedMeasurement, listMeasurements, measuredNear } from './measurement-annotations.ts';
import {
  DEFAULT_SCALE,
  formatRatio,
  formatScale,
  MEASURE_TOOLS,
  type MeasureKind,
  type MeasureScale,
  otherRatios,
  parseRatio,
} from './measuring.ts';

/**
 * The ids are the measure kinds themselves, so a chosen tile goes to `choose` as it is.
 */
const TILES = [
  { id: 'distance', label: MEASURE_TOOLS.distance.label, icon: Ruler },
  { id: 'perimeter', label: MEASURE_TOOLS.perimeter.label, icon: Waypoints },
  { id: 'area', label: MEASURE_TOOLS.area.label, icon: Pentagon },
] as const;

/**
 * Split from `Measuring` so that its hooks, and the effect that starts a placement mode, don't run
 * for a pure XFA document.
 */
export function MeasurePanel({ doc }: DocumentProps) {
  if (doc.proxy.isPureXfa) return <OnlyFields />;
  return <Measuring doc={doc} />;
}

function Measuring({ doc }: DocumentProps) {
  const { id } = doc;
  const list = useDocumentList(doc, listMeasurements);
  const scale = measureScaleStore(({ byDoc }) => byDoc[id] ?? DEFAULT_SCALE);
  const setScale = (next: MeasureScale) => measureScaleStore.getState().set(id, next);
  // The text is a state of its own beside the scale: while someone types, it may be empty or "0",
  // which is no valid ratio. It doesn't follow the scale by itself, so whoever sets the ratio by
  // other means must set the text too.
  const [ratioText, setRatioText] = useState(formatRatio(scale.ratio));
  // Corners left from before, or from a reopened draft, select their tile again. The effect below
  // starts the matching mode.
  const [tool, setTool] = useState<MeasureKind | null>(() => begunMeasurementStore.getState()[id]?.kind ?? null);
  // Length of the calibration line in points. The dialog is open exactly while this is set.
  const [drawnLength, setDrawnLength] = useState<number>();
  // Resumes a begun measurement when the panel appears or the document changes. The cleanup ends
  // the placement mode for the same document, so that a page doesn't go on taking points without
  // its panel.
  useEffect(() => {
    const begun = begunMeasurementStore.getState()[id];
    if (begun) startMeasuring(id, begun.kind);
    return () => setPlacementMode(id, null);
  }, [id]);

  const typeRatio = (text: string) => {
    setRatioText(text);
    const ratio = parseRatio(text);
    // Text that is no number above 0 leaves the last valid scale in force, and the field is merely
    // marked as invalid. "1.000" sets 1000, since points group thousands here.
    if (ratio) setScale({ ...scale, ratio });
  };
  // Null, as when the active tile is pressed again, only ends the placement. A kind cancels the
  // former one first and then starts its own.
  const choose = (kind: MeasureKind | null) => {
    setTool(kind);
    cancelPlacement(id);
    if (kind) startMeasuring(id, kind);
  };
  const calibrate = () => {
    // No tile may look active while the line is drawn, as that line calibrates and isn't saved as
    // a measurement.
    setTool(null);
    cancelPlacement(id);
    startCalibrating(id, setDrawnLength);
  };

  return (
    <div className="flex flex-col">
      <PanelSection title="Maßstab">
        <div className="grid grid-cols-[auto_1fr_5rem] items-center gap-2">
          <span className="text-label font-semibold">1 :</span>
          <TextInput
            aria-label="Maßstab"
            inputMode="decimal"
            aria-invalid={parseRatio(ratioText) === undefined}
            value={ratioText}
            onChange={({ target }) => typeRatio(target.value)}
          />
          <UnitSelect value={scale.unit} onChange={(unit) => setScale({ ...scale, unit })} />
        </div>
        <Button size="sm" icon={<RulerDimensionLine aria-hidden />} onClick={calibrate}>
          Aus bekannter Strecke
        </Button>
        <ResizedPage doc={doc} />
        <OtherScales documentId={id} measured={list.entries ?? []} scale={scale} />
      </PanelSection>
      <PanelSection title="Messen" landmark={false}>
        <ToolTiles label="Messwerkzeug" tools={TILES} value={tool} onChange={choose} onRepeat={() => choose(null)} />
        <Hint>Messungen werden als Anmerkungen gespeichert; Acrobat erkennt sie als Messungen.</Hint>
      </PanelSection>
      <Measurements documentId={id} list={list} scale={scale} />
      {drawnLength !== undefined && (
        <CalibrateScaleDialog
          drawnLength={drawnLength}
          onClose={() => setDrawnLength(undefined)}
          onDone={(calibrated) => {
            setScale(calibrated);
            // The store keeps the full ratio, while the field shows two decimals at most: 153.0709
            // appears as "153,07". Only typing in the field replaces the full ratio by the text.
            setRatioText(formatRatio(calibrated.ratio));
          }}
        />
      )}
    </div>
  );
}

/** The scale that is written on a plan is wrong on another paper, and nothing on the page says so. */
function ResizedPage({ doc }: DocumentProps) {
  const page = viewStateOf(doc.id, (view) => view.page);
  // The entries are in page order from 0, while the view counts pages from 1. Until the list is
  // there, the size counts as unchanged and no note appears.
  const size = useDocumentList(doc, printedSizes).entries?.[page - 1] ?? 1;
  if (size === 1) return null;
  // The default scale serves as the example in the note, whatever scale is set. A page shrunk to
  // half its size has `size` 0.5, so 1 : 100 becomes 100 / 0.5, that is 1 : 200.
  const now = formatScale({ ...DEFAULT_SCALE, ratio: DEFAULT_SCALE.ratio / size });
  return (
    <Note tone="warn" role="status">
      Diese Seite ist auf ihrem neuen Papier {size < 1 ? 'kleiner' : 'größer'} als vorher: Steht{' '}
      {formatScale(DEFAULT_SCALE)} darauf, gilt jetzt {now}.
    </Note>
  );
}

interface OtherScalesProps {
  documentId: string;
  measured: readonly ListedMeasurement[];
  scale: MeasureScale;
}

/** The scale isn't kept with the document: whoever measures on would get lengths that don't fit those measured before. */
function OtherScales({ documentId, measured, scale }: OtherScalesProps) {
  const page = viewStateOf(documentId, (view) => view.page);
  // Hands back the very same array when no measurement on this page names its scale. The note
  // relies on that identity to say whether it speaks of the page or of the whole document.
  const near = measuredNear(measured, page - 1);
  const ratios = otherRatios(
    near.map((entry) => entry.scale),
    scale,
  );
  // Empty when no scale is known, but also when just one of the ratios is within 2 % of the set
  // scale, even if others differ.
  if (ratios.length === 0) return null;
  // Three at most, to keep the note short. Only the ratio is printed, so the unit taken from the
  // set scale doesn't show.
  const scales = ratios.slice(0, 3).map((ratio) => formatScale({ ...scale, ratio }));
  return (
    <Note tone="warn" role="status">
      {near === measured ? 'In diesem Dokument' : 'Auf dieser Seite'} wurde im Maßstab {scales.join(' und ')} gemessen,
      nicht {formatScale(scale)}.
    </Note>
  );
}

interface MeasurementsProps {
  documentId: string;
  /**
   * What the hook returns, taken over whole: the entries, an error, and whether the list is stale.
   */
  list: ReturnType<typeof useDocumentList<ListedMeasurement>>;
  scale: MeasureScale;
}

/**
 * Undefined entries mean that the list isn't there yet, and neither the hint nor the list shows.
 * Only an empty array says that nothing was measured. Deleting is disabled while the list is
 * stale, because an entry is found again by its page and index, and these may have shifted.
 */
function Measurements({ documentId, list: { entries, error, isStale }, scale }: MeasurementsProps) {
  return (
    <PanelSection title={entries?.length ? `Messungen (${entries.length})` : 'Messungen'}>
      {error && <ErrorLine>Die Messungen dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {entries?.length === 0 && (
        <Hint>
          Noch nichts gemessen. Maßstab {formatScale(scale)}, Ergebnis in {scale.unit}.
        </Hint>
      )}
      {!!entries?.length && (
        <div className="-mx-2">
          <VirtualList label="Messungen" items={entries} keyOf={(_, index) => index} rowHeight={50}>
            {(entry) => (
              <EntryRow
                title={entry.label}
                detail={`${MEASURE_TOOLS[entry.kind].label}, Seite ${entry.page + 1}`}
                onShow={() => goToPage(documentId, entry.page + 1)}
              >
                <IconButton
                  size="sm"
                  label={`Messung ${entry.label} löschen`}
                  disabled={isStale}
                  onClick={firstPress(() => deleteMeasurement(documentId, entry))}
                >
                  <Trash2 aria-hidden />
                </IconButton>
              </EntryRow>
            )}
          </VirtualList>
        </div>
      )}
    </PanelSection>
  );
}

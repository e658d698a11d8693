/** Shows where text will go: the cell, a caret, the baseline, and a few words about the place. */

import { useLayoutEffect, useRef } from 'react';
import { keepInView } from '../../viewer/overlays/keep-in-view.ts';
import type { PlacementGeometry } from './placement-geometry.ts';
import '../text-editors/text-editors.css';

/** Pixels. */
const HANDLE = 30;

interface PlacementGuideProps {
  geometry: PlacementGeometry;
  label: string;
  /** The text box has a caret of its own. */
  withCaret?: boolean;
}

export function PlacementGuide({ geometry, label, withCaret = true }: PlacementGuideProps) {
  const labelRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const label = labelRef.current!;
    keepInView(label);
    // Beside an edge it moves to where the handle of the text box is.
    label.style.marginTop = !withCaret && label.style.translate ? `${-HANDLE}px` : '';
  });
  const { left, baseline, sizePx, cell, turn } = geometry;
  const lineWidth = cell ? Math.max(24, cell.left + cell.width - left - 4) : Math.max(60, 6 * sizePx);
  const labelPlace = cell
    ? { left: cell.left + 26, top: cell.top - 28 }
    : { left: left + 26, top: baseline - 0.95 * sizePx - 30 };
  return (
    <div aria-hidden className="contents">
      {cell && <div className="pv-guide pv-guide-cell" style={cell} />}
      <div className="pv-guide" style={{ left, top: baseline, transform: turn ? `rotate(${turn}rad)` : undefined }}>
        {withCaret && (
          <div className="pv-guide pv-guide-caret" style={{ left: -1, top: -0.8 * sizePx, height: sizePx }} />
        )}
        {!turn && <div className="pv-guide pv-guide-line" style={{ left: 0, top: 0, width: lineWidth }} />}
      </div>
      <div ref={labelRef} className="pv-guide pv-guide-label" style={labelPlace}>
        {label}
      </div>
    </div>
  );
}

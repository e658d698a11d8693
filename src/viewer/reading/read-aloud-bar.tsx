/** The bar that floats over a document while it is read aloud. The reading ends with the view it belongs to. */

import { Pause, Play, Square, Volume2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { isReadAloud, pauseReadAloud, readAloudStore, resumeReadAloud, stopReadAloud } from './read-aloud.ts';

/**
 * Offered in rising order. `RateSelect` copies the list before it sorts in another rate, so this
 * one stays as it is.
 */
const SPEECH_RATES: readonly number[] = [0.75, 1, 1.25, 1.5, 2];

/**
 * Rounds to two decimals and writes a decimal comma: 1.25 becomes "1,25×", and 1 stays "1×".
 */
const rateLabel = (rate: number) => `${String(Math.round(rate * 100) / 100).replace('.', ',')}×`;

/**
 * A select can show its value only if there is an option for it. A stored rate of 1.1 is therefore
 * put between 1 and 1.25 as long as it is in use.
 */
function RateSelect() {
  const rate = settingsStore((state) => state.speechRate);
  // The settings allow steps in between.
  const rates = SPEECH_RATES.includes(rate) ? SPEECH_RATES : [...SPEECH_RATES, rate].sort((a, b) => a - b);
  return (
    <Select
      aria-label="Tempo"
      value={rate}
      onChange={({ target }) => settingsStore.getState().update({ speechRate: Number(target.value) })}
      styleClass="h-8! w-auto!"
    >
      {rates.map((option) => (
        <option key={option} value={option}>
          {rateLabel(option)}
        </option>
      ))}
    </Select>
  );
}

/**
 * The cleanup also runs when the bar gets another document. By the time the microtask runs, the
 * ref holds the new id, so the reading of the old document ends. After a mere remount it holds the
 * same id again, and the reading goes on.
 */
function useStopWithView(documentId: string): void {
  const mounted = useRef<string>(null);
  useEffect(() => {
    mounted.current = documentId;
    return () => {
      mounted.current = null;
      // Only if the view is really gone: in development every component is taken off and put back once.
      queueMicrotask(() => {
        // Another document may have begun to be read in the meantime; its reading must not be
        // stopped from here.
        if (mounted.current !== documentId && isReadAloud(documentId)) stopReadAloud();
      });
    };
  }, [documentId]);
}

/**
 * All hooks stand before the early return, as React needs them in the same order each time. The
 * bar thus watches over the end of its view even while it shows nothing.
 */
export function ReadAloudBar({ documentId }: { documentId: string }) {
  useStopWithView(documentId);
  // The selector passes on the state that it was given, so that the answer belongs to the same
  // state as the page and the status below.
  const shown = readAloudStore((state) => isReadAloud(documentId, state));
  const paused = readAloudStore((state) => state.status === 'paused');
  const page = readAloudStore((state) => state.page);
  const pages = readAloudStore((state) => state.pages);
  if (!shown) return null;
  return (
    <section
      aria-label="Vorlesen"
      className="absolute bottom-5 left-1/2 z-30 flex max-w-[calc(100%-16px)] -translate-x-1/2 items-center gap-1 rounded-full bg-surface py-1.5 pr-2 pl-4 text-ink shadow-pop"
    >
      <Volume2 aria-hidden className="size-4.5 shrink-0 text-muted" />
      <span role="status" className="px-2 text-label whitespace-nowrap tabular-nums">
        Seite {page} von {pages}
      </span>
      <RateSelect />
      {paused ? (
        <IconButton label="Weiterlesen" onClick={resumeReadAloud}>
          <Play aria-hidden />
        </IconButton>
      ) : (
        <IconButton label="Pause" onClick={pauseReadAloud}>
          <Pause aria-hidden />
        </IconButton>
      )}
      <IconButton label="Vorlesen beenden" onClick={stopReadAloud}>
        <Square aria-hidden />
      </IconButton>
    </section>
  );
}

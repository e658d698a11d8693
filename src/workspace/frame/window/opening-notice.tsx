/** Says what is being opened, once that takes longer than a moment. It steps aside while the program asks something. */

import { useEffect, useState } from 'react';
import { ProgressBar } from '../../../ui/controls/progress-bar.tsx';
import { promptStore } from '../../../ui/prompt-store.ts';
import { openingStore } from '../../files/opening-store.ts';

/** Most files open faster; a notice that only flashes would disturb. */
const MOMENT = 400;

export function OpeningNotice() {
  const text = openingStore(({ works }) => works.at(-1));
  const asking = promptStore(({ password, certificate, confirm }) => !!(password || certificate || confirm));
  const waiting = text !== undefined && !asking;
  const [shown, setShown] = useState(false);
  useEffect(() => {
    if (!waiting) return;
    const timer = setTimeout(setShown, MOMENT, true);
    return () => {
      clearTimeout(timer);
      setShown(false);
    };
  }, [waiting]);
  if (!shown || !waiting) return null;
  return (
    <div
      role="status"
      className="pv-toast flex w-[min(420px,calc(100vw-32px))] flex-col gap-2.5 rounded-panel border border-line bg-surface px-4 py-3.5 text-ink shadow-pop"
    >
      <p className="truncate text-label font-medium">{text} …</p>
      <ProgressBar value={null} label={text} />
    </div>
  );
}

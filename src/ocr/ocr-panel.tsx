/** The tool "Texterkennung": languages and pages, the run, and then its review. */

import { ScanText } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../ui/controls/button.tsx';
import { Checkbox } from '../ui/controls/checkbox.tsx';
import { EmptyState } from '../ui/controls/empty-state.tsx';
import { Hint } from '../ui/controls/hint.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';
import { RunStatus } from '../ui/controls/run-status.tsx';
import { SegmentedControl } from '../ui/controls/segmented-control.tsx';
import { TextInput } from '../ui/controls/text-input.tsx';
import { rememberedChoice } from '../workspace/settings/remembered-choice.ts';
import type { DocumentProps } from '../workspace/tools/contributions.ts';
import { DEFAULT_LANGUAGES, OCR_LANGUAGES } from './languages.ts';
import { ocrRunStore, runRecognition } from './ocr-run.ts';
import { ReviewSection } from './review/review-section.tsx';
import { resultsStore, setReview } from './review/review-store.ts';

const SCOPES = [
  { value: 'empty', label: 'Ohne Text' },
  { value: 'all', label: 'Alle' },
  { value: 'range', label: 'Auswahl' },
] as const;

/**
 * Shows the common languages and any rare one that is already chosen, so that a remembered choice
 * can be seen and switched off without opening the full list.
 */
function LanguageSection({ chosen, onChange }: { chosen: readonly string[]; onChange: (codes: string[]) => void }) {
  const [showAll, setShowAll] = useState(false);
  // The last language can't be switched off: from "deu" and "eng", removing "deu" leaves "eng",
  // and a click on that changes nothing. A new one goes to the end of the list.
  const choose = (code: string, isOn: boolean) => {
    if (isOn) onChange([...chosen, code]);
    else if (chosen.length > 1) onChange(chosen.filter((other) => other !== code));
  };
  return (
    <PanelSection title="Sprachen">
      <div className="grid grid-cols-2 gap-x-3">
        {OCR_LANGUAGES.filter(({ code, common }) => common || showAll || chosen.includes(code)).map(
          ({ code, label }) => (
            <Checkbox key={code} checked={chosen.includes(code)} onChange={(isOn) => choose(code, isOn)}>
              {label}
            </Checkbox>
          ),
        )}
      </div>
      {!showAll && (
        <Button size="sm" onClick={() => setShowAll(true)}>
          {`Alle EU-Sprachen (${OCR_LANGUAGES.length})`}
        </Button>
      )}
      <Hint>Nur die Sprachen, die im Dokument vorkommen: Jede weitere macht die Erkennung langsamer.</Hint>
    </PanelSection>
  );
}

/**
 * Languages and scope are remembered choices, and the typed range lives in the component. Results
 * and the state of the run come from stores under the document's id, so they don't depend on this
 * component's own state.
 */
export function OcrPanel({ doc }: DocumentProps) {
  const [languages, setLanguages] = rememberedChoice('ocr.languages', DEFAULT_LANGUAGES);
  const [scope, setScope] = rememberedChoice<(typeof SCOPES)[number]['value']>('ocr.scope', 'empty');
  const [rangeText, setRangeText] = useState('');
  // The fallback stands outside the selector, which thus returns the stored value itself and not a
  // new array at each call.
  const results = resultsStore((all) => all[doc.id]) ?? [];
  const {
    stop,
    progress = null,
    text = 'Texterkennung wird geladen …',
    error,
  } = ocrRunStore((all) => all[doc.id]) ?? {};
  // A run counts as busy as long as its entry has a `stop`, which is also what cancels it.
  const run = { busy: !!stop, progress, text, error, cancel: () => stop?.abort() };

  // Pages that have text are left out just for "empty". The typed range stays in the field when
  // the scope changes, but is passed on for "range" alone.
  const recognize = () =>
    runRecognition(doc, {
      languages,
      includeText: scope !== 'empty',
      range: scope === 'range' ? rangeText : undefined,
    });
  // Clears both entries: without results the review disappears and the start button returns, and
  // without the run's entry no old message or error remains beside it.
  const endReview = () => {
    setReview(doc.id, undefined);
    ocrRunStore.setState({ [doc.id]: undefined });
  };

  // Stands behind the hooks, since React needs them called in the same order at each render.
  if (doc.proxy.isPureXfa) {
    return (
      <EmptyState icon={<ScanText aria-hidden />} title="Hier gibt es nichts zu erkennen.">
        Ein dynamisches XFA-Formular hat keine gescannten Seiten.
      </EmptyState>
    );
  }
  // The start button is there when nothing runs and no results wait, so a new run is started here
  // after the review has ended.
  return (
    <>
      <PanelSection>
        <Hint>
          Macht gescannte Seiten durchsuchbar: eine unsichtbare Textebene über dem Bild, das Schriftbild bleibt
          unverändert. Die Erkennung läuft auf diesem Gerät.
        </Hint>
      </PanelSection>
      <LanguageSection chosen={languages} onChange={setLanguages} />
      <PanelSection title="Seiten" landmark={false}>
        <SegmentedControl label="Seiten" value={scope} onChange={setScope} options={SCOPES} />
        {scope === 'range' && (
          <TextInput
            aria-label="Seiten"
            placeholder="z. B. 1-3, 7…"
            value={rangeText}
            onChange={({ target }) => setRangeText(target.value)}
          />
        )}
        <RunStatus run={run} label="Fortschritt der Texterkennung" />
        {!run.busy && results.length === 0 && (
          <Button variant="primary" onClick={recognize}>
            Text erkennen
          </Button>
        )}
      </PanelSection>
      {results.length > 0 && <ReviewSection documentId={doc.id} results={results} onEnd={endReview} />}
    </>
  );
}

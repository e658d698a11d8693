/** The findings of the accessibility check with their repairs. It checks again after every change. */

import { useId, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint, Waiting } from '../../ui/controls/hint.tsx';
import { Finding } from '../../ui/controls/lists/finding.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelFooter, PanelSection } from '../../ui/controls/panel-section.tsx';
import { pluralCount } from '../../ui/formats.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import {
  type AccessibilityState,
  markOpenDocument,
  openAccessibilityReport,
  readAccessibility,
  repairFindings,
} from './accessibility-commands.ts';
import { countVerdicts, isRepairable } from './check-item.ts';
import { FigureAltTexts } from './figure-alt-texts.tsx';

/**
 * Looked up by an item's `verdict` and spread into `Finding` as its tone and label. A verdict that
 * `CheckItem` gains needs an entry here as well.
 */
const VERDICT_STYLES = {
  pass: { tone: 'ok', label: 'Bestanden' },
  fail: { tone: 'danger', label: 'Nicht bestanden' },
  warn: { tone: 'warn', label: 'Hinweis' },
  manual: { tone: 'neutral', label: 'Von Hand prüfen' },
} as const;

/**
 * Shown when no item has the verdict `fail`; hints and the item for checking by hand don't keep it
 * away. Without a claim in the file it offers the button, with one it only states the mark. The
 * button waits while another task holds the document.
 */
function PdfUaMark({ doc, isMarked }: DocumentProps & { isMarked: boolean }) {
  return (
    <PanelSection>
      <Note tone="ok" title={isMarked ? 'Als PDF/UA-1 gekennzeichnet.' : 'Alle automatischen Prüfungen bestanden.'} />
      {!isMarked && (
        <>
          <Hint>
            Nach der Prüfung von Hand (Lesereihenfolge, Alternativtexte, Kontrast) kannst du das Dokument als PDF/UA-1
            kennzeichnen.
          </Hint>
          <Button size="sm" disabled={doc.busy !== null} onClick={() => markOpenDocument(doc.id)}>
            Als PDF/UA-1 kennzeichnen
          </Button>
        </>
      )}
    </PanelSection>
  );
}

/**
 * Draws one loaded state: the count and the report, the list with its checkboxes, the figures,
 * then the mark and the repair button where they apply. `items` must belong to the bytes of `doc`,
 * since the report is written from both.
 */
function Findings({ doc, items, figures, claimsPdfUa }: DocumentProps & AccessibilityState) {
  // Worked out anew from `items` at each render, and it decides which findings get a checkbox and
  // whether there is a footer at all.
  const repairable = items.filter(isRepairable).map(({ id }) => id);
  // `useState` takes the list at mount only: every repairable finding starts out ticked, and later
  // renders keep what the person has chosen.
  const [chosen, setChosen] = useState(repairable);
  // Items for checking by hand can't pass by machine, so the total leaves them out: of 12 items
  // with 1 `manual` and 9 `pass`, the line reads 9 of 11.
  const counts = countVerdicts(items);
  const isBusy = doc.busy !== null;
  // Item ids such as `title` or `text` are too common to be element ids on a page. The prefix
  // makes them unique, and `aboutId` uses it to tie each checkbox, all of which have the same
  // label, to the title of its finding.
  const listId = useId();
  return (
    <>
      <PanelSection>
        <Note
          title={
            <span role="status">
              {counts.pass} von {items.length - counts.manual} Prüfungen bestanden
            </span>
          }
          action={
            <Button size="sm" disabled={isBusy} onClick={() => openAccessibilityReport(doc, items)}>
              Prüfbericht als PDF
            </Button>
          }
        >
          Prüft, was sich am Aufbau der Datei erkennen lässt, nach PDF/UA-1 und WCAG 2.2. Für eine vollständige
          PDF/UA-Bestätigung braucht es zusätzlich eine Prüfung der Tags durch einen Menschen.
        </Note>
        <ul aria-label="Prüfungen" className="mt-1 flex flex-col gap-3.5">
          {items.map(({ id, verdict, title, detail, rule }) => (
            <Finding
              key={id}
              {...VERDICT_STYLES[verdict]}
              title={<span id={`${listId}${id}`}>{title}</span>}
              detail={detail}
            >
              <Hint>{rule}</Hint>
              {repairable.includes(id) && (
                <Checkbox
                  aboutId={`${listId}${id}`}
                  checked={chosen.includes(id)}
                  onChange={(isChosen) =>
                    setChosen(isChosen ? [...chosen, id] : chosen.filter((other) => other !== id))
                  }
                >
                  Automatisch beheben
                </Checkbox>
              )}
            </Finding>
          ))}
        </ul>
      </PanelSection>
      <FigureAltTexts doc={doc} figures={figures} />
      {counts.fail === 0 && <PdfUaMark doc={doc} isMarked={claimsPdfUa} />}
      {repairable.length > 0 && (
        <PanelFooter>
          <Button
            variant="primary"
            disabled={isBusy || chosen.length === 0}
            onClick={() => repairFindings(doc.id, chosen)}
          >
            {pluralCount(chosen.length, 'Punkt', 'Punkte')} beheben
          </Button>
        </PanelFooter>
      )}
    </>
  );
}

export function AccessibilityPanel({ doc }: DocumentProps) {
  // Only these three start a new check. Listing `doc` itself would repeat it whenever the record
  // changes in some other way, for example when `busy` is set and cleared.
  const { value, error } = useLoaded((signal) => readAccessibility(doc, signal), [doc.bytes, doc.password, doc.proxy]);
  if (value) return <Findings doc={doc} {...value} />;
  return error ? <ErrorLine styleClass="p-4">{error}</ErrorLine> : <Waiting>Wird geprüft …</Waiting>;
}

/** The links of the document in the edit panel: drawn, found in the text, listed, changed. */

import { Link, Pencil, Trash2, WandSparkles } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { EntryRow } from '../../ui/controls/lists/entry-row.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import { goToPage } from '../../viewer/view-commands.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { useDocumentList } from '../use-document-list.ts';
import { deleteLink, linkAddresses, linkArea, retargetLink } from './link-commands.ts';
import { LinkDialog } from './link-dialog.tsx';
import { describeLinkTarget, type LinkInfo, type LinkTarget, listLinks } from './links.ts';

interface Question {
  initial?: LinkInfo['target'];
  onSave: (target: LinkTarget) => void;
}

export function LinksSection({ doc }: DocumentProps) {
  const { id } = doc;
  const { entries: links, error, isStale } = useDocumentList(doc, listLinks);
  const [question, setQuestion] = useState<Question>();

  const askForArea = () =>
    setPlacementMode(id, {
      mode: 'drag',
      preview: 'rect',
      hint: 'Den Bereich des Links aufziehen.',
      onPlace: ({ click, page, rect }) => {
        if (!click) setQuestion({ onSave: (target) => linkArea(id, page - 1, rect, target) });
      },
    });
  const askForTarget = (link: LinkInfo) =>
    setQuestion({ initial: link.target, onSave: (target) => retargetLink(id, 'Link ändern', link, target) });

  const row = (link: LinkInfo) => {
    const name = describeLinkTarget(link.target);
    return (
      <EntryRow title={name} detail={`Seite ${link.page + 1}`} onShow={() => goToPage(id, link.page + 1)}>
        {link.target.kind !== 'other' && (
          <IconButton size="sm" label={`Link zu ${name} ändern`} disabled={isStale} onClick={() => askForTarget(link)}>
            <Pencil aria-hidden />
          </IconButton>
        )}
        <IconButton
          size="sm"
          label={`Link zu ${name} entfernen`}
          disabled={isStale}
          onClick={firstPress(() => deleteLink(id, 'Link entfernen', link))}
        >
          <Trash2 aria-hidden />
        </IconButton>
      </EntryRow>
    );
  };

  return (
    <PanelSection title="Links">
      <div className="grid grid-cols-2 gap-2">
        <Button size="sm" icon={<Link aria-hidden />} onClick={askForArea}>
          Einfügen
        </Button>
        <Button size="sm" icon={<WandSparkles aria-hidden />} disabled={!!doc.busy} onClick={() => linkAddresses(id)}>
          Adressen
        </Button>
      </div>
      <Hint>„Adressen“ verlinkt alle Web- und E-Mail-Adressen im Text.</Hint>
      {error && <ErrorLine>Die Links dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {links?.length === 0 && <Hint>Noch keine Links im Dokument.</Hint>}
      {!!links?.length && (
        <div className="-mx-2">
          <VirtualList label="Links im Dokument" items={links} keyOf={(_, index) => index} rowHeight={50}>
            {row}
          </VirtualList>
        </div>
      )}
      {question && <LinkDialog {...question} pages={doc.proxy.numPages} onClose={() => setQuestion(undefined)} />}
    </PanelSection>
  );
}

/** The searchable list of tools beside a document, the last used ones on top. */

import { type ReactNode, useId, useState } from 'react';
import { classes } from '../../../ui/controls/classes.ts';
import { EmptyState } from '../../../ui/controls/empty-state.tsx';
import { ListHeading } from '../../../ui/controls/lists/list-heading.tsx';
import { stepThroughButtons } from '../../../ui/controls/lists/row-keys.ts';
import { SearchInput } from '../../../ui/controls/search-input.tsx';
import { PanelHeader } from '../../../ui/controls/side-panel.tsx';
import { documentStore, toggleToolList } from '../../documents/document-store.ts';
import { findTool, openToolDialog, type ToolEntry, toolSections, toolTint } from '../tools.ts';
import { loadRecentTools, rememberToolUse } from './recent-tools.ts';

/**
 * The choice is remembered whichever way the tool opens. If `openToolDialog` has taken it, the
 * document's record stays as it is; otherwise the tool is entered there, and the sidebar or the
 * main view follows.
 */
function chooseTool(documentId: string, tool: ToolEntry) {
  rememberToolUse(tool.id);
  if (!openToolDialog(tool)) documentStore.getState().patch(documentId, { tool: tool.id });
}

/**
 * Looks for the query as one piece in label and description, ignoring case and blanks at its ends.
 * Several words must stand together in that order. An empty query is part of any text, so all
 * tools match.
 */
function matchesTool({ label, description }: ToolEntry, query: string): boolean {
  return `${label} ${description}`.toLowerCase().includes(query.trim().toLowerCase());
}

function ToolButton({ documentId, tool }: { documentId: string; tool: ToolEntry }) {
  const { id, icon: Icon, label, description } = tool;
  return (
    <button
      type="button"
      className="flex w-full items-center gap-3 rounded-field px-2 py-1.5 text-left transition hover:bg-hover"
      onClick={() => chooseTool(documentId, tool)}
    >
      <span className={classes('grid size-9 shrink-0 place-items-center rounded-[10px]', toolTint(id))}>
        <Icon className="size-5" aria-hidden />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate text-label font-semibold">{label}</span>
        <span className="block text-caption text-muted">{description}</span>
      </span>
    </button>
  );
}

/**
 * The id ties the section to its heading for screen readers. It has to be made per section, as
 * several stand in the list at once.
 */
function ToolSection({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className="px-2 pb-2">
      <ListHeading id={titleId}>{title}</ListHeading>
      {children}
    </section>
  );
}

/** What the list shows of its own. Read once per document: it must not shift under the pointer after a choice. */
const freshList = (documentId: string) => ({
  documentId,
  query: '',
  recent: loadRecentTools().flatMap((id) => findTool(id) ?? []),
});

/**
 * Document, query and recent tools are kept in one state, so that all three change together when
 * another document comes. The query filters the sections; the recent tools are shown only while it
 * is blank.
 */
export function ToolList({ documentId }: { documentId: string }) {
  const titleId = useId();
  // Passed as a function, so the stored tools are read when the list first appears and not on
  // every keystroke.
  const [list, setList] = useState(() => freshList(documentId));
  // Quicker than a new list: its buttons stay when another document comes.
  if (list.documentId !== documentId) setList(freshList(documentId));
  // Right after a change of document these are still the old values. React throws this drawing
  // away and starts again with the fresh list before anything is shown.
  const { query, recent } = list;
  const sections = toolSections((tool) => matchesTool(tool, query));
  // A tool may stand among the recent ones and in its section too. Keys need to differ only within
  // one section, so its id is enough.
  const button = (tool: ToolEntry) => <ToolButton key={tool.id} documentId={documentId} tool={tool} />;

  return (
    <section aria-labelledby={titleId} className="flex h-full min-h-0 flex-col">
      <PanelHeader
        title="Werkzeuge"
        titleId={titleId}
        closeLabel="Werkzeuge schließen"
        onClose={() => toggleToolList(documentId)}
      />
      <form
        className="px-3 pt-3 pb-1"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form and loading the page anew.
          event.preventDefault();
          // Enter in the search field opens the first match of the first section, as a click on it
          // would. Without a match nothing happens.
          const first = sections[0]?.tools[0];
          if (first) chooseTool(documentId, first);
        }}
      >
        <SearchInput
          label="Werkzeug suchen"
          placeholder="Werkzeug suchen …"
          value={query}
          onChange={(text) => setList({ ...list, query: text })}
        />
      </form>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it listens for the buttons inside */}
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain" onKeyDown={stepThroughButtons}>
        {!query.trim() && recent.length > 0 && <ToolSection title="Zuletzt benutzt">{recent.map(button)}</ToolSection>}
        {sections.map(({ title, tools }) => (
          <ToolSection key={title} title={title}>
            {tools.map(button)}
          </ToolSection>
        ))}
        {sections.length === 0 && <EmptyState title={`Kein Werkzeug passt zu „${query}“.`} />}
      </div>
    </section>
  );
}

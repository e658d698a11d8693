import { expect, test } from 'vitest';
import { placementModeStore } from '../../viewer/placing/placement-mode.ts';
import { makePages, openTestDocument } from '../../viewer/view-fixture.tsx';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { draftRecords, reopenDrafts } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { listComments } from '../comments/list-comments.ts';
import { measureScaleStore, startMeasuring } from './measure-commands.ts';

test('after a crash, an area goes on with its corners and its scale', async () => {
  const { id, proxy } = await openTestDocument(await makePages([[420, 595]]));
  documentStore.getState().patch(id, { tool: 'measure' });
  const scale = { ratio: 50, unit: 'm' } as const;
  measureScaleStore.getState().set(id, scale);
  startMeasuring(id, 'area');
  const series = () => placementModeStore.getState().byDoc[id]!.series!;
  const corners = { page: 1, points: [[10, 10] as [number, number], [90, 10] as [number, number]] };
  series().write(corners);
  const records = structuredClone(draftRecords(id)!);
  // As a new start finds it.
  series().write(undefined);
  documentStore.getState().patch(id, { tool: null });
  measureScaleStore.setState({ byDoc: {} });

  reopenDrafts(id, records);
  expect(getDocument(id)!.tool).toBe('measure');
  expect(measureScaleStore.getState().byDoc[id]).toEqual(scale);
  expect(series().read()).toMatchObject(corners);
  documentStore.getState().remove(id);
  await proxy.loadingTask.destroy();
});

test('a measurement names who made it, so that their returned copy counts as an answer', async () => {
  settingsStore.setState({ authorName: 'Nina' });
  const id = (await openDocumentBytes('Plan.pdf', await makePages([[420, 595]])))!;
  startMeasuring(id, 'distance');
  const [start, end]: [number, number][] = [
    [50, 50],
    [150, 50],
  ];
  await placementModeStore
    .getState()
    .byDoc[id]!.onPlace({ page: 1, click: false, start, end, rect: [50, 50, 150, 50], scale: 1 });
  expect(await listComments(getDocument(id)!.proxy)).toMatchObject([{ author: 'Nina', contents: '3,53 m' }]);
  documentStore.getState().remove(id);
});

/** The letterheads that an organisation hands its people. */

import { fetchTemplate } from '../../workspace/files/templates/template-index.ts';
import { templateStore } from '../../workspace/files/templates/template-store.ts';

export interface CompanyLetterheads {
  /** The organisation, when it gives its name. */
  name?: string;
  letterheads: CompanyLetterhead[];
}

export interface CompanyLetterhead {
  title: string;
  description?: string;
  read: () => Promise<Uint8Array>;
}

export async function loadCompanyLetterheads(): Promise<CompanyLetterheads> {
  await templateStore.getState().load();
  const { index } = templateStore.getState();
  const entries = index?.vorlagen.filter(({ art }) => art === 'briefpapier') ?? [];
  return {
    name: index?.name,
    letterheads: entries.map((entry) => ({
      title: entry.titel,
      description: entry.beschreibung,
      read: () => fetchTemplate(entry),
    })),
  };
}

/** The letterheads that an organisation hands its people. */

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
  // biome-ignore lint/style/noRestrictedImports: loaded when first used
  const { templateStore } = await import('../../workspace/frame/home/template-store.ts');
  // biome-ignore lint/style/noRestrictedImports: loaded when first used
  const { fetchTemplate } = await import('../../workspace/frame/home/template-index.ts');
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

/** The file that condenses the trusted lists of the European Union; `docs/administration.md` describes it. */

export interface TrustCriteria {
  assert: 'all' | 'atLeastOne' | 'none';
  keyUsage?: { name: string; value: boolean }[][];
  policySets?: string[][];
  nested?: TrustCriteria[];
  /** Holds something that can't be evaluated, and never matches. */
  unknown?: boolean;
}

export interface ServicePeriod {
  /** "CA/QC", "TSA/QTST" and others. */
  type: string;
  status: string;
  /** ISO 8601. */
  from: string;
  usage?: string[];
  qualifications?: { criteria: TrustCriteria; qualifiers: string[] }[];
}

export interface TrustService {
  provider: string;
  territory: string;
  /** Base64 of DER. */
  certificates: string[];
  /** Newest first. */
  periods: ServicePeriod[];
}

export interface TrustList {
  built: string;
  /** "EU" is the list of lists. */
  lists: { territory: string }[];
  services: TrustService[];
}

const NO_LIST = 'Die Datei ist keine gespeicherte Vertrauensliste von Parvela.';

export function decodeMaybeGzip(bytes: Uint8Array): Promise<string> {
  const file = new Blob([bytes as Uint8Array<ArrayBuffer>]);
  if (bytes[0] !== 0x1f || bytes[1] !== 0x8b) return file.text();
  return new Response(file.stream().pipeThrough(new DecompressionStream('gzip'))).text().catch((cause) => {
    throw new Error(NO_LIST, { cause });
  });
}

export function parseTrustList(text: string): TrustList {
  let list: TrustList | null;
  try {
    list = JSON.parse(text);
  } catch (cause) {
    throw new Error(NO_LIST, { cause });
  }
  if (!list || !Array.isArray(list.services) || !Array.isArray(list.lists)) throw new Error(NO_LIST);
  return list;
}

/** The moment since which eIDAS holds. */
export const EIDAS_START = Date.parse('2016-07-01T00:00:00Z');

const PRE_EIDAS_STATUSES = ['granted', 'accredited', 'undersupervision', 'supervisionincessation'];

export function servicePeriodAt({ periods }: TrustService, time: Date): ServicePeriod | undefined {
  return periods.find(({ from }) => Date.parse(from) <= time.getTime());
}

export function isRecognisedStatus(period: ServicePeriod | undefined): boolean {
  if (!period) return false;
  return (
    period.status === 'granted' || (PRE_EIDAS_STATUSES.includes(period.status) && Date.parse(period.from) < EIDAS_START)
  );
}

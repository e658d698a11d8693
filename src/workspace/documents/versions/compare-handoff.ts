/** The version that someone wants to see beside a document, waiting for the compare tool to open there. */

interface ComparedVersion {
  name: string;
  bytes: Uint8Array;
}

const waiting = new Map<string, ComparedVersion>();

export function handOffForCompare(documentId: string, version: ComparedVersion): void {
  waiting.set(documentId, version);
}

/** Gives the waiting version once. */
export function takeForCompare(documentId: string): ComparedVersion | undefined {
  const version = waiting.get(documentId);
  waiting.delete(documentId);
  return version;
}

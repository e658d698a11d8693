/** This program's side of work that another program does as well. */
export interface PeerWork {
  files(): Promise<Uint8Array[]>;
  run(files: readonly Uint8Array[]): Promise<unknown>;
}

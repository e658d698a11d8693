/** The folder in which an organisation keeps its sharing policy and its document templates. */

import { orgFolder } from '../../preload/bridge.ts';

/** Empty when the organisation's files are switched off, which an empty setting does. */
export function orgDir(platform: string, env: NodeJS.ProcessEnv): string {
  return (
    env.PARVELA_ORG_DIR ?? orgFolder(platform).replace('%ProgramData%', () => env.ProgramData ?? 'C:\\ProgramData')
  );
}

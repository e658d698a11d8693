/** Opens the account dialog from the top bar; shows who is signed in. */

import { CircleUser } from 'lucide-react';
import { Button } from '../../ui/controls/button.tsx';
import { accountAvailable } from './account-api.ts';
import { accountStore, openAccountDialog } from './account-store.ts';

/**
 * Follows the user in the account store, so the label and the spoken name change with it, and
 * leaves everything else to the dialog.
 */
export function AccountButton() {
  const user = accountStore((state) => state.user);
  // Stands after the store hook, because React needs the same hooks in every render.
  if (!accountAvailable()) return null;
  return (
    <Button
      size="sm"
      variant="ghost"
      icon={<CircleUser aria-hidden />}
      aria-label={user ? `Konto: ${user.name}` : 'Anmelden'}
      onClick={() => openAccountDialog()}
    >
      <span className="max-w-40 truncate max-sm:hidden">{user?.name || (user ? 'Konto' : 'Anmelden')}</span>
    </Button>
  );
}

/** Whether fillable places are highlighted, in all documents. */

import { createStore } from '../../ui/create-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';

export const slotsShownStore = createStore<{ isShown: boolean; toggle: () => void }>((set) => ({
  isShown: settingsStore.getState().showSlots,
  toggle: () => set(({ isShown }) => ({ isShown: !isShown })),
}));

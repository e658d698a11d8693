/** The one way to make a global store: state and its operations in one record, read through `getState` or as a view hook. */

import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';

/** Call it as a hook with a selector; use `getState`, `setState` and `subscribe` outside of views. */
export type Store<State> = UseBoundStore<StoreApi<State>>;

export function createStore<State>(initialize: StateCreator<State>): Store<State> {
  return create<State>()(initialize);
}

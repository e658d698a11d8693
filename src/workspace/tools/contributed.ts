/** What the tools have brought, ready to be shown. The frame fills it before anything is drawn; every floor reads it. */

import type { ComponentType } from 'react';
import { latePart, lateView } from '../../ui/late-view.tsx';
import type { Converters } from '../files/converters.ts';
import type { Contributions, ListPlaces, LoadView, NamedPlaces } from './contributions.ts';

type Contributed = {
  [Place in keyof NamedPlaces]: { [Name in keyof NamedPlaces[Place]]?: ComponentType<NamedPlaces[Place][Name]> };
} & { [Place in keyof ListPlaces]: ComponentType<ListPlaces[Place]>[] } & {
  converters: Partial<Converters>;
  draftEditors: Record<string, () => Promise<unknown>>;
};

export const contributed: Contributed = {
  panels: {},
  mainViews: {},
  dialogs: {},
  sidebarPanels: {},
  propertySections: {},
  settingsSections: {},
  editSections: {},
  toolbarParts: {},
  headerParts: [],
  statusBars: [],
  mainViewParts: [],
  everyViewParts: [],
  converters: {},
  draftEditors: {},
};

/** Fails where the frame hasn't listed the tools, as in a test of one floor. */
export function loadConverter<Name extends keyof Converters>(name: Name): ReturnType<Converters[Name]> {
  const load = contributed.converters[name];
  if (!load) throw new Error('Ein Teil von Parvela ließ sich nicht laden.');
  return load() as ReturnType<Converters[Name]>;
}

/** The frame catches their failures itself, and offers to close them. Any other view that fails is left out. */
const FRAMED_PLACES = ['panels', 'mainViews', 'dialogs'];

export function contribute({ converters, draftEditors, ...places }: Contributions): void {
  Object.assign(contributed.converters, converters);
  Object.assign(contributed.draftEditors, draftEditors);
  for (const [place, entries] of Object.entries(places)) {
    const late = FRAMED_PLACES.includes(place) ? lateView : latePart;
    const views: object = contributed[place as keyof typeof places];
    for (const [name, load] of Object.entries(entries as Record<string, LoadView<object>>)) {
      if (Array.isArray(views)) views.push(late(load));
      else Object.assign(views, { [name]: late(load) });
    }
  }
}

/** What the tools have brought, ready to be shown. The frame fills it before anything is drawn; every floor reads it. */

import type { ComponentType } from 'react';
import { latePart, lateView } from '../../ui/late-view.tsx';
import type { Converters } from '../files/converters.ts';
import type { Contributions, ListPlaces, LoadView, NamedPlaces } from './contributions.ts';

type Contributed = {
  [Place in keyof NamedPlaces]: { [Name in keyof NamedPlaces[Place]]?: ComponentType<NamedPlaces[Place][Name]> };
} & { [Place in keyof ListPlaces]: ComponentType<ListPlaces[Place]>[] } & { converters: Partial<Converters> };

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
};

/** The frame catches their failures itself, and offers to close them. Any other view that fails is left out. */
const FRAMED_PLACES = ['panels', 'mainViews', 'dialogs'];

export function contribute({ converters, ...places }: Contributions): void {
  Object.assign(contributed.converters, converters);
  for (const [place, entries] of Object.entries(places)) {
    const late = FRAMED_PLACES.includes(place) ? lateView : latePart;
    const views: object = contributed[place as keyof typeof places];
    for (const [name, load] of Object.entries(entries as Record<string, LoadView<object>>)) {
      if (Array.isArray(views)) views.push(late(load));
      else Object.assign(views, { [name]: late(load) });
    }
  }
}

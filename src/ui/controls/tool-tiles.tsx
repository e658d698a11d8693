/** The tools of a panel as a grid of icons with their names, of which one is in hand. */

import type { LucideIcon } from 'lucide-react';
import { RadioGroup } from './radio-group.tsx';

/** The classes of one tile; the one in hand has `data-checked`. */
export const TOOL_TILE =
  'pv-tile flex flex-col items-center gap-1.5 rounded-panel px-0.5 py-2.5 text-center text-xs leading-tight font-semibold text-muted transition select-none not-data-checked:hover:bg-hover not-data-checked:hover:text-ink data-checked:bg-select data-checked:text-select-ink';

export function TileFace({ icon: Icon, label, chosen }: { icon: LucideIcon; label: string; chosen: boolean }) {
  return (
    <>
      <Icon aria-hidden className="size-5" fill={chosen ? 'currentColor' : 'none'} fillOpacity={0.22} />
      {label}
    </>
  );
}

interface ToolTilesProps<Id> {
  /** Accessible name of the group. */
  label: string;
  tools: readonly { id: Id; label: string; icon: LucideIcon }[];
  value: Id | null;
  onChange: (id: Id) => void;
  /** A press on the tool in hand. */
  onRepeat?: () => void;
}

export function ToolTiles<Id extends string>({ tools, ...group }: ToolTilesProps<Id>) {
  return (
    <RadioGroup
      {...group}
      options={tools.map((tool) => ({ ...tool, value: tool.id }))}
      styleClass="grid grid-cols-3 gap-1.5"
      optionClass={TOOL_TILE}
      renderOption={({ icon, label }, chosen) => <TileFace icon={icon} label={label} chosen={chosen} />}
    />
  );
}

/*
 * Lays out a settings page as titled groups of rows, without any state: controls come in
 * ready-made and keep their own logic.
 */
import { useId } from 'react';
import type { ReactNode } from 'react';

export interface SectionLabelProps {
  children: ReactNode;
  /**
   * Lets a surrounding section name itself after this heading.
   */
  id?: string;
}

export function SectionLabel({ children, id }: SectionLabelProps) {
  return <h2 className="mv-label" id={id}>{children}</h2>;
}

export interface SettingRowProps {
  title: string;
  /**
   * Without one, its box is left out too.
   */
  description?: ReactNode;
  control: ReactNode;
  id?: string;
}

/** One row of a settings page: what it is, and the control at the row's end. */
export function SettingRow({ title, description, control, id }: SettingRowProps) {
  return (
    <div className="mv-setting" id={id}>
      <div className="mv-setting__text">
        <div className="mv-setting__title">{title}</div>
        {description && <div className="mv-setting__desc">{description}</div>}
      </div>
      <div className="mv-setting__control">{control}</div>
    </div>
  );
}

export interface SettingsGroupProps {
  title: string;
  /** The rows. */
  children: ReactNode;
}

export function SettingsGroup({ title, children }: SettingsGroupProps) {
  // Ties the section to its heading for screen readers. A made id stays unique even where two
  // groups have the same title.
  const id = useId();
  return (
    <section className="mv-settings-group" aria-labelledby={id}>
      <SectionLabel id={id}>{title}</SectionLabel>
      <div className="mv-settings-group__rows">{children}</div>
    </section>
  );
}

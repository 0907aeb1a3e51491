import { useId, useState } from 'react';
import type { ComponentProps, ReactNode, Ref } from 'react';
import { Button } from './Button';
import { classes } from './classes';
import { EditorIcon, Icon } from './Icon';
import type { IconName } from './iconNames';
import { Spinner } from './Spinner';
import { Checkbox } from './Toggle';
import { t } from '../../packages/app-core/i18n/translator';

export interface PanelHeaderProps {
  title: string;
  /** A second, quieter line. */
  subtitle?: string;
  /** Buttons at the row's end. */
  children?: ReactNode;
}

export function PanelHeader({ title, subtitle, children }: PanelHeaderProps) {
  return (
    <header className="mv-panel-head">
      <div className="mv-panel-head__text">
        <h2 className="mv-cut">{title}</h2>
        {subtitle && <p className="mv-cut">{subtitle}</p>}
      </div>
      {children}
    </header>
  );
}

export interface GroupProps {
  title?: string;
  /** Small buttons at the end of the title's row. */
  actions?: ReactNode;
  children: ReactNode;
  ref?: Ref<HTMLElement>;
}

/** Rows that belong together, parted from the next group by a hairline. */
export function Group({ title, actions, children, ref }: GroupProps) {
  const id = useId();
  return (
    <section ref={ref} className="mv-group" aria-labelledby={title && id}>
      {(title || actions) && (
        <header className="mv-group__head">
          <h3 id={id} className="mv-label">{title}</h3>
          {actions}
        </header>
      )}
      {children}
    </section>
  );
}

export interface SectionProps {
  title: string;
  children: ReactNode;
  /** Whether it starts open; later changes of this do nothing. */
  defaultOpen?: boolean;
  /** Told when somebody opens or folds it. */
  onFold?(open: boolean): void;
  /** With `onEnable`, a checkbox before the title. */
  enabled?: boolean;
  onEnable?(enabled: boolean): void;
  onReset?(): void;
  /** At the header's end, before Reset. */
  actions?: ReactNode;
}

/** A part of a long panel that folds. */
export function Section({ title, children, defaultOpen = true, onFold, enabled = true, onEnable, onReset, actions }: SectionProps) {
  const [open, setOpen] = useState(defaultOpen);
  const id = useId();
  const fold = () => {
    setOpen(!open);
    onFold?.(!open);
  };
  return (
    <section className="mv-section" aria-labelledby={id}>
      <header>
        <button
          type="button" className="mv-section__fold" aria-expanded={open} onClick={fold}
          aria-label={open ? t('Collapse {title}', { title }) : t('Expand {title}', { title })}
        >
          <EditorIcon name="caret-right" size={12} />
        </button>
        {onEnable && <Checkbox checked={enabled} onChange={onEnable} label={t('Enable {title}', { title })} hideLabel />}
        <h3 id={id} className={classes('mv-cut', !enabled && 'is-off')} onClick={fold}>{title}</h3>
        {actions}
        {onReset && (
          <Button variant="ghost" size="sm" className="mv-quiet" tip={t('Reset {title}', { title })} onClick={onReset}>
            {t('Reset')}
          </Button>
        )}
      </header>
      {open && <div className="mv-section__body">{children}</div>}
    </section>
  );
}

export interface FieldRowProps {
  label: string;
  /** Tooltip of the whole row. */
  hint?: string;
  children: ReactNode;
}

/** A name and its control in one line; the control carries the same name for screen readers itself. */
export function FieldRow({ label, hint, children }: FieldRowProps) {
  return (
    <div className="mv-row" data-tip={hint}>
      <span className="mv-row__name">{label}</span>
      <div className="mv-row__control">{children}</div>
    </div>
  );
}

export interface EmptyStateProps {
  icon: IconName;
  title: string;
  /** One sentence. */
  text?: string;
  /** The next step, as one button; more only where there are several ways on. */
  children?: ReactNode;
}

/** What an empty panel says, in the middle of the space that it will fill. */
export function EmptyState({ icon, title, text, children }: EmptyStateProps) {
  return (
    <div className="mv-empty">
      <Icon name={icon} size={28} />
      <strong>{title}</strong>
      {text && <span>{text}</span>}
      {children}
    </div>
  );
}

export interface InfoBarProps {
  tone?: 'info' | 'warning' | 'danger';
  icon?: IconName;
  /** "alert" is announced at once, "status" politely, "note" not at all. */
  role?: 'alert' | 'status' | 'note';
  children: ReactNode;
  /** Buttons at the end. */
  actions?: ReactNode;
}

const TONE_ICONS = { info: 'info', warning: 'warning', danger: 'error' } as const;

/** A line across the screen about something that concerns the whole project. */
export function InfoBar({ tone = 'info', icon = TONE_ICONS[tone], role = 'note', children, actions }: InfoBarProps) {
  return (
    <div className={classes('mv-bar', `mv-bar--${tone}`)} role={role}>
      <Icon name={icon} />
      <p>{children}</p>
      {actions}
    </div>
  );
}

/** A warning within a panel or dialog; as an "alert" it tells of a failure. */
export function WarningLine({ role, children }: { role?: 'alert'; children: ReactNode }) {
  return <p className="mv-warning-line" role={role}><Icon name="warning" size={16} /><span>{children}</span></p>;
}

export interface NavItemProps extends ComponentProps<'button'> {
  icon: IconName;
  /** The page or tab that is shown. */
  current?: boolean;
}

/** An entry of a side navigation; in a `mv-rail` the word stands below its icon. */
export function NavItem({ icon, current, className, children, ...rest }: NavItemProps) {
  return (
    <button type="button" className={classes('mv-nav', className)} aria-current={current ? 'page' : undefined} {...rest}>
      <Icon name={icon} />
      <span>{children}</span>
    </button>
  );
}

export interface CardTextProps {
  icon?: IconName;
  title: string;
  text?: string;
  /** Work that the card started goes on: a spinner takes the icon's place. */
  busy?: boolean;
}

/** What stands in a large button or choice: an icon, a title and a line of text. */
export function CardText({ icon, title, text, busy }: CardTextProps) {
  return (
    <>
      {icon && <span className="mv-card__icon">{busy ? <Spinner /> : <Icon name={icon} />}</span>}
      <span className="mv-card__text"><strong>{title}</strong>{text && <span>{text}</span>}</span>
    </>
  );
}

export interface CardProps extends Omit<ComponentProps<'button'>, 'title'>, CardTextProps {}

/** A large button that says what it does. */
export function Card({ icon, title, text, busy, className, ...rest }: CardProps) {
  return (
    <button type="button" className={classes('mv-card', className)} aria-busy={busy || undefined} {...rest}>
      <CardText icon={icon} title={title} text={text} busy={busy} />
    </button>
  );
}

export interface TileProps {
  /** What the tile shows: a picture, or anything that fills it. */
  children?: ReactNode;
  name: string;
  /** Continues the name for screen readers, beginning with ", ". */
  spoken?: string;
  /** A short text over the picture's corner, such as a length. */
  badge?: string;
  /** A small check mark over the picture. */
  marked?: boolean;
  className?: string;
}

/** A picture with its name, for lists and choices. */
export function Tile({ children, name, spoken, badge, marked, className }: TileProps) {
  return (
    <span className={classes('mv-tile', className)}>
      <span className="mv-tile__picture">
        {children}
        {marked && <span className="mv-tile__mark"><Icon name="check" size={12} /></span>}
        {badge && <span className="mv-badge" aria-hidden={spoken !== undefined}>{badge}</span>}
      </span>
      <span className="mv-cut" dir="auto">{name}</span>
      {spoken && <span className="mv-sr">{spoken}</span>}
    </span>
  );
}

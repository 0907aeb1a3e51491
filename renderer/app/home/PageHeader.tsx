/*
 * Draws a page's heading: its title, a line of text if there is one, and whatever the caller puts
 * at the end.
 */
import type { ReactNode } from 'react';

interface PageHeaderProps {
  title: string;
  text?: string;
  /** A button at the end. */
  children?: ReactNode;
}

export function PageHeader({ title, text, children }: PageHeaderProps) {
  return (
    <header className="home-head">
      <div>
        <h1>{title}</h1>
        {text && <p>{text}</p>}
      </div>
      {children}
    </header>
  );
}

import { createRoot } from 'react-dom/client';
import { invokeMain } from '../bridge/invoke';

/** Draws the application into the page's root element. */
export async function mount(root: HTMLElement): Promise<void> {
  const { name, theme } = await invokeMain<{ name: string; theme: string }>('app:info');
  document.documentElement.dataset.theme = theme;
  document.body.style.cssText = 'margin: 0; background: #10142b; color: #eef0f8; font: 14px sans-serif';
  createRoot(root).render(
    <header style={{ height: 44, display: 'flex', alignItems: 'center', paddingInline: 16 }}>{name}</header>,
  );
}

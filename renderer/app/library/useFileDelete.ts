import { useEffect, useRef } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { around, useKeys } from '../../ui';
import { simpleStore } from '../store/simpleStore';

/** Once somebody has come to the list of files, Delete means one of those, and no clip that was selected before. */
export function useFileDelete(): void {
  const selectedBefore = useRef<readonly string[]>(undefined);
  useEffect(() => {
    const follow = (event: Event) => { selectedBefore.current = around(event, '.library-list') ? simpleStore.get().selection : undefined; };
    const events = ['pointerdown', 'focusin'] as const;
    for (const event of events) window.addEventListener(event, follow, { capture: true });
    return () => { for (const event of events) window.removeEventListener(event, follow, { capture: true }); };
  }, []);
  useKeys('panel', ({ key }) => {
    const isMeant = ['Delete', 'Backspace'].includes(key) && selectedBefore.current === simpleStore.get().selection;
    if (isMeant) simpleStore.toast('info', t('To remove a file from the project, right-click it under “Media”.'));
    return isMeant;
  });
}

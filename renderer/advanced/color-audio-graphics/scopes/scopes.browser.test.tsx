import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { StoredParam } from '../../../../src/core/model/animation';
import { addressOf, filmOf, testCache } from '../../../media/testing/files';
import { newEffect } from '../../../model/effects/effects';
import { addTestItem, testClip } from '../../../model/timeline/testTimeline';
import { clearPage, show } from '../../../ui/testing';
import { panelRegistry } from '../../core/registry/panels';
import { register } from '../../core/registry/register';
import { defaultScopeOptions } from '../../core/state/color';
import { mutate, setPlayhead } from '../../core/store/edits';
import { set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { expectUsable, showPanel } from '../../showPanel';

register(import.meta.glob(['./*.panel.tsx', '../../panels/monitors/monitors.panel.tsx'], { eager: true, import: 'default' }));

const figures = () => document.querySelector('.scopes > footer')?.textContent;

async function openCard(color: string, renderer?: 'software'): Promise<void> {
  const context = await filmOf(testCache());
  addTestItem(context, { id: 'card', kind: 'color-matte', color });
  context.sequence.videoTracks[0]!.clips = [testClip(0, 100, { itemId: 'card' })];
  context.project.settings.rendererOverride = renderer;
  openForTest(context.project, { 'media:url': addressOf });
}

beforeEach(async () => {
  await page.viewport(1000, 500);
  set({ scopes: { preset: 'waveform-rgb', options: defaultScopeOptions() } });
});
afterEach(clearPage);

test.each<[what: string, hasMonitor: boolean, renderer?: 'software']>([['beside a monitor', true], ['alone', false], ['drawn by the processor', true, 'software']])('scopes follow every grade, %s', async (_, hasMonitor, renderer) => {
  await openCard('#808080', renderer);
  const [Scopes, Monitor] = [panelRegistry.get('ruzudod-scopes')!, panelRegistry.get('program-monitor')!];
  const place = show(<><main data-density="compact" style={{ display: 'grid' }}><Scopes panel="ruzudod-scopes" /></main>{hasMonitor && <Monitor panel="program-monitor" />}</>);
  Object.assign(place.style, { display: 'grid', grid: '460px / 450px 1fr' });
  await expect.poll(figures).toBe('min 50.2%max 50.2%avg 50.2%');
  const withEffect = (id: string, params: Record<string, StoredParam>) => mutate('Grade', (_, sequence) => {
    sequence!.videoTracks[0]!.clips[0]!.effects = [newEffect(id, undefined, params)];
  });
  if (!renderer) {
    withEffect('node-grade', { n1_exposure: -1 });
    await expect.poll(figures).toContain('avg 25.1%');
    withEffect('ruzudod', { look: 'mv-gold' });
    await expect.poll(figures).not.toContain('avg 25.1%');
  }
  withEffect('ruzudod', { exposure: 2 });
  await expect.poll(figures).toContain('clipping 100%');
  setPlayhead(200);
  await expect.poll(figures).toBe('min 0.0%max 0.0%avg 0.0%');
});

test('everybody can use them, in both themes', async () => {
  await openCard('#a06040');
  await showPanel('ruzudod-scopes', 900, 420);
  await expect.poll(figures).toContain('avg');
  await expectUsable('ruzudod-scopes');
});

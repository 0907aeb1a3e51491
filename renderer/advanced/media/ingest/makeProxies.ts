import { t } from '../../../../packages/app-core/i18n/translator';
import { formatById } from '../../../../src/core/export/exportFormats';
import { EXPORT_PRESETS } from '../../../../src/core/export/exportPresets';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { VideoStreamInfo } from '../../../../src/core/model/media';
import { hostErrorMessage } from '../../../bridge/host';
import { underWay } from '../../../model/saving/underWay';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { setProxy } from '../../../media/reading/lostCopies';

const USUAL = 'proxy-h264-low';

/** How a preset, or else the usual one, writes a film. Transparency is kept in any: without it, a copy hides what lies below. */
export function copySettings(presetId: string, usual: string, { hasAlpha }: VideoStreamInfo): Partial<ExportSettings> {
  const settingsOf = (wanted: string) => EXPORT_PRESETS.find(({ id }) => id === wanted)?.settings;
  const settings = settingsOf(presetId) ?? settingsOf(usual);
  return hasAlpha ? { width: settings?.width, height: settings?.height, ...settingsOf('prores-4444') } : { ...settings };
}

/** A few letters that only this text has. Files of equal names in different folders have proxies of their own. */
async function shortHash(text: string): Promise<string> {
  const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  return Array.from(bytes.subarray(0, 4), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** A folder that a project names. One from before this computer was known names no place on it. */
export const knownFolder = (named: string): string => (/^([/\\]|[a-z]:)/i.test(named) ? named : getState().info?.paths.scratch ?? '.');

/** Letters of a film's name in that of its copy. */
const LONGEST_STEM = 50;

/** Makes light copies of films one after the other, which play in their place. */
export const makeProxies = (itemIds: readonly string[], presetId: string): Promise<void> => workOn('makeProxies', (place) => underWay('tool', async (isWanted) => {
  const folder = `${knownFolder(getState().project.settings.ingest.proxyDestination)}/Proxies`;
  for (const itemId of itemIds) {
    const { name, media } = getState().project.items[itemId] ?? {};
    if (!isWanted()) break;
    if (!name || !media?.video || media.still) continue;
    const settings = copySettings(presetId, USUAL, media.video);
    setStatus(t('Making proxy for {name}…', { name }), true);
    // Names of films from the web are often as long as disks allow.
    const stem = Array.from(stripExtension(media.fileName)).slice(0, LONGEST_STEM).join('');
    const file = `${folder}/${stem}_${await shortHash(media.path)}_proxy${formatById(settings.format ?? '').extension}`;
    try {
      const proxyPath = await host.media.transcode(media.path, file, settings);
      place.adjust(({ items }) => {
        const item = items[itemId];
        // Another file may stand there by now, also under the same name.
        if (item?.media?.path === media.path && item.media.fingerprint === media.fingerprint) setProxy(item, proxyPath);
      });
    } catch (error) {
      if (place.isOpen()) toast('warning', t('Proxy failed for {name}', { name }), hostErrorMessage(error));
    }
  }
  if (place.isOpen()) setStatus(isWanted() ? t('Proxies ready') : t('Ready'));
}, place.isOpen));

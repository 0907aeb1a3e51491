/*
 * Supplies notes about the open project and this computer, as functions that read the store when
 * called, so they follow what arrives or changes later.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { getState } from '../../core/store/store';

/**
 * Binary gigabytes: 17,179,869,184 bytes are shown as 16 GB.
 */
const BYTES_PER_GB = 2 ** 30;

const rendererOverride = () => getState().project.settings.rendererOverride;
const ffmpeg = () => getState().info?.ffmpeg;
/**
 * Names six at most. The default covers a missing list, the text after the bars an empty one.
 */
const listed = (names: readonly string[] = []) => names.slice(0, 6).join(', ') || t('none reported');

/** The project's own choice of a renderer, which these preferences don't change. */
export const PROJECT_RENDERER = {
  // An undefined override means that the project leaves the choice to the preferences.
  shown: () => rendererOverride() !== undefined,
  note: () => [
    t('This project overrides the application preference with'), ' ', rendererOverride() === 'software' ? t('Software Only') : t('GPU Acceleration'),
    t('. Change it in File › Project Settings › General.'),
  ].join(''),
};

/** What of this computer FFmpeg can use. */
export const FFMPEG_FACTS = [
  () => ffmpeg()?.version ?? '',
  () => `${t('Hardware decoders:')} ${listed(ffmpeg()?.hardware.decoders)}`,
  () => `${t('Hardware encoders:')} ${listed(ffmpeg()?.hardware.encoders)}`,
].map((note) => ({ note, shown: () => ffmpeg() !== undefined }));

export const INSTALLED_MEMORY = {
  label: t('Installed RAM'),
  // Shows 0 GB until the host's info is there.
  draw: () => t('{installedRamGb} GB', { installedRamGb: Math.round((getState().info?.memoryBytes ?? 0) / BYTES_PER_GB) }),
};

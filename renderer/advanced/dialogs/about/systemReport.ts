import { t } from '../../../../packages/app-core/i18n/translator';
import type { HostInfo } from '../../../../src/core/host/hostInfo';

/** "Shell 1.0.0", "Chrome/142.0" and "Node.js 22.1.0": what the program runs on. */
export const componentVersions = ({ shell, engine, runtime }: HostInfo): string[] =>
  [shell && `Shell ${shell}`, engine.replace('/', ' '), runtime && `Node.js ${runtime}`].filter(Boolean);

/** For whoever helps a person with their computer; so most of it is English everywhere. */
export function systemReport(info: HostInfo, hasWebGl2: boolean): string {
  const { version, platform, arch, paths, ffmpeg: { version: ffmpeg, encoders, hardware } } = info;
  const listed = (names: readonly string[]) => names.join(', ') || t('none reported');
  return [
    `Movri Video Editor ${version}`,
    `Platform: ${platform} ${arch}`,
    componentVersions(info).join(', '),
    `ffmpeg: ${ffmpeg}`,
    t('Encoders available: {n}', { n: encoders.length }),
    t('Hardware decoders: {list}', { list: listed(hardware.decoders) }),
    t('Hardware encoders: {list}', { list: listed(hardware.encoders) }),
    `WebGL2: ${hasWebGl2 ? 'available' : 'unavailable'}`,
    `Scratch: ${paths.scratch}`,
  ].join('\n');
}

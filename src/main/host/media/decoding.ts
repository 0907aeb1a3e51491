/*
 * Answers the window's requests for frames, stills, sound, thumbnails and transcodes. Arguments
 * arrive untyped and pass the checks for paths and limits before they reach a decoder; what is
 * known of a file comes from knownMedia. Results go back as data, or are written to a partial file
 * that takes its place once it is whole. Frame requests share one decoder, whose streams stay open
 * until they are released.
 */
import { createHash } from 'node:crypto';
import path from 'node:path';
import { replaceFile } from '../../../../packages/app-core/files/partialFile';
import { t } from '../../../../packages/app-core/i18n/translator';
import { FrameDecoder } from '../../../../packages/app-core/media/frameDecoder';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { decodeAudioRange, generateWaveform } from '../../../../packages/app-core/media/sound';
import { decodeStill, exportStill, generateThumbnail } from '../../../../packages/app-core/media/stills';
import type { Trim } from '../../../../packages/app-core/media/transcode';
import { transcode } from '../../../../packages/app-core/media/transcode';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { stripExtension } from '../../../core/export/mediaExtensions';
import type { MainContext } from '../../context';
import { fieldsOf, isSameFile, textOf } from '../../services/checks';
import type { HostService } from '../hostRequests';
import { absolutePath, numberIn, wholeIn } from '../hostRequests';
import { scratchFolder } from '../info';
import { placeFile } from './files';
import { durationIn, optional, rateIn, secondsIn, sideIn, soundRateIn } from './limits';

/** What a transcode reads of an export's settings. */
function settingsIn(value: unknown): Partial<ExportSettings> {
  // Only these fields are taken over; whatever else the settings hold goes no further.
  const { format, width, height, profile, pixelFormat, targetBitrateMbps } = fieldsOf(value);
  const nameIn = (name: unknown) => {
    // Letters, digits and underscores only, so that a value can't bring a comma, a space or a
    // further option into FFmpeg's arguments. Whether the name exists is left to FFmpeg:
    // "unheard_of" passes here and fails in the transcode.
    if (!/^\w+$/.test(textOf(name))) throw new Error('no such setting');
    return textOf(name);
  };
  // Null and absent settings stay undefined, for transcode to decide. A width of 0 is not absent:
  // sideIn refuses it.
  return {
    format: textOf(format),
    width: optional(width, (side) => sideIn(side)),
    height: optional(height, (side) => sideIn(side)),
    profile: optional(profile, nameIn),
    pixelFormat: optional(pixelFormat, nameIn),
    targetBitrateMbps: optional(targetBitrateMbps, (rate) => numberIn(rate, 'bit rate', 0, 10_000)),
  };
}

const trimIn = (value: unknown): Trim | undefined => optional(value, (trim) => {
  // Unlike secondsIn, durationIn takes nothing below 0, so a trim can't start before the film
  // does.
  const { startSeconds, durationSeconds } = fieldsOf(trim);
  return { startSeconds: durationIn(startSeconds), durationSeconds: durationIn(durationSeconds) };
});

/** Files of equal names in different folders have thumbnails of their own. */
function thumbnailName(file: string, seconds: number): string {
  // The hash covers the whole path, the readable part only the name, cut to 50 characters.
  // Master.mov at 0.5 seconds becomes "Master", eight hex digits and 500. Times that round to the
  // same millisecond share a file.
  const hash = createHash('sha256').update(file).digest('hex').slice(0, 8);
  return `${stripExtension(path.basename(file)).slice(0, 50)}-${hash}-${Math.round(seconds * 1000)}.jpg`;
}

/** Pictures and sound of files, and files made of others, by FFmpeg. */
export function decodingServices(context: MainContext): Record<string, HostService> {
  // Shared by all frame requests and living as long as the services, so that a stream can serve
  // more than one request.
  const decoder = new FrameDecoder();
  const pictureOf = (file: unknown) => knownMedia.picture(absolutePath(file));
  return {
    'media.probe': (file) => knownMedia.info(absolutePath(file)),
    'media.decodeFrame': async (request) => {
      const { path: file, width, height, frameRate, frame } = fieldsOf(request);
      // Checked before the file is looked up, so a bad size or rate costs no reading. No pixel
      // format is named, which gives four bytes a pixel: 32 × 18 makes 2,304.
      const wanted = { width: sideIn(width), height: sideIn(height), frameRate: rateIn(frameRate), frame: wholeIn(frame, 'frame', 0, 1e9) };
      return decoder.decode({ ...wanted, source: await pictureOf(file) });
    },
    'media.decodeStill': async (file, seconds, width, height) =>
      decodeStill(await pictureOf(file), secondsIn(seconds), sideIn(width), sideIn(height)),
    'media.decodeAudio': (file, start, duration, sampleRate, channels, speed, maintainPitch) => decodeAudioRange(
      absolutePath(file), secondsIn(start), secondsIn(duration), soundRateIn(sampleRate), wholeIn(channels, 'channels', 1, 64),
      numberIn(speed, 'speed', 0.001, 1000, 1), maintainPitch !== false,
    ),
    'media.waveform': (file) => generateWaveform(absolutePath(file)),
    'media.thumbnail': async (file, seconds, width) => {
      // The source comes first because its path goes into the thumbnail's name. Without a width it
      // is 320 wide.
      const [source, time, side] = [await pictureOf(file), secondsIn(seconds), sideIn(width, 320)];
      const output = path.join(await scratchFolder(context), 'Thumbnails', thumbnailName(source.path, time));
      // Made anew at every request, even if one is there, so a film that changed under the same
      // path doesn't keep its old picture.
      await replaceFile(output, (partial) => generateThumbnail(source, time, partial, side));
      return output;
    },
    'media.exportStill': async (file, seconds, output, width) => {
      // Without a width the side stays undefined; there is no 320 here as for thumbnails.
      const [target, time, side] = [absolutePath(output), secondsIn(seconds), optional(width, (given) => sideIn(given))];
      const source = await pictureOf(file);
      await replaceFile(target, (partial) => exportStill(source, time, partial, side));
      return target;
    },
    'media.transcode': async (input, output, settings, trim, options) => {
      const [from, to] = [absolutePath(input), absolutePath(output)];
      const [wanted, part] = [settingsIn(settings), trimIn(trim)];
      // Beside others the result gets a name of its own, so input and output may then be the same
      // path. Otherwise the finished file would replace its own source.
      if (fieldsOf(options).beside !== true && await isSameFile(from, to)) {
        throw new Error(t('A file can\'t take the place of the one that it is made of. Choose another name.'));
      }
      const channels = optional(fieldsOf(options).channels, (list) => (Array.isArray(list) ? list : []).map((channel) => wholeIn(channel, 'channel', 0, 1023)));
      // Both are read before placeFile begins, so a file that can't be read fails without an
      // output being started.
      const [{ video, startTimecode }, { audio }] = await Promise.all([knownMedia.info(from), knownMedia.sound(from)]);
      // A file with sound alone has no video, and then no picture is looked up.
      const source = video && await pictureOf(from);
      // The start timecode goes along only with a trim.
      return placeFile(to, options, (partial) => transcode(from, partial, wanted, { trim: part && { ...part, startTimecode }, source, streams: audio, channels }));
    },
    'media.releaseDecoders': () => decoder.closeAll(),
  };
}

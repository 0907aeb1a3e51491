/*
 * Checks the FFmpeg arguments as one line of text, without running FFmpeg. One test pins a whole
 * command, and a table then looks for the fragments that single settings add or must not add. The
 * last tests cover the rewording for Windows' encoders and the reading of FFmpeg's progress and
 * failures. As fragments span neighbouring arguments, a changed order fails here too.
 */
import { expect, test } from 'vitest';
import { withLocalEncoders } from '../../../../packages/app-core/media/encoders';
import { applyFormat } from '../../../core/export/exportFormats';
import type { ExportSettings } from '../../../core/export/exportSettings';
import { defaultExportSettings } from '../../../core/export/exportSettings';
import { rational } from '../../../core/time/rational';
import type { ExportInputs } from './exportArgs';
import { buildFfmpegArgs } from './exportArgs';
import { failureOf, parseFfmpegProgress } from './ffmpegOutput';

/**
 * What `colorFilter` gives for Rec. 709. It stands once where no other filter is needed, and both
 * before and after the others where the picture is scaled.
 */
const TAGS = 'setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709';

const argsOf = (given: Partial<ExportSettings>, inputs: Partial<ExportInputs> = {}) => {
  // The format's own values come first and the given ones are spread over them, so a case can
  // change a single field of a format.
  const settings = given.format ? applyFormat(defaultExportSettings(), given.format) : defaultExportSettings();
  return buildFfmpegArgs(
    { ...settings, ...given, outputPath: 'film' },
    { rawWidth: 1920, rawHeight: 1080, frameRate: rational(25), audioPath: 'sound.wav', ...inputs },
  ).args.join(' ');
};

test('a film with its sound', () => {
  // The pictures already have the film's size, so the chain holds the tags alone. The buffer is
  // twice the peak rate: 2 × 24000k = 48000k.
  expect(argsOf({})).toBe(
    `-hide_banner -y -stats_period 0.2 -f rawvideo -pixel_format rgba -video_size 1920x1080 -framerate 25/1 -i pipe:0 -i sound.wav -vf ${TAGS} `
    + '-map 0:v -map 1:a -c:v h264_mf -pix_fmt yuv420p -r 25/1 -colorspace bt709 -color_primaries bt709 -color_trc bt709 -profile:v high -level:v 4.2 '
    + '-b:v 16000k -maxrate 24000k -bufsize 48000k -g 50 -preset medium -movflags +faststart -c:a aac -ar 48000 -ac 2 -b:a 320k -f mp4 film',
  );
});

// Each row holds a name, settings, inputs, the parts that must occur and those that must not. A
// sound alone is input 0, as no pictures come before it; beside pictures it is input 1. The long
// GIF passes 2^30 waiting bytes once its 1500 pictures have over 178,956 pixels each, at 4 bytes a
// pixel; without a count, 0 bytes wait and one palette serves all. `-q:v 5` is a quarter of the
// quality, rounded, so 18 to 21 all give it. The drawn timecode has its colons escaped, because a
// bare one ends an option of the filter.
test.each<[string, Partial<ExportSettings>, Partial<ExportInputs>, string[], string[]]>([
  ['a sound alone', { format: 'wav' }, {}, ['-i sound.wav -map 0:a -c:a pcm_s24le', '-vn film'], ['rawvideo', '-f ']],
  ['constant quality', { bitrateMode: 'CQ', quality: 18 }, {}, ['-crf 18 -b:v 0'], ['-maxrate']],
  ['a constant rate', { bitrateMode: 'CBR' }, {}, ['-b:v 16000k -minrate 16000k -maxrate 16000k -bufsize 32000k'], []],
  ['two passes, of which a stream allows one', { bitrateMode: 'VBR, 2 pass' }, {}, ['-maxrate 24000k'], ['-pass']],
  ['fields', { fieldOrder: 'upper-first', closedGop: true }, {}, ['setfield=tff', '-flags +ildct+ilme+cgop'], ['interlace']],
  ['256 colours', { format: 'gif' }, {}, ['-vf split[s0][s1];[s0]palettegen=max_colors=256[p];[s1][p]paletteuse=dither=sierra2_4a -map 0:v', '-loop 0'], ['setparams', '-c:a']],
  ['256 colours in a long film, whose pictures can’t all wait', { format: 'gif' }, { pictures: 1500 }, ['stats_mode=single[p]', 'sierra2_4a:new=1'], []],
  ['a GIF of oblong pixels', { format: 'gif', pixelAspect: rational(4, 3) }, {}, [`-vf ${TAGS},scale=iw*4/3:ih,setsar=1,split`], []],
  ['pictures', { format: 'png-sequence' }, {}, ['-map 0:v -c:v png', '-start_number 1'], ['setparams', '-vf', '-colorspace']],
  ['films of JPEG pictures, whose rate would be that of a thumbnail', { format: 'avi' }, {}, ['-c:v mjpeg', '-q:v 5'], []],
  ['HEVC that Apple plays', { format: 'hevc' }, {}, ['-tag:v hvc1'], []],
  ['ProRes with alpha', { format: 'prores', profile: '4' }, {}, ['-profile:v 4 -vendor apl0 -alpha_bits 16'], []],
  ['another size', { scaleMode: 'scale-to-fill' }, { rawWidth: 1440 }, [
    `-vf ${TAGS},scale=1920:1080:force_original_aspect_ratio=increase,crop=1920:1080,${TAGS} `,
  ], []],
  ['without sound', { exportAudio: false }, { audioPath: undefined }, ['-map 0:v -c:v', ' -an '], ['-c:a']],
  ['timecode that is drawn as the film has it', {
    setStartTimecode: '10:00:00:00', effects: { timecodeOverlay: { enabled: true, position: 'Center', size: 50, opacity: 85, source: 'sequence' } },
  }, {}, [String.raw`drawtext=timecode='10\:00\:00\:00':rate=25.000:`, '-timecode 10:00:00:00'], []],
  ['words for the container', { metadata: { title: 'A b', artist: '' }, setStartTimecode: '01:00:00:00' }, {}, ['-metadata title=A b -timecode 01:00:00:00 -f mp4'], ['artist']],
])('%s', (_, settings, inputs, present, absent) => {
  const args = argsOf(settings, inputs);
  for (const part of present) expect(args).toContain(part);
  // These are plain substrings: "-pass" rules out every argument that contains it, not just the
  // one of that name.
  for (const part of absent) expect(args).not.toContain(part);
});

test('Windows’ own encoders hear of quality in their own words', () => {
  // Splitting at spaces restores the list only while no value contains one. The platform is passed
  // in, so the result doesn't depend on where the test runs.
  const args = withLocalEncoders(argsOf({ bitrateMode: 'CQ', quality: 20 }).split(' '), 'win32').join(' ');
  // The new words must stand directly between the level and `-g`, which proves that `-crf 20 -b:v
  // 0` is gone from there.
  expect(args).toMatch(/-c:v h264_mf .* -level:v 4.2 -rate_control quality -quality 61 -g 50 /);
});

// 120 of 240 pictures is 0.5, and 500 of 240 stops at 1. A total of 0 or a line without a frame
// number gives undefined instead of a share.
test.each([['frame=  120 fps=30', 240, 0.5], ['frame=500 q=1', 240, 1], ['frame=1', 0, undefined], ['size= 12kB time=00:00:01', 9, undefined]])(
  '%s of %i', (line, total, share) => expect(parseFfmpegProgress(line, total)).toBe(share),
);

test('an encoder that was killed gave no reason, whatever it said of the film before', () => {
  // Both lines also appear in runs that succeed, so they must not be shown as the reason.
  const usual = ['Guessed Channel Layout for Input Stream #1.0 : stereo', '[rawvideo @ 0x1] Thread message queue blocking; consider raising it'];
  expect(failureOf(1, usual)?.message).toBe('FFmpeg ended unexpectedly');
  // One line beyond the usual ones is enough to become the reason, with the exit code before it.
  expect(failureOf(1, [...usual, 'gone.png: No such file or directory'])?.message).toBe('ffmpeg exited with code 1: gone.png: No such file or directory');
});

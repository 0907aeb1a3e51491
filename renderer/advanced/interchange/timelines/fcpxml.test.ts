import { expect, test } from 'vitest';
import { createMarker } from '../../../../src/core/model/clip';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { Rational } from '../../../../src/core/time/rational';
import { rational } from '../../../../src/core/time/rational';
import { itemFrameAt } from '../../../model/time/itemTime';
import { momentOf, sourceMoment } from '../../../model/time/sourceMoment';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { writeFcpxml } from './writeFcpxml';

const video = { index: 0, codec: '', width: 1920, height: 1080, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds: 60 };
const sound = { index: 1, codec: '', channels: 2, sampleRate: 44_100, layout: 'stereo', durationSeconds: 60 };
const media: MediaInfo = { path: '/films/a b.mov', fileName: 'a b.mov', container: 'mov', sizeBytes: 1, durationSeconds: 60, video, audio: [sound] };

function film() {
  const context = testTimeline({
    V1: [testClip(50, 100, { itemId: 'take', inPoint: 10, enabled: false }), testClip(100, 150, { itemId: 'title' })],
    V2: [testClip(60, 80, { itemId: 'take', enabled: false })],
    A1: [testClip(50, 100, { itemId: 'take', inPoint: 10 })], A2: [], A3: [testClip(120, 200, { itemId: 'song' })],
  });
  addTestItem(context, { id: 'take', name: `Tom & "Jerry's" <1>`, media });
  addTestItem(context, { id: 'title', kind: 'graphic' });
  addTestItem(context, { id: 'song', name: 'Song', media: { ...media, path: 'C:\\song.wav', video: undefined } });
  // At 25 frames a second there is no such timecode.
  context.sequence.settings.displayFormat = 'timecode-drop';
  context.sequence.markers = [createMarker({ start: 75 }), createMarker({ start: 210, duration: 5, comment: 'End' })];
  return context;
}

test('what lies on other tracks hangs on the clip or gap under it, in that one\'s own time', () => {
  const { project, sequence } = film();
  const name = 'Tom &amp; &quot;Jerry&apos;s&quot; &lt;1&gt;';
  expect(writeFcpxml(project, sequence).split('\n')).toEqual(`<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE fcpxml>
<fcpxml version="1.9">
  <resources>
    <format id="r1" name="FFVideoFormat1080p25" frameDuration="1/25s" width="1920" height="1080" colorSpace="1-1-1 (Rec. 709)"/>
    <asset id="r2" name="${name}" uid="take" start="0s" hasVideo="1" hasAudio="1" format="r1" duration="1500/25s" audioSources="1" audioChannels="2" audioRate="44100">
      <media-rep kind="original-media" src="file:///films/a%20b.mov"/>
    </asset>
    <asset id="r3" name="Song" uid="song" start="0s" hasVideo="0" hasAudio="1" format="r1" duration="1500/25s" audioSources="1" audioChannels="2" audioRate="44100">
      <media-rep kind="original-media" src="file:///C:/song.wav"/>
    </asset>
  </resources>
  <library>
    <event name="Test">
      <project name="Film">
        <sequence format="r1" duration="200/25s" tcStart="0s" tcFormat="NDF" audioLayout="stereo" audioRate="48k">
          <spine>
            <gap name="Gap" offset="0/25s" start="0s" duration="50/25s"/>
            <asset-clip ref="r2" name="${name}" offset="50/25s" start="10/25s" duration="50/25s" srcEnable="video" enabled="0" tcFormat="NDF">
              <asset-clip lane="1" ref="r2" name="${name}" offset="20/25s" start="0/25s" duration="20/25s" srcEnable="video" enabled="0"/>
              <asset-clip lane="-1" ref="r2" name="${name}" offset="10/25s" start="10/25s" duration="50/25s" srcEnable="audio" audioRole="dialogue"/>
              <marker start="35/25s" duration="1/25s" value="Marker"/>
            </asset-clip>
            <gap name="Gap" offset="100/25s" start="0s" duration="111/25s">
              <asset-clip lane="-3" ref="r3" name="Song" offset="20/25s" start="0/25s" duration="80/25s" audioRole="dialogue"/>
              <marker start="110/25s" duration="5/25s" value="End"/>
            </gap>
          </spine>
        </sequence>
      </project>
    </event>
  </library>
</fcpxml>
`.split('\n'));
});

test('what a hidden or muted track holds is off', () => {
  const { project, sequence } = film();
  Object.assign(sequence.videoTracks[0]!.clips[0]!, { enabled: true });
  sequence.audioTracks[2]!.muted = true;
  const states = () => [...writeFcpxml(project, sequence).matchAll(/<asset-clip .*?(enabled="0"|>)/g)].map(([, state]) => state === '>');
  expect(states()).toEqual([true, false, true, false]);
  sequence.videoTracks[0]!.hidden = true;
  expect(states()).toEqual([false, false, true, false]);
});

test('a file\'s own time begins at its timecode, and so do places in it', () => {
  const { project, sequence } = film();
  project.items.take!.media = { ...media, startTimecode: '01:00:00:00' };
  sequence.markers = [createMarker({ start: 75 })];
  const text = writeFcpxml(project, sequence);
  expect(text).toMatch(/<asset id="r2" .* start="90000\/25s"/);
  expect([...text.matchAll(/<asset-clip .*ref="r2".* offset="(\d+)\/25s" start="(\d+)\/25s"/g)].map(([, ...times]) => times.map(Number)))
    .toEqual([[50, 90_010], [90_020, 90_000], [90_010, 90_010]]);
  expect(text).toContain('<marker start="90035/25s"');
});

test.each<[file: Rational, film: Rational]>([
  [rational(24), rational(25)], [rational(24_000, 1001), rational(25)], [rational(25), rational(30_000, 1001)], [rational(60), rational(25)],
])('clips of files at %o begin with the pictures that are seen here at %o, and what hangs on them stays in its place', (frameRate, timebase) => {
  const cut = Array.from({ length: 40 }, (_, i) => testClip(i * 5, i * 5 + 5, { itemId: 'take', inPoint: 100 + i }));
  const context = testTimeline({ V1: cut, V2: cut.map((clip) => ({ ...clip, id: `${clip.id} above`, start: clip.start + 2, duration: 2 })) });
  context.sequence.settings.timebase = timebase;
  addTestItem(context, { id: 'take', media: { ...media, video: { ...video, frameRate }, startTimecode: '01:00:00:13' } });
  const text = writeFcpxml(context.project, context.sequence);
  const seconds = (line: string, name: string) => rational(...new RegExp(` ${name}="(\\d+)/(\\d+)s"`).exec(line)!.slice(1).map(Number) as [number, number]);
  const between = (from: Rational, to: Rational, rate: Rational) =>
    (to.num * from.den - from.num * to.den) * rate.num / (to.den * from.den * rate.den);
  const first = seconds(text.match(/<asset .*/)![0], 'start');
  expect(between(rational(0), first, frameRate)).toBe(3600 * Math.round(frameRate.num / frameRate.den) + 13);
  const clips = text.match(/<asset-clip .*/g)!;
  // Other programs show the picture that has begun at an instant.
  expect(clips.map((clip) => Math.floor(between(first, seconds(clip, 'start'), frameRate))))
    .toEqual(cut.flatMap((clip) => Array<number>(2).fill(itemFrameAt(sourceMoment(clip, momentOf(clip.start)), timebase, frameRate).frame)));
  for (let i = 0; i < clips.length; i += 2) expect(between(seconds(clips[i]!, 'start'), seconds(clips[i + 1]!, 'offset'), timebase)).toBe(2);
});

test('a photo is as long as any clip of it', () => {
  const { project, sequence } = film();
  project.items.take!.media = { ...media, path: '/films/dune.png', audio: [], still: true, durationSeconds: 5 };
  sequence.videoTracks[1]!.clips = [testClip(0, 25 * 600, { itemId: 'take' })];
  const [, length] = /<asset id="r2".* duration="(\d+)\/25s"/.exec(writeFcpxml(project, sequence))!;
  expect(Number(length)).toBeGreaterThan(25 * 600);
});

test.each([rational(30_000, 1001), rational(2997, 100)])('times are fractions at NTSC rates, and sound rates that the format lacks stay away: %o', (timebase) => {
  const { project, sequence } = film();
  Object.assign(sequence.settings, { timebase, audioSampleRate: 22_050 });
  const text = writeFcpxml(project, sequence);
  expect(text).toContain('name="FFVideoFormat1080p30" frameDuration="1001/30000s"');
  expect(text).toContain('<sequence format="r1" duration="200200/30000s" tcStart="0s" tcFormat="DF" audioLayout="stereo">');
});

import type { ExportJob } from '../../../../src/core/export/exportJob';
import type { FileStretch, HostRequest, HostResponse } from '../../../../src/core/host/renderRequest';
import { faultIn } from '../../../bridge/faults';
import { hostAccess } from '../../../bridge/host';
import { invokeMain, listenMain } from '../../../bridge/invoke';
import { upload } from '../../../media/export/upload';
import type { HostApi, RequestOf } from './hostApi';

/** The main process, as the advanced editor sees it. */
export const host = hostAccess<HostApi>();

/** Asks the host service of that name. The main process takes the arguments as one list. */
const invokeHost = (name: string, ...args: unknown[]): Promise<unknown> => invokeMain(`sx:${name}`, args);

/** Members that hand their arguments to the service of the same name and answer what it answers. */
function services<Group extends keyof HostApi, Name extends keyof HostApi[Group] & string>(group: Group, ...names: Name[]) {
  const members = names.map((name) => [name, (...args: unknown[]) => invokeHost(`${group}.${name}`, ...args)] as const);
  return Object.fromEntries(members) as unknown as Pick<HostApi[Group], Name>;
}

/** Members that hand their arguments to the service of the same name, for callers that want no answer. */
function orders<Group extends keyof HostApi, Name extends keyof HostApi[Group] & string>(group: Group, ...names: Name[]) {
  const members = names.map((name) => [name, (...args: unknown[]) => {
    void invokeHost(`${group}.${name}`, ...args).catch(faultIn(`${group}.${name}`));
  }] as const);
  return Object.fromEntries(members) as unknown as Pick<HostApi[Group], Name>;
}

/** Those who listen for one kind of event, in the order in which they came. */
class Listeners<Event> {
  private readonly all = new Set<(event: Event) => void>();

  readonly add = (listener: (event: Event) => void) => {
    this.all.add(listener);
    return () => { this.all.delete(listener); };
  };

  tell(event: Event): void {
    for (const listener of Array.from(this.all)) listener(event);
  }
}

function respondToHost(requestId: string, value: HostResponse['value'], error?: string): void {
  const response: HostResponse = { requestId, value, error };
  void invokeMain('sx:respond', response).catch(faultIn('sx:respond'));
}

/** Answers a request for pictures, titles or sound. Bytes travel on a road of their own. */
function sendToHost(requestId: string, content: Parameters<typeof upload>[1] | FileStretch | null, error?: string): void {
  if (content && !('frames' in content)) upload(requestId, content);
  else respondToHost(requestId, content, error);
}

/** Builds the host services. Called once in the life of the page, whose events it follows from then on. */
export function createHostAdapter(): HostApi {
  const requests = {
    frame: new Listeners<RequestOf<'frame'>>(), audio: new Listeners<RequestOf<'audio'>>(), titles: new Listeners<RequestOf<'titles'>>(),
    captions: new Listeners<RequestOf<'captions'>>(), lut: new Listeners<RequestOf<'lut'>>(),
  };
  const progress = new Listeners<ExportJob[]>();
  const closing = new Listeners<void>();
  listenMain<HostRequest>('progress:sx-request', (request) => (
    (requests as Partial<Record<string, Listeners<HostRequest>>>)[request.kind]?.tell(request)
  ));
  listenMain<ExportJob[]>('progress:sx-exports', (jobs) => progress.tell(jobs));
  return {
    info: () => invokeHost('info') as ReturnType<HostApi['info']>,
    dialog: services('dialog', 'open', 'save', 'message'),
    project: services('project', 'read', 'write', 'autosave', 'backup', 'listAutosaves', 'recents', 'setRecents'),
    prefs: services('prefs', 'load', 'save', 'reset'),
    shortcuts: services('shortcuts', 'load', 'save'),
    media: services(
      'media', 'probe', 'decodeFrame', 'decodeStill', 'decodeAudio', 'waveform', 'thumbnail', 'exportStill', 'transcode', 'releaseDecoders',
      'readFile', 'writeFile', 'appendFile', 'copyFile', 'deleteFile', 'makeDirectory', 'exists', 'stamp', 'listDirectory', 'homeDirectory', 'fonts',
    ),
    exports: {
      ...services('exports', 'expect', 'start', 'cancel', 'list', 'clearFinished'),
      onProgress: progress.add,
      onFrameRequest: requests.frame.add,
      onAudioRequest: requests.audio.add,
      onTitlesRequest: requests.titles.add,
      onCaptionsRequest: requests.captions.add,
      onLutRequest: requests.lut.add,
      provideFrame: sendToHost,
      provideAudio: sendToHost,
      provideTitles: sendToHost,
      provideCaptions: respondToHost,
      provideLut: respondToHost,
    },
    window: {
      ...services('window', 'isFullScreen'),
      ...orders('window', 'minimize', 'maximize', 'setFullScreen', 'setTitle', 'setDocumentEdited', 'allowClose'),
      close: () => closing.tell(),
      onBeforeClose: closing.add,
    },
    shell: { ...services('shell', 'openPath', 'openExternal'), ...orders('shell', 'showItemInFolder') },
  };
}

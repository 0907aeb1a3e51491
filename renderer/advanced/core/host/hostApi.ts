import type { ExportJob, ExportJobRequest } from '../../../../src/core/export/exportJob';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { DirectoryEntry } from '../../../../src/core/host/directoryEntry';
import type { HostInfo } from '../../../../src/core/host/hostInfo';
import type { FileStretch, HostRequest } from '../../../../src/core/host/renderRequest';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { Preferences } from '../../../../src/core/project/preferences';
import type { Rational } from '../../../../src/core/time/rational';
import type { MixedFrame } from '../../../media/export/mixPlanes';
import type { RecentEntry } from '../../../model/housekeeping/recentProjects';
import type { KeyboardLayout } from '../../../../src/core/project/keyboardLayout';

export interface FileFilter {
  name: string;
  /** Without points; `*` means every file. */
  extensions: readonly string[];
}

interface FileDialogOptions {
  title?: string;
  /** A folder or file to start from. */
  defaultPath?: string;
  filters?: readonly FileFilter[];
}

interface MessageOptions {
  type?: 'info' | 'question' | 'warning' | 'error';
  message: string;
  detail?: string;
  /** "OK" alone without them. */
  buttons?: readonly string[];
  /** Index of the button that Enter presses; 0 without it. */
  defaultId?: number;
}

/** A picture of a file, in pixels of the wanted size. */
export interface FrameRequest {
  path: string;
  width: number;
  height: number;
  /** At which `frame` counts, from the file's start. */
  frameRate: Rational;
  frame: number;
}

export interface WaveformPeaks {
  /** Two for each span: the lowest sample, then the highest. */
  peaks: Float32Array;
  bucketsPerSecond: number;
  durationSeconds: number;
}

/** What becomes of a file that has the name already: it is replaced or, with `beside`, the new one gets a number. */
interface FilePlace {
  beside?: boolean;
}

type Listener<Event> = (event: Event) => void;
/** Answers the end of the subscription. */
type Subscribe<Event> = (listener: Listener<Event>) => () => void;
export type RequestOf<Kind extends HostRequest['kind']> = Extract<HostRequest, { kind: Kind }>;
type Provide<Value> = (requestId: string, value: Value | null, error?: string) => void;

/** What the advanced editor asks of the main process, which checks every argument. Paths are absolute. */
export interface HostApi {
  info(): Promise<HostInfo>;
  dialog: {
    /** The chosen paths, none when cancelled. */
    open(options: FileDialogOptions & { directory?: boolean; multi?: boolean }): Promise<string[]>;
    /** The chosen path, or null. Overwriting was agreed to. */
    save(options: FileDialogOptions): Promise<string | null>;
    /** Index of the pressed button; of the last one when the question was closed. */
    message(options: MessageOptions): Promise<number>;
  };
  project: {
    read(path: string): Promise<string>;
    /** Writes a project's text that is no save of the open one, such as a copy. */
    write(path: string, contents: string): Promise<void>;
    /** Keeps a copy beside the older ones of that project's name; answers its path. */
    autosave(name: string, contents: string, maximumVersions: number): Promise<string>;
    /** Keeps a copy beside a project's file: of the given text, else of what the file holds. Answers its path. */
    backup(path: string, maximumVersions: number, contents?: string): Promise<string>;
    /** Newest first. */
    listAutosaves(name: string): Promise<string[]>;
    recents(): Promise<RecentEntry[]>;
    setRecents(list: readonly RecentEntry[]): Promise<void>;
  };
  prefs: {
    load(): Promise<Preferences>;
    save(preferences: Preferences): Promise<void>;
    reset(): Promise<Preferences>;
  };
  shortcuts: {
    /** Null when none are stored. */
    load(): Promise<KeyboardLayout | null>;
    save(layout: KeyboardLayout): Promise<void>;
  };
  media: {
    probe(path: string): Promise<MediaInfo>;
    /** RGBA bytes, as of `decodeStill`. */
    decodeFrame(request: FrameRequest): Promise<Uint8Array>;
    decodeStill(path: string, seconds: number, width: number, height: number): Promise<Uint8Array>;
    /** One list of samples a channel. `start` and `duration` in seconds. */
    decodeAudio(
      path: string, start: number, duration: number, sampleRate: number, channels: number, speed?: number, maintainPitch?: boolean,
    ): Promise<Float32Array[]>;
    waveform(path: string): Promise<WaveformPeaks>;
    /** The path of a small picture. */
    thumbnail(path: string, seconds: number, width?: number): Promise<string>;
    exportStill(path: string, seconds: number, output: string, width?: number): Promise<string>;
    /** Answers the path of the new file, which is there once it is whole. `channels`: those that a file of sound alone is to have. */
    transcode(
      input: string, output: string, settings: Partial<ExportSettings>, trim?: { startSeconds: number; durationSeconds: number },
      options?: FilePlace & { channels?: readonly number[] },
    ): Promise<string>;
    releaseDecoders(): Promise<void>;
    /** Fails for a file of more than `largest` bytes. */
    readFile(path: string, largest?: number): Promise<Uint8Array<ArrayBuffer>>;
    writeFile(path: string, data: string | Uint8Array): Promise<void>;
    appendFile(path: string, data: Uint8Array): Promise<void>;
    /** Files of any size. Answers the copy's path. */
    copyFile(source: string, output: string, place?: FilePlace): Promise<string>;
    /** Whether it is gone. */
    deleteFile(path: string): Promise<boolean>;
    makeDirectory(path: string): Promise<void>;
    exists(path: string): Promise<boolean>;
    /** Letters and figures for a file as it is now: once it is changed or moved, it has others. */
    stamp(path: string): Promise<string>;
    listDirectory(path: string): Promise<DirectoryEntry[]>;
    homeDirectory(): Promise<string>;
    fonts(): Promise<string[]>;
  };
  exports: {
    /** The next film will begin with this file: it is looked into while the person still chooses. */
    expect(path: string): Promise<void>;
    start(request: ExportJobRequest): Promise<void>;
    cancel(id: string): Promise<void>;
    list(): Promise<ExportJob[]>;
    clearFinished(): Promise<void>;
    onProgress: Subscribe<ExportJob[]>;
    onFrameRequest: Subscribe<RequestOf<'frame'>>;
    onAudioRequest: Subscribe<RequestOf<'audio'>>;
    onTitlesRequest: Subscribe<RequestOf<'titles'>>;
    onCaptionsRequest: Subscribe<RequestOf<'captions'>>;
    onLutRequest: Subscribe<RequestOf<'lut'>>;
    /** Frames are given away. */
    provideFrame: Provide<Uint8Array<ArrayBuffer> | MixedFrame | FileStretch>;
    provideAudio: Provide<Uint8Array<ArrayBuffer>>;
    provideTitles: Provide<Uint8Array<ArrayBuffer>>;
    provideCaptions: Provide<string>;
    provideLut: Provide<string>;
  };
  window: {
    minimize(): void;
    /** Maximizes the window, or gives it its size back. */
    maximize(): void;
    setFullScreen(on: boolean): void;
    isFullScreen(): Promise<boolean>;
    setTitle(title: string): void;
    setDocumentEdited(edited: boolean): void;
    /** Runs the before-close handlers, all at once. */
    close(): void;
    /** Closes the window without another question. */
    allowClose(): void;
    onBeforeClose: Subscribe<void>;
  };
  shell: {
    /** The system's error text, empty when it opened. */
    openPath(path: string): Promise<string>;
    showItemInFolder(path: string): void;
    /** Opens an https address in the browser; ignores any other. */
    openExternal(address: string): Promise<void>;
  };
}

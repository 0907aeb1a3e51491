interface RenderRequest {
  requestId: string;
  jobId: string;
}

export interface FrameRenderRequest extends RenderRequest {
  kind: 'frame';
  /** Of the sequence. */
  frame: number;
}

/** Asks for the next bytes of a WAV file with the mixed sound of the export. */
export interface AudioRenderRequest extends RenderRequest {
  kind: 'audio';
}

/** Asks for the titles and captions of a frame, one behind the other. */
export interface TitleRenderRequest extends RenderRequest {
  kind: 'titles';
  /** Of the sequence. */
  frame: number;
}

export interface FileRenderRequest<Kind extends 'captions' | 'lut'> extends RenderRequest {
  kind: Kind;
  /** The file to write. */
  path: string;
}

/** Asks the window, during an export of the main process, for a piece that only the window can make. */
export type HostRequest = FrameRenderRequest | AudioRenderRequest | TitleRenderRequest | FileRenderRequest<'captions'> | FileRenderRequest<'lut'>;

/** Of the socket for bytes: a name, the bytes in pieces, an empty text, and so on. */
export const UPLOAD_PATH = '/upload';

/** Pictures of a file that some frames of a film show, one after the other. */
export interface FilePictures {
  path: string;
  /** The first one, counted at the film's rate from the file's beginning. */
  start: number;
  /** How many there are: the last one stands until the end. Absent: one for each frame. */
  count?: number;
  /** Frames for which the first one stands, before the second comes. */
  wait?: number;
}

/** Pictures of a film that are put together from those of files. They needn't be sent. */
export interface FileStretch extends FilePictures {
  frames: number;
  /** Pictures that are still sent before them: whoever reads the file opens it meanwhile. */
  after?: number;
  /** Those that dissolve in, and their share in each frame, from 0 to 1. */
  incoming?: FilePictures & { shares: readonly number[] };
  /** What lies over them looks as it does at this frame of the sequence, but for its opacities from 0 to 1: a list for each frame. */
  titles?: { like: number; opacities: readonly (readonly number[])[] };
}

export interface HostResponse {
  requestId: string;
  /**
   * The path of the file that was written, or what stands for the next pictures; null where there is nothing or no more. Bytes are
   * uploaded under the request's name.
   */
  value: string | FileStretch | null;
  error?: string;
}

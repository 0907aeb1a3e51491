import { afterAwake } from '../../../../packages/app-core/awake';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Pieces, Uploads } from '../../../../packages/app-core/pages/uploads';
import type { FilePictures, FileStretch, HostRequest, HostResponse } from '../../../core/host/renderRequest';
import { fieldsOf, isAbsolutePath, textOf } from '../../services/checks';

type Without<Request, Fields extends keyof HostRequest> = Request extends HostRequest ? Omit<Request, Fields> : never;
/** What a job asks for. */
export type RenderRequest = Without<HostRequest, 'requestId' | 'jobId'>;
type Answer = HostResponse['value'] | Pieces;

export const isWhole = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
const isShare = (value: unknown): value is number => typeof value === 'number' && value >= 0 && value <= 1;

function picturesIn(value: unknown): FilePictures | null {
  const { path, start, count, wait = 0 } = fieldsOf(value);
  return isAbsolutePath(path) && isWhole(start) && isWhole(count ?? 1) && isWhole(wait) ? { path, start, wait, ...isWhole(count) && { count } } : null;
}

/** Nothing for whatever else the window may answer. */
function stretchIn(value: unknown): FileStretch | null {
  const { frames, after = 0, incoming, titles } = fieldsOf(value);
  const pictures = picturesIn(value);
  if (!pictures || !isWhole(frames) || !isWhole(after)) return null;
  const stretch: FileStretch = { ...pictures, frames, after };
  if (incoming !== undefined) {
    const { shares } = fieldsOf(incoming);
    const above = picturesIn(incoming);
    if (!above || !Array.isArray(shares) || shares.length !== frames || !shares.every(isShare)) return null;
    stretch.incoming = { ...above, shares };
  }
  if (titles !== undefined) {
    const { like, opacities } = fieldsOf(titles);
    const areShares = (list: unknown): list is number[] => Array.isArray(list) && list.every(isShare);
    if (!isWhole(like) || !Array.isArray(opacities) || opacities.length !== frames || !opacities.every(areShares)) return null;
    stretch.titles = { like, opacities };
  }
  return stretch;
}

/** Asks the window for the pieces of an export that only it can make. Answers may come in any order. */
export class RenderRequests {
  private last = 0;
  private readonly waiting = new Map<string, { resolve(value: Answer): void; reject(error: Error): void }>();

  constructor(private readonly send: (request: HostRequest) => void, private readonly uploads: Uploads) {}

  /**
   * Answers a text, nothing, a stretch of a file, or bytes. Fails with the window's reason, when it takes too long, or once the
   * signal says that nobody wants it any more.
   */
  async ask(request: RenderRequest & { jobId: string }, timeoutMs: number, signal: AbortSignal): Promise<Answer> {
    signal.throwIfAborted();
    const requestId = `r${++this.last}`;
    let stopWaiting = () => {};
    let giveUp = () => {};
    let forget = () => {};
    try {
      return await new Promise<Answer>((resolve, reject) => {
        stopWaiting = afterAwake(timeoutMs, () => reject(new Error(t('the window did not answer in time'))));
        giveUp = () => reject(signal.reason as Error);
        signal.addEventListener('abort', giveUp);
        this.waiting.set(requestId, { resolve, reject });
        forget = this.uploads.expect(requestId, { take: resolve, fail: reject });
        this.send({ ...request, requestId } as HostRequest);
      });
    } finally {
      stopWaiting();
      signal.removeEventListener('abort', giveUp);
      this.waiting.delete(requestId);
      forget();
    }
  }

  /** Takes the window's answer. One that nobody waits for changes nothing. */
  readonly respond = (payload: unknown): void => {
    const { requestId, value, error } = fieldsOf(payload);
    const waiting = this.waiting.get(textOf(requestId));
    if (typeof error === 'string') waiting?.reject(new Error(error));
    else waiting?.resolve(typeof value === 'string' ? value : stretchIn(value));
  };
}

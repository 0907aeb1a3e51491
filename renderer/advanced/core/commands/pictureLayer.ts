import type { GraphicLayer } from '../../../../src/core/model/graphics';
import { t } from '../../../../packages/app-core/i18n/translator';
import { baseName, openMediaUrl } from '../../../bridge/files';
import { decodePhoto } from '../../../media/reading/photo';
import { createLayer } from '../../../model/titles/graphic';

/** What titles take, for dialogs. */
export const PICTURE_FILES = { name: t('Images'), extensions: ['png', 'jpg', 'jpeg', 'tif', 'svg'] };

/** Of the frame. */
const USUAL_WIDTH = 0.3;

/** A layer that shows a file's picture in its own proportions. Fails, with the reason, for a file that holds none. */
export async function pictureLayer(path: string, frame: { width: number; height: number }): Promise<GraphicLayer> {
  const { image: picture } = await openMediaUrl(path).then((url) => decodePhoto(url))
    .catch(() => { throw new Error(t('{file} holds no picture that can be read. It may be damaged, or of another kind.', { file: baseName(path) })); });
  const { width, height } = picture;
  picture.close();
  return createLayer('file', {
    name: baseName(path), filePath: path, size: [USUAL_WIDTH, USUAL_WIDTH * (frame.width / frame.height) * (height / width)],
  });
}

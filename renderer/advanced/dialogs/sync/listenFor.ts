import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import type { WorkPlace } from '../../core/commands/laterWork';
import { toast } from '../../core/store/notices';
import type { AudioSyncResult } from './syncByAudio';

/** Waits for a comparison of sounds and tells what is doubtful about it. Nothing, which is told too, where none was possible. */
export async function listenFor(
  place: WorkPlace, comparison: Promise<AudioSyncResult>, weakMatch: (names: string) => string,
): Promise<AudioSyncResult['offsets'] | undefined> {
  try {
    const { offsets, weak } = await comparison;
    if (!place.isOpen()) toast('info', t('The project was closed before its sounds were compared.'));
    else if (weak.length > 0) toast('warning', weakMatch(weak.join(', ')));
    return place.isOpen() ? offsets : undefined;
  } catch (error) {
    toast('error', t('Could not sync by audio.'), hostErrorMessage(error));
    return undefined;
  }
}

import type { Port } from '../../audio/mix/portCalls';
import { PortCalls } from '../../audio/mix/portCalls';
import type { SoundQuestion } from './soundFile';
import { answerSound } from './soundFile';

// The types know the page's global scope only; a worker's own is a port to the page.
new PortCalls<never, SoundQuestion>(self as unknown as Port, answerSound);

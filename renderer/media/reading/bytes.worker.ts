import type { Port } from '../../audio/mix/portCalls';
import { PortCalls } from '../../audio/mix/portCalls';
import type { BytesQuestion } from './fileBytes';
import { fetchBytes } from './fileBytes';

// The types know the page's global scope only; a worker's own is a port to the page.
new PortCalls<never, BytesQuestion, Uint8Array>(self as unknown as Port, async (question) => [await fetchBytes(question)]);

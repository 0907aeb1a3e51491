import { serveMixes } from './mixRenderer';
import type { Port } from './portCalls';

// The types know the page's global scope only; a worker's own is a port to the page.
serveMixes(self as unknown as Port);

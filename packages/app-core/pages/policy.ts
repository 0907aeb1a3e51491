const text = (directives: Readonly<Record<string, string>>) =>
  Object.entries(directives).map(([name, sources]) => `${name} ${sources}`).join('; ');

/** Content security policy of every page. */
export const CSP = text({
  'default-src': "'self'",
  'script-src': "'self'",
  'style-src': "'self' 'unsafe-inline'",
  'img-src': "'self' data: blob:",
  'media-src': "'self' blob:",
  'font-src': "'self'",
  'connect-src': "'self'",
  'object-src': "'none'",
  'base-uri': "'none'",
  'frame-ancestors': "'none'",
  'form-action': "'none'",
});

/** Of workers that run WebAssembly, which pages may not. */
const WASM_WORKER_CSP = text({
  'default-src': "'self'",
  'script-src': "'self' 'wasm-unsafe-eval'",
  'worker-src': "'self' blob:",
  'object-src': "'none'",
  'base-uri': "'none'",
});

/** A worker asks for WebAssembly by its source's name, such as `encodeAac.wasm-worker.ts`. */
const WASM_WORKER = /\.wasm-worker[^/]*\.js$/;

export const policyOf = (path: string): string => (WASM_WORKER.test(path) ? WASM_WORKER_CSP : CSP);

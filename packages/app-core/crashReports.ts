import type { CrashReporter } from '../desktop-shell/crashReporter';

export interface CrashReportOptions {
  product: string;
  version: string;
  company: string;
  upload: boolean;
  submitURL: string | null;
  /** Whether an uncaught error of the main process leaves the program running. */
  goesOn: () => boolean;
}

/** Starts the crash reporter: dumps always stay on this computer, and leave it only while `upload` is on. */
export function configureCrashReports(reporter: CrashReporter, { product, version, company, upload, submitURL, goesOn }: CrashReportOptions): void {
  reporter.start({
    productName: `Movri-${product}`, companyName: company, submitURL, uploadToServer: upload, goesOn, extra: { product, version },
  });
}

/** Switches uploading for the rest of the run. */
export function setCrashUpload(reporter: CrashReporter, upload: boolean): void {
  reporter.setUploadToServer(upload);
}

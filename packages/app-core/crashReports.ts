import type { CrashReporter } from '../desktop-shell/crashReporter';

export interface CrashReportOptions {
  product: string;
  version: string;
  company: string;
  upload: boolean;
  submitURL: string | null;
}

/** Starts the crash reporter: dumps always stay on this computer, and leave it only while `upload` is on. */
export function configureCrashReports(reporter: CrashReporter, { product, version, company, upload, submitURL }: CrashReportOptions): void {
  reporter.start({
    productName: `Movri-${product}`, companyName: company, submitURL, uploadToServer: upload, extra: { product, version },
  });
}

/** Switches uploading for the rest of the run. */
export function setCrashUpload(reporter: CrashReporter, upload: boolean): void {
  reporter.setUploadToServer(upload);
}

import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { youtubeChapters } from '../../model/simple/chapters';
import { Button } from '../../ui';

/** The film's chapters for the description of an uploaded video, or what it takes to have some. */
export function ChaptersRow({ project }: { project: Project }) {
  const [copied, setCopied] = useState(false);
  const chapters = youtubeChapters(project);
  if ('error' in chapters) return <p className="mv-hint">{t('YouTube chapters: {why}', { why: chapters.error })}</p>;
  const copy = () => void navigator.clipboard.writeText(chapters.text).then(() => setCopied(true)).catch(() => undefined);
  return (
    <div className="mv-row">
      <span>
        {chapters.from === 'titles'
          ? t('{n} YouTube chapters from your titles', { n: chapters.count }) : t('{n} YouTube chapters from your markers', { n: chapters.count })}
      </span>
      <Button size="sm" onClick={copy}>{copied ? t('Copied') : t('Copy for the description')}</Button>
    </div>
  );
}

import { useEffect, useRef } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { isMain, roleOf } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { Button, Group } from '../../ui';
import { freezeAtPlayhead, putOnTop } from '../editing/commands';
import { hasRemovedBackground } from '../tools/removeBackground';
import { RemoveBackgroundBox } from '../tools/RemoveBackgroundBox';
import { isStabilised } from '../tools/stabiliseClip';
import { StabiliseBox } from '../tools/StabiliseBox';
import { showsFile } from '../tools/toolClip';
import type { TabProps } from './clipEdits';
import { CropGroup } from './CropGroup';
import { FadeGroup } from './FadeGroup';
import { OverlayGroups } from './OverlayGroups';
import { PlaceGroup } from './PlaceGroup';
import { TurnGroup } from './TurnGroup';

/** How a picture lies in the frame, and what tools can do for it. */
export function EditTab({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  const role = roleOf(project, sequence, clip);
  const hasTools = showsFile(project, clip);
  const roleBefore = useRef(role);
  const pictureInPicture = useRef<HTMLElement>(null);
  useEffect(() => {
    // A clip that was just put on top hides the video: the next step is to make it smaller.
    if (roleBefore.current === 'video' && role === 'overlay') pictureInPicture.current?.scrollIntoView({ block: 'nearest' });
    roleBefore.current = role;
  }, [role]);
  return (
    <>
      <CropGroup project={project} clip={clip} />
      <TurnGroup project={project} clip={clip} />
      <PlaceGroup project={project} clip={clip} />
      {(role === 'video' || isStabilised(clip)) && hasTools && <StabiliseBox clip={clip} />}
      {role === 'overlay' && <OverlayGroups clip={clip} ref={pictureInPicture} />}
      {(role !== 'photo' || hasRemovedBackground(clip)) && hasTools && <RemoveBackgroundBox clip={clip} />}
      {role === 'video' && (
        <Group>
          <Button variant="ghost" icon="layers" onClick={() => putOnTop(clip)}>{t('Put on top of the video')}</Button>
        </Group>
      )}
      <FadeGroup clip={clip} longest={3} />
      {isMain(sequence, clip) && (
        <Group>
          <Button once variant="ghost" icon="clock" onClick={() => freezeAtPlayhead(clip)}>{t('Freeze the frame at the playhead for 3 s')}</Button>
        </Group>
      )}
    </>
  );
}

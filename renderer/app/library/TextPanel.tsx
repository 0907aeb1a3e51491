import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { addSticker } from '../../model/simple/titles/simpleSticker';
import { STICKERS } from '../../model/simple/titles/stickers';
import type { TextPreset } from '../../model/simple/titles/textPresets';
import { TEXT_STYLES } from '../../model/simple/titles/textPresets';
import { isFirstPress, PanelHeader, SegmentedControl } from '../../ui';
import { addGraphicAtPlayhead, addTitleAtPlayhead, editWords } from '../editing/commands';
import { setDragData } from '../editing/dragData';
import { SpeechCaptionsBox } from '../tools/SpeechCaptionsBox';
import { FilmPicture } from './FilmPicture';
import { StickerTile } from './StickerTile';
import { StyleTile } from './StyleTile';
import { TileList } from './TileList';

type Group = TextPreset['group'] | 'sticker';

const GROUPS: readonly { value: Group; label: string }[] = [
  { value: 'title', label: t('Titles') },
  { value: 'lower', label: t('Lower thirds') },
  { value: 'caption', label: t('Captions') },
  { value: 'sticker', label: t('Stickers') },
];

const tipOf = () => t('Add at the playhead');

const StickerPicker = () => (
  <TileList
    label={t('Stickers')} items={STICKERS} keyOf={({ id }) => id} tipOf={tipOf} small
    onPress={({ id }, event) => {
      if (isFirstPress(event)) addGraphicAtPlayhead(t('Add sticker'), (project, frame) => addSticker(project, id, frame));
    }}
  >
    {(sticker) => <StickerTile sticker={sticker} />}
  </TileList>
);

const StylePicker = ({ group }: { group: Group }) => (
  <FilmPicture>
    <TileList
      label={t('Text styles')} items={TEXT_STYLES.filter((style) => style.group === group)} keyOf={({ id }) => id} tipOf={tipOf}
      onPress={({ id }, event) => {
        if (isFirstPress(event)) addTitleAtPlayhead(id);
        else editWords();
      }}
      onDrag={({ id }, event) => setDragData(event, 'style', id)}
    >
      {(style) => <StyleTile style={style} />}
    </TileList>
  </FilmPicture>
);

/** Titles, captions and stickers. */
export function TextPanel() {
  const [group, setGroup] = useState<Group>('title');
  return (
    <>
      <PanelHeader title={t('Text')} />
      <SegmentedControl label={t('Show')} options={GROUPS} value={group} onChange={setGroup} />
      {group === 'sticker' && <StickerPicker />}
      {group === 'caption' && <div className="library-scroll"><SpeechCaptionsBox /><StylePicker group={group} /></div>}
      {(group === 'title' || group === 'lower') && <StylePicker key={group} group={group} />}
    </>
  );
}

/*
 * Lays out sample pages of the interface: functions such as Buttons and Values each return one
 * Part, a titled panel, and KIT_PAGES groups these into the pages that KitPage renders in columns.
 * Where a control should respond, useState in the same function holds its value, and some of these
 * values are shared, so one click can change several controls. Others get a fixed value and a
 * callback that does nothing, which keeps them in the state on show. The tests take their names
 * and screenshots from the keys of KIT_PAGES, so a new key there is checked as well.
 */
import { useState } from 'react';
import type { CSSProperties, ReactNode } from 'react';
import {
  Button, Card, CardText, Checkbox, ChoiceGroup, ColorField, EmptyState, FieldRow, Group, Icon, IconButton, InfoBar, ListBox, MenuButton,
  Meter, NavItem, NumberField, PanelGap, PanelHeader, ProgressBar, SearchField, Section, SectionLabel, SegmentedControl, SelectField,
  SettingRow, SettingsGroup, SliderRow, Spinner, Swatches, Tabs, TextArea, TextField, Tile, Toggle, ToggleRow, Toolbar,
} from './index';

/** Every component in its states, for the eye and for the checks. Its texts are examples and stay in English. */

function Part({ title, children }: { title: string; children: ReactNode }) {
  // The title is also the accessible name, by which the width test reports a panel. minmax(0, 1fr)
  // lets the column get narrower than its content; with a plain 1fr, one long text would widen the
  // column for everything in it.
  return (
    <section className="mv-panel" aria-label={title} style={{ paddingBottom: 12 }}>
      <PanelHeader title={title} />
      <div style={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 8, padding: '0 12px' }}>{children}</div>
    </section>
  );
}

/**
 * Wrapping lets a row of controls continue below once its texts get longer, instead of pushing out
 * of the panel.
 */
const line: CSSProperties = { display: 'flex', alignItems: 'center', gap: 8, flexWrap: 'wrap' };

/**
 * Five variants in four states each make twenty buttons: plain, with an icon, disabled and busy.
 * Below them come sizes and pressed states. The controls that show only an icon get a label, since
 * a button without a name is a fault to axe.
 */
function Buttons() {
  return (
    <Part title="Buttons">
      {(['primary', 'secondary', 'ghost', 'danger', 'link'] as const).map((variant) => (
        <div key={variant} style={line}>
          <Button variant={variant}>Save</Button>
          <Button variant={variant} icon="upload">Export</Button>
          <Button variant={variant} disabled>Save</Button>
          <Button variant={variant} busy icon="upload">Export</Button>
        </div>
      ))}
      <div style={line}>
        <Button size="sm">Find…</Button>
        <Button size="lg" variant="primary" icon="plus">Create project</Button>
        <Button variant="ghost" pressed icon="magnet">Snap on</Button>
        <IconButton icon="undo" label="Undo (Ctrl+Z)" />
        <IconButton icon="flip" label="Flip" pressed />
        <Spinner label="Loading" />
        <MenuButton label="More" items={[{ label: 'Save as…' }]} />
      </div>
    </Part>
  );
}

/**
 * Only "Name" is controlled, so its text comes back through onChange at each keystroke. Fields
 * with a defaultValue keep what is typed themselves, and "Folder" can do without onChange because
 * it is disabled. "New name" gets a hint and an error at once, to show how the two get on. Selects
 * with a hidden label are still given one, for screen readers.
 */
function Fields() {
  const [text, setText] = useState('Road trip, August');
  return (
    <Part title="Fields">
      <TextField label="Name" value={text} onChange={(event) => setText(event.target.value)} hint="Shown on the home screen." />
      <TextField label="New name" defaultValue="Lake house" hint="Not shown" error="A project called Lake house already exists in that folder." />
      <SearchField label="Search media" placeholder="Search media" />
      <TextArea label="Text" defaultValue={'Above the fjord\n12 August'} />
      <div style={line}>
        <SelectField label="Video shape" hideLabel options={[{ value: 'a', label: '16:9 Landscape' }, { value: 'b', label: '9:16 Vertical' }]} />
        <SelectField label="Preview quality" hideLabel quiet options={[{ value: 'a', label: 'Full' }]} />
        <SelectField label="Frozen" hideLabel disabled options={[{ value: 'a', label: 'Half' }]} />
      </div>
      <TextField label="Folder" disabled value="~/Videos" />
    </Part>
  );
}

/**
 * Value and label are the same text, so the state in Values can start with the plain word "Fill".
 */
const FIT = ['Fit with bars', 'Blurred bars', 'Fill'].map((label) => ({ value: label, label }));
/**
 * The second one is the colour that Values starts with, there written in small letters, so both
 * spellings meet in Swatches.
 */
const COLORS = ['#FFFFFF', '#F2C94C', '#141C3F', '#FF6B5B', '#000000'];

function Values() {
  const [fit, setFit] = useState('Fill');
  // Shared by three controls, one of them reversed. It starts with the pitch and "Waveforms" on
  // and "Play backwards" off; switching "Play backwards" on calls setOn(false), which switches the
  // other two off.
  const [on, setOn] = useState(true);
  // Held once for Swatches and ColorField, so a colour picked in one shows in the other.
  const [color, setColor] = useState('#f2c94c');
  // One object for three sliders: each commit copies the others and replaces its own number. Zoom
  // moved to 200 gives zoom 200, warmth 36, tint -38. Warmth and tint start on opposite sides of
  // 0, so a centred slider is seen filled both ways.
  const [values, setValues] = useState({ zoom: 135, warmth: 36, tint: -38 });
  // Zoom resets to 100, the middle sliders to 0 or not at all, as Tint has no reset. The formats
  // turn 135 into "135%" and 0.5 into "0.5 s". "Show" has a fixed value and ignores changes, so
  // "Photos" stays chosen beside a disabled option. A progress bar is shown with a number and with
  // null, for work whose progress is not known.
  return (
    <Part title="Values">
      <SegmentedControl label="In the frame" options={FIT} value={fit} onChange={setFit} />
      <SegmentedControl
        label="Show" value="c" onChange={() => undefined}
        options={[{ value: 'a', label: 'All' }, { value: 'b', label: 'Videos', disabled: true }, { value: 'c', label: 'Photos' }]}
      />
      <div>
        <ToggleRow label="Keep the voice pitch" checked={on} onChange={setOn} />
        <ToggleRow label="Play backwards" checked={!on} onChange={(next) => setOn(!next)} />
        <ToggleRow label="Remove the background" checked={false} disabled onChange={setOn} />
        <SliderRow
          label="Zoom" value={values.zoom} min={50} max={300} reset={100} format={(value) => `${value}%`}
          onCommit={(zoom) => setValues({ ...values, zoom })}
        />
        <SliderRow label="Warmth" center value={values.warmth} min={-100} max={100} reset={0} onCommit={(warmth) => setValues({ ...values, warmth })} />
        <SliderRow label="Tint" center value={values.tint} min={-100} max={100} onCommit={(tint) => setValues({ ...values, tint })} />
        <SliderRow label="Duration" value={0.5} min={0.2} max={3} step={0.1} disabled format={(value) => `${value.toFixed(1)} s`} onCommit={() => undefined} />
        <FieldRow label="Colour"><Swatches label="Colour" otherLabel="Other colour" colors={COLORS} value={color} onCommit={setColor} /></FieldRow>
        <FieldRow label="Any colour"><ColorField label="Any colour" value={color} onCommit={setColor} /></FieldRow>
      </div>
      <div style={line}>
        <Checkbox label="Waveforms" checked={on} onChange={setOn} />
        <Checkbox label="Markers" checked={false} onChange={setOn} />
        <Checkbox label="Locked" checked disabled onChange={setOn} />
      </div>
      <ProgressBar label="Exporting Road trip" value={0.42} />
      <ProgressBar label="Opening" value={null} size="lg" />
      <Meter label="Microphone level" value={0.95} danger />
    </Part>
  );
}

/**
 * The options carry nothing but a value; the function given to ChoiceGroup as its child draws the
 * tile from it.
 */
const LOOKS = ['None', 'Warm', 'Cool'].map((value) => ({ value }));
/**
 * ChoiceGroup chooses by value; name and use are extras that the drawing function in Choices reads
 * from the same option.
 */
const SHAPES = [
  { value: '16:9', name: '16:9 Landscape', use: 'YouTube, TV, computer' }, { value: '1:1', name: '1:1 Square', use: 'Posts on Instagram' },
];
/**
 * Ids count from 0 and names from 1: c1 is "Clip 2.mp4". Index 3 gets a long name in place of
 * "Clip 4.mp4", to show how a name that doesn't fit is cut. Four hundred items are far more than
 * the lists have room for, so both must scroll.
 */
const CLIPS = Array.from({ length: 400 }, (_, index) => ({ id: `c${index}`, name: index === 3 ? 'A walk along the ridge at dawn.mov' : `Clip ${index + 1}.mp4` }));

function Choices() {
  const [look, setLook] = useState('Warm');
  const [shape, setShape] = useState('16:9');
  const [clip, setClip] = useState('c1');
  // Both lists spread these properties and set the same clip, so a press in one moves the
  // selection in the other. The object is made anew at each render because isSelected has to see
  // the current clip.
  const list = { items: CLIPS, keyOf: (item: (typeof CLIPS)[0]) => item.id, isSelected: (item: (typeof CLIPS)[0]) => item.id === clip };
  // The fixed height of 180 keeps the long lists from stretching the page. In the audio list,
  // dir="auto" takes the direction of a file name from its own letters, so a Latin name reads
  // properly on a page that runs from right to left.
  return (
    <Part title="Choices and lists">
      <ChoiceGroup label="Look" className="mv-tiles" options={LOOKS} value={look} onChange={setLook}>
        {({ value }) => <Tile name={value}><Icon name="looks" /></Tile>}
      </ChoiceGroup>
      <ChoiceGroup label="Shape of the video" className="mv-cards" options={SHAPES} value={shape} onChange={setShape}>
        {({ name, use }) => <CardText icon="aspect" title={name} text={use} />}
      </ChoiceGroup>
      <Card icon="music" title="Beat montage" text="Your clips cut to the beat of a song." />
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 8, height: 180 }}>
        <ListBox label="Imported media" className="mv-list--tiles" columns={2} {...list} onPress={(item) => setClip(item.id)}>
          {(item) => <Tile name={item.name} badge="0:41" spoken=", 0:41, in the timeline" marked><Icon name="film" /></Tile>}
        </ListBox>
        <ListBox label="Audio" className="mv-list--rows" {...list} onPress={(item) => setClip(item.id)}>
          {(item) => <><Icon name="music" size={16} /><span className="mv-cut" dir="auto">{item.name}</span></>}
        </ListBox>
      </div>
    </Part>
  );
}

/**
 * The null between the tools is an entry of its own and has to survive the map in Bars. "as const"
 * keeps the icon names as literal types, where they would otherwise widen to string.
 */
const TOOLS = [
  { label: 'Split', icon: 'scissors', tip: 'Split at the playhead (S)', keys: 'S' }, { label: 'Delete', icon: 'trash', disabled: true },
  { label: 'Duplicate', icon: 'copy', keys: 'Ctrl+D' }, null, { label: 'Crop', icon: 'crop', pressed: true }, { label: 'Speed', icon: 'speed' },
] as const;

/**
 * Shows the same toolbar and tabs once for each width, so that one can compare what happens as
 * room gets short. The width is the key, so no width may come twice, and it is part of each label,
 * which keeps the accessible names of the copies apart.
 */
function Bars({ widths }: { widths: readonly number[] }) {
  // Shared by the tabs of every width: a tab chosen in one row becomes current in the others. Ids
  // are the labels themselves, so "Effects" finds its tab.
  const [tab, setTab] = useState('Effects');
  // PanelGap reports a new width, this state keeps it, and the panel on its left takes it; the one
  // on its right has flex 1 and fills what remains.
  const [width, setWidth] = useState(120);
  // The check for null comes before the spread: spreading null gives an empty object, which would
  // turn the separator into a tool with no label.
  const items = TOOLS.map((tool) => tool && { ...tool, run: () => undefined });
  return (
    <Part title="Bars, tabs and gaps">
      {widths.map((room) => (
        <div key={room} style={{ width: room, background: 'var(--mv-frame)' }}>
          <Toolbar
            label={`Timeline tools, ${room} wide`}
            items={[...items, 'space', { label: 'Zoom in', icon: 'zoom-in', wordless: true, keep: true, run: () => undefined }]}
          />
          <Tabs
            label={`Panels, ${room} wide`} current={tab} onSelect={setTab} onClose={() => undefined}
            tabs={['Project', 'Media Browser', 'Effects', 'Markers', 'History'].map((label) => ({ id: label, label }))}
          >
            <IconButton size="sm" icon="menu" label={`Panel menu, ${room} wide`} iconSize={14} />
          </Tabs>
        </div>
      ))}
      <InfoBar tone="danger" role="alert" actions={<Button size="sm">Find files…</Button>}>1 file is missing. It was moved or renamed.</InfoBar>
      <InfoBar tone="warning" actions={<Button size="sm">Prepare</Button>}>Lake.mkv uses a format the preview cannot play.</InfoBar>
      <InfoBar>This project was edited in Advanced mode.</InfoBar>
      <div style={{ display: 'flex', height: 40, background: 'var(--mv-frame)' }}>
        <div className="mv-panel" style={{ width, background: 'var(--mv-raised)' }} />
        <PanelGap label="Width of the library" direction="row" value={width} min={80} max={200} reset={120} onResize={setWidth} />
        <div className="mv-panel" style={{ flex: 1, background: 'var(--mv-raised)' }} />
      </div>
      <div style={{ display: 'flex', gap: 16 }}>
        <nav aria-label="Pages" style={{ display: 'grid', width: 160 }}>
          <NavItem icon="home" current>Projects</NavItem>
          <NavItem icon="upload">Exports</NavItem>
        </nav>
        <nav aria-label="Library" className="mv-rail" style={{ display: 'grid', width: 64 }}>
          <NavItem icon="film" current>Media</NavItem>
          <NavItem icon="transition">Transitions</NavItem>
        </nav>
      </div>
    </Part>
  );
}

/**
 * Holds no state, so its switch stays on. The switch repeats the title of its row as its label,
 * because that title stands outside the control. The table is plain markup: its look depends on
 * the class names alone, and aria-selected marks the chosen row.
 */
function Pages() {
  return (
    <Part title="Pages">
      <SettingsGroup title="Projects">
        <SettingRow title="Sound while scrubbing" description="Hear a short snippet when you drag the playhead." control={<Toggle label="Sound while scrubbing" checked onChange={() => undefined} />} />
        <SettingRow title="Project folder" description="~/Videos/Movri" control={<Button icon="folder-open">Change…</Button>} />
      </SettingsGroup>
      <SectionLabel>Recent projects</SectionLabel>
      <table className="mv-table" aria-label="Recent projects">
        <thead><tr><th><button type="button">Name<Icon name="chevron-down" size={14} /></button></th><th className="is-end">Length</th></tr></thead>
        <tbody>
          <tr aria-selected><td className="is-name">Road trip, August</td><td className="is-end">1:06</td></tr>
          <tr><td className="is-name">Boat at sunset</td><td className="is-end">0:24</td></tr>
        </tbody>
      </table>
      <EmptyState icon="film" title="Add videos, photos and music" text="Drag files here or anywhere in the window. Your originals are never changed.">
        <Button variant="primary">Import media…</Button>
      </EmptyState>
      <p className="mv-hint">Press <kbd className="mv-kbd">Ctrl+S</kbd> to save.</p>
    </Part>
  );
}

/**
 * The density is set around the Part, not inside it, so the header of the panel is within its
 * reach too. "Creative" is folded and switched off at once. The unit " dB" brings its own space,
 * while "%" has none.
 */
function Compact() {
  // Moves only "Temperature"; the other values here are fixed.
  const [amount, setAmount] = useState(14);
  return (
    <div data-density="compact">
      <Part title="Compact">
        <div>
          <Section title="Basic Correction" onEnable={() => undefined} onReset={() => undefined}>
            <SliderRow label="Temperature" center value={amount} min={-100} max={100} reset={0} field={{ precision: 1 }} onCommit={setAmount} />
            <SliderRow label="Saturation" value={112} min={0} max={200} field={{ precision: 0, unit: '%' }} onCommit={() => undefined} />
            <FieldRow label="Gain"><NumberField label="Gain" value={-6} min={-96} max={12} unit=" dB" onCommit={() => undefined} /></FieldRow>
            <FieldRow label="Input LUT"><SelectField label="Input LUT" hideLabel size="sm" options={[{ value: '', label: 'None' }]} /></FieldRow>
          </Section>
          <Section title="Creative" defaultOpen={false} enabled={false} onEnable={() => undefined}>Folded</Section>
        </div>
        <Group title="Adjust" actions={<Button variant="ghost" size="sm" icon="undo">Reset</Button>}>
          <Checkbox label="Waveforms" checked onChange={() => undefined} />
        </Group>
      </Part>
    </div>
  );
}

/**
 * For panels that are to share one column, since the grid of KitPage makes a column of each direct
 * child.
 */
const column: CSSProperties = { display: 'grid', gap: 8 };

/** Pages of 1280 × 720. */
export const KIT_PAGES = {
  controls: <><Buttons /><Fields /><Values /><Compact /></>,
  panels: <><Choices /><div style={column}><Bars widths={[290, 200]} /></div><Pages /></>,
};

/**
 * The children of the chosen fragment become the columns. Four of them in a main 1280 wide leave
 * 1280 - 16 of padding - 24 of gaps, so 310 each; three get 416. minmax(0, 1fr) holds them equal
 * even when a text is too long: the panel then overflows, which the width test can measure,
 * instead of its column growing. Aligned to the start, each panel keeps its own height.
 */
export function KitPage({ name }: { name: keyof typeof KIT_PAGES }) {
  return (
    <main style={{ display: 'grid', gridAutoFlow: 'column', gridAutoColumns: 'minmax(0, 1fr)', gap: 8, padding: 8, alignItems: 'start' }}>
      {KIT_PAGES[name]}
    </main>
  );
}

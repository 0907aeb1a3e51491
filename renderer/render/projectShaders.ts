/*
 * Collects the distinct shader texts for a project by building the shader of each video effect and
 * transition in every working colour space that its sequences use. Effects and transitions are not
 * matched to their own sequence, so the set may hold more than is drawn.
 */
import { effectDefinitionFor } from '../../src/core/catalogue/effectRegistry';
import { getTransition } from '../../src/core/catalogue/transitionRegistry';
import type { Project } from '../../src/core/model/project';
import { carriableOf } from '../model/frameGraph/layout';
import { videoEffectsOf } from './files/projectFiles';
import type { ShaderSpec } from './shaders/build';
import { buildEffectShader, buildTransitionShader, COPY_SHADER } from './shaders/build';
import { placedVariant } from './shaders/prelude';

/** Every shader text that a project's pictures may need. */
export function projectShaders(project: Project): Set<string> {
  const texts = new Set([COPY_SHADER, placedVariant(COPY_SHADER)]);
  const add = (spec: ShaderSpec | undefined) => {
    if (!spec) return;
    texts.add(spec.fragment);
    // A pointwise shader is added in two forms, as it is and as its placed variant.
    if (spec.pointwise) texts.add(placedVariant(spec.fragment));
  };
  const tracks = Object.values(project.sequences).flatMap(({ videoTracks }) => videoTracks);
  // Holds the effect objects themselves, so the lookup below matches by identity: a copy of an
  // instance would not be found and its extra shader would be left out.
  const carriable = new Set(tracks.flatMap(({ clips }) => clips.flatMap(({ effects }) => carriableOf(effects))));
  const spaces = new Set(Object.values(project.sequences).map(({ settings }) => settings.workingColorSpace));
  for (const space of spaces) {
    for (const instance of videoEffectsOf(project)) {
      const definition = effectDefinitionFor(instance);
      if (!definition || instance.effectId === 'opacity') continue;
      add(buildEffectShader(definition, instance, 0, space));
      if (carriable.has(instance)) add(buildEffectShader(definition, instance, 0, space, true));
    }
    for (const track of tracks) {
      for (const transition of track.transitions) {
        const definition = getTransition(transition.effectId);
        if (definition) add(buildTransitionShader(definition, transition, 0, 0, space));
      }
    }
  }
  return texts;
}

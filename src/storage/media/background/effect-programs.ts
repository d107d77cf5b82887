import { BLUR_DOWNSCALE, type BlurParams, createGaussianKernel } from './blur-kernel'

/** A shader that reads pictures at `place` and gives the pixel's `colour`. */
export type EffectProgram = { uniforms: string; code: string }

// Masks stand in the red channel: 1 is the room, 0 the person.

/**
 * Turns the model's answer, which is 1 for the person, and sharpens it a little. Beside somebody the model takes a pixel or
 * two of the room for them: without that edge the real room would stand sharply around them.
 */
export const NORMALIZE_MASK: EffectProgram = {
  uniforms: 'uniform sampler2D u_mask;',
  code: `
    float person = 1.0;
    vec2 edge = 1.5 / vec2(textureSize(u_mask, 0));
    for (int i = -1; i <= 1; i++) {
      for (int j = -1; j <= 1; j++) {
        vec2 offset = vec2(i, j) * (i * j == 0 ? 1.0 : 0.7) * edge;
        person = min(person, texture(u_mask, place + offset).r);
      }
    }
    float room = 1.0 - person;
    colour = vec4(clamp((room - 0.5) * 1.08 + 0.5, 0.0, 1.0), 0.0, 0.0, 1.0);`,
}

/** Smooths the mask, but not across its edges. */
export const BILATERAL_FILTER: EffectProgram = {
  uniforms: 'uniform sampler2D u_mask; uniform vec2 u_texSize;',
  code: `
    float middle = texture(u_mask, place).r;
    float sum = 0.0;
    float weights = 0.0;
    for (int i = -3; i <= 3; i++) {
      for (int j = -3; j <= 3; j++) {
        float value = texture(u_mask, place + vec2(i, j) / u_texSize).r;
        float weight = exp(-float(i * i + j * j) / 50.0) * exp(-abs(value - middle) / 2.0);
        sum += value * weight;
        weights += weight;
      }
    }
    colour = vec4(sum / weights, 0.0, 0.0, 1.0);`,
}

/** Calms the mask over time; where a whole region moves, it follows at once. */
export const EMA_MASK: EffectProgram = {
  uniforms: 'uniform sampler2D u_current; uniform sampler2D u_prev; uniform float u_alphaBase; uniform vec2 u_texSize;',
  code: `
    float current = texture(u_current, place).r;
    float previous = texture(u_prev, place).r;
    float change = 0.0;
    for (int i = -2; i <= 2; i++) {
      for (int j = -2; j <= 2; j++) {
        vec2 near = place + vec2(i, j) / u_texSize;
        change += abs(texture(u_current, near).r - texture(u_prev, near).r);
      }
    }
    float motion = smoothstep(0.12, 0.30, change / 25.0);
    float alpha = mix(u_alphaBase, max(u_alphaBase, 0.7), motion);
    colour = vec4(previous + (current - previous) * alpha, 0.0, 0.0, 1.0);`,
}

/** Draws a picture as it is; a scale above 1 enlarges it about its middle. */
export const COPY: EffectProgram = {
  uniforms: 'uniform sampler2D u_texture;',
  code: 'colour = texture(u_texture, place);',
}

/** Shrinks a picture so that a pixel is the mean of all that lies between two samples of the blur. */
export const createAverage = ({ blurSize }: BlurParams): EffectProgram => {
  const reads = Math.ceil((blurSize * BLUR_DOWNSCALE) / 2) // each takes two pixels
  return {
    uniforms: 'uniform sampler2D u_texture; uniform vec2 u_resolution;',
    code: `
      vec3 sum = vec3(0.0);
      for (int x = 0; x < ${reads}; x++) {
        for (int y = 0; y < ${reads}; y++) {
          vec2 offset = (vec2(x, y) + 0.5) / ${reads}.0 - 0.5;
          sum += texture(u_texture, place + offset / u_resolution).rgb;
        }
      }
      colour = vec4(sum / ${reads ** 2}.0, 1.0);`,
  }
}

/** One direction of the blur. */
export const createBlur = ({ kernelRadius, blurSize, sigma }: BlurParams): EffectProgram => {
  const kernel = Array.from(createGaussianKernel(kernelRadius, sigma), weight => weight.toFixed(8))
  return {
    uniforms: `
      uniform sampler2D u_texture; uniform vec2 u_resolution; uniform vec2 u_direction;
      const float KERNEL[${kernel.length}] = float[](${kernel.join()});`,
    code: `
      vec3 sum = texture(u_texture, place).rgb * KERNEL[0];
      vec2 along = u_direction * ${blurSize.toFixed(8)} / u_resolution;
      for (int i = 1; i <= ${kernelRadius}; i++) {
        vec2 offset = along * float(i);
        sum += (texture(u_texture, place + offset).rgb + texture(u_texture, place - offset).rgb) * KERNEL[i];
      }
      colour = vec4(sum, 1.0);`,
  }
}

/** Puts the person before the background, whose light falls on their edges. */
export const MIX: EffectProgram = {
  uniforms: 'uniform sampler2D u_background; uniform sampler2D u_foreground; uniform sampler2D u_mask;',
  code: `
    vec4 background = texture(u_background, place);
    float room = smoothstep(0.25, 0.55, texture(u_mask, place).r);
    vec3 person = texture(u_foreground, place).rgb + 0.05 * room * background.rgb;
    colour = mix(vec4(person, 1.0), background, room);`,
}

import { scaleLevelForDisplay } from '@renderer/lib/audio/level-scale'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import type { Milliseconds } from '@shared/time/durations'
import { useEffect, useRef } from 'react'

const FRAME_MS: Milliseconds = 50
/** How much of the way to a new level one frame goes. */
const EASE = 0.08
const SILENCE = 0.01

interface AuroraCanvasProps {
  /** Returns an RMS from 0 to 1. */
  readLevel(): number
}

/** Light along the top of the nearest positioned parent, which moves with the sound. Content above it must be positioned too. */
export function AuroraCanvas({ readLevel }: AuroraCanvasProps) {
  const glow = useRef<HTMLDivElement>(null)
  useEffect(() => (glow.current ? moveLight(glow.current, readLevel) : undefined), [readLevel])
  return (
    <div
      ref={glow}
      aria-hidden
      className="pointer-events-none absolute inset-x-0 top-0 h-40 bg-radial-[at_25%_0%] from-aur-live/12 to-70% to-transparent will-change-transform data-fallback:from-aur-live/20"
    />
  )
}

function moveLight(glow: HTMLElement, readLevel: () => number): () => void {
  // The browser stretches these few pixels.
  const size = { width: 96, height: 24, className: 'size-full text-aur-live' }
  const canvas = glow.appendChild(Object.assign(document.createElement('canvas'), size))
  // Null where the processor would have to draw: the recording needs that time.
  const gl = canvas.getContext('webgl2', { powerPreference: 'low-power', failIfMajorPerformanceCaveat: true })
  let stop: (() => void) | null = null
  try {
    if (gl) stop = followSound(createLight(gl), readLevel)
  } catch (error) {
    // Thrown from an effect, it would take the whole meeting off the screen.
    recordingBreadcrumb('aurora', { error: errorMessage(error) }, 'warning')
  }
  glow.toggleAttribute('data-fallback', !stop)
  return () => {
    stop?.()
    gl?.getExtension('WEBGL_lose_context')?.loseContext()
    canvas.remove()
  }
}

type DrawLight = (level: number, phase: number) => void

function followSound(draw: DrawLight, readLevel: () => number): () => void {
  const wantsLessMotion = matchMedia('(prefers-reduced-motion: reduce)')
  let level = 0
  let phase = 0
  const timer = setInterval(() => {
    if (document.hidden || wantsLessMotion.matches) return
    const next = level + (scaleLevelForDisplay(readLevel()) - level) * EASE
    if (Math.max(level, next) < SILENCE) return
    level = next
    phase += level / 10
    draw(level, phase)
  }, FRAME_MS)
  return () => clearInterval(timer)
}

const CORNERS = `#version 300 es
void main() { gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1); }`

const THREE_LIGHTS = `#version 300 es
precision mediump float;
uniform vec2 size;
uniform vec3 tint;
uniform float level, phase;
out vec4 colour;
void main() {
  vec2 at = gl_FragCoord.xy / size;
  float light = 0.0;
  for (float i = 0.0; i < 3.0; i++) {
    float x = 0.2 + 0.3 * i + 0.1 * sin(phase * (1.0 + 0.4 * i) + 2.0 * i);
    light += exp(-pow((at.x - x) / 0.16, 2.0)) * (0.7 + 0.3 * sin(phase + 4.0 * i));
  }
  float strength = 0.3 * level * light * pow(at.y, 3.0 - 1.5 * level);
  colour = vec4(tint * strength, strength);
}`

function createLight(gl: WebGL2RenderingContext): DrawLight {
  const canvas = gl.canvas as HTMLCanvasElement
  const program = gl.createProgram()
  for (const [type, source] of [
    [gl.VERTEX_SHADER, CORNERS],
    [gl.FRAGMENT_SHADER, THREE_LIGHTS],
  ] as const) {
    const shader = gl.createShader(type) as WebGLShader
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(gl.getProgramInfoLog(program) ?? '')
  // biome-ignore lint/correctness/useHookAtTopLevel: it is no hook
  gl.useProgram(program)
  const place = (name: string) => gl.getUniformLocation(program, name)
  const [tint, levelPlace, phasePlace] = [place('tint'), place('level'), place('phase')]
  gl.uniform2f(place('size'), canvas.width, canvas.height)
  return (level, phase) => {
    // The look may have changed.
    const [red = 0, green = 0, blue = 0] = getComputedStyle(canvas).color.match(/\d+/g)?.map(Number) ?? []
    gl.uniform3f(tint, red / 255, green / 255, blue / 255)
    gl.uniform1f(levelPlace, level)
    gl.uniform1f(phasePlace, phase)
    gl.drawArrays(gl.TRIANGLES, 0, 3)
  }
}

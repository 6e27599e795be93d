import { scaleLevelForDisplay } from '@renderer/lib/audio/level-scale'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Milliseconds } from '@shared/time/durations'
import { useEffect, useRef } from 'react'

const FRAME_MS: Milliseconds = 50
/** How much of the way to a new level one frame goes. */
const EASE = 0.2
const SILENCE = 0.01

interface AuroraCanvasProps {
  /** Returns an RMS from 0 to 1. */
  readLevel(): number
}

/** Light along the top of the nearest positioned parent, which moves with the sound. Content above it must be positioned too. */
export function AuroraCanvas({ readLevel }: AuroraCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const draw = canvas.current && createLight(canvas.current)
    return draw ? followSound(draw, readLevel) : undefined
  }, [readLevel])
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute inset-x-0 top-0 h-40 bg-radial-[at_25%_0%] from-acc2/12 to-70% to-transparent will-change-transform"
    >
      {/* The browser stretches these few pixels. */}
      <canvas ref={canvas} width={96} height={24} className="size-full text-acc2" />
    </div>
  )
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
  float strength = 0.35 * level * light * pow(at.y, 3.0 - 1.5 * level);
  colour = vec4(tint * strength, strength);
}`

/** Returns null where the processor would have to draw it: the recording needs that time. */
function createLight(canvas: HTMLCanvasElement): DrawLight | null {
  const gl = canvas.getContext('webgl2', { powerPreference: 'low-power', failIfMajorPerformanceCaveat: true })
  if (!gl) return null
  const program = gl.createProgram()
  for (const [type, source] of [
    [gl.VERTEX_SHADER, CORNERS],
    [gl.FRAGMENT_SHADER, THREE_LIGHTS],
  ] as const) {
    const shader = gl.createShader(type)
    if (!shader) return null
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    recordingBreadcrumb('aurora', { error: gl.getProgramInfoLog(program) }, 'warning')
    return null
  }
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

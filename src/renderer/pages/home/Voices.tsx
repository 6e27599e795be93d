/** Four people taking turns: the heights of each one's bars. */
const TURNS = [
  { fill: 'fill-voice-1', heights: [10, 22, 40, 56, 34, 18] },
  { fill: 'fill-voice-4', heights: [26, 46, 60, 38, 20, 12] },
  { fill: 'fill-voice-3', heights: [24, 44, 54, 32, 16] },
  { fill: 'fill-voice-2', heights: [28, 50, 36, 22, 40, 26, 14, 8] },
]

const BARS = TURNS.flatMap(({ fill, heights }) => heights.map((height) => ({ fill, height }))).map((bar, index) => ({
  ...bar,
  x: index * 7,
}))

export function Voices() {
  return (
    <svg aria-hidden viewBox="0 0 172 64" className="h-16 w-43 shrink-0 rtl:-scale-x-100">
      {BARS.map(({ fill, height, x }) => (
        <rect key={x} x={x} y={(64 - height) / 2} width={4} height={height} rx={2} className={fill} />
      ))}
    </svg>
  )
}

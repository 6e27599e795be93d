import { EngineCard } from './graphics/EngineCard'
import { GraphicsCard } from './graphics/GraphicsCard'
import { NvidiaAccelerationCard } from './graphics/NvidiaAccelerationCard'

/** How this computer runs the engines. Nobody needs it for everyday use. */
export function Advanced() {
  return (
    <>
      <EngineCard />
      <GraphicsCard />
      <NvidiaAccelerationCard />
    </>
  )
}

import { TranscriptionEngineCard } from '../models/TranscriptionEngineCard'
import { LiveVoicesCard } from '../voice/LiveVoicesCard'
import { ComputeCard } from './engines/ComputeCard'
import { LlmTestCard } from './engines/LlmTestCard'
import { LocalOnlySyncSection } from './engines/LocalOnlySyncSection'
import { SetupCard } from './engines/SetupCard'
import { TuningCard } from './engines/TuningCard'
import { EngineCard } from './graphics/EngineCard'
import { GraphicsCard } from './graphics/GraphicsCard'
import { NvidiaAccelerationCard } from './graphics/NvidiaAccelerationCard'

/** How this computer runs the engines. Nobody needs it for everyday use. */
export function Advanced() {
  return (
    <>
      <SetupCard />
      <EngineCard />
      <TranscriptionEngineCard />
      <ComputeCard />
      <GraphicsCard />
      <NvidiaAccelerationCard />
      <LlmTestCard />
      <LiveVoicesCard />
      <TuningCard />
      <LocalOnlySyncSection />
    </>
  )
}

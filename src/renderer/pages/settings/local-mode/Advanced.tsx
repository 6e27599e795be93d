import { TranscriptionEngineCard } from '../models/TranscriptionEngineCard'
import { LiveVoicesCard } from '../voice/LiveVoicesCard'
import { EngineCard } from './engines/EngineCard'
import { LlmTestCard } from './engines/LlmTestCard'
import { LocalOnlySyncSection } from './engines/LocalOnlySyncSection'
import { SetupCard } from './engines/SetupCard'
import { TuningCard } from './engines/TuningCard'
import { GraphicsCard } from './graphics/GraphicsCard'
import { NvidiaAccelerationCard } from './graphics/NvidiaAccelerationCard'

/** How this computer runs the engines. Nobody needs it for everyday use. */
export function Advanced() {
  return (
    <>
      <SetupCard />
      <EngineCard />
      <TranscriptionEngineCard />
      <GraphicsCard />
      <NvidiaAccelerationCard />
      <LlmTestCard />
      <LiveVoicesCard />
      <TuningCard />
      <LocalOnlySyncSection />
    </>
  )
}

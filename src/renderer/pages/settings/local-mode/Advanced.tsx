import { TranscriptionEngineCard } from '../models/TranscriptionEngineCard'
import { LiveVoicesCard } from '../voice/LiveVoicesCard'
import { EngineCard } from './engines/EngineCard'
import { GraphicsCard } from './engines/GraphicsCard'
import { LlmTestCard } from './engines/LlmTestCard'
import { LocalOnlySyncSection } from './engines/LocalOnlySyncSection'
import { NvidiaAccelerationCard } from './engines/NvidiaAccelerationCard'
import { SetupCard } from './engines/SetupCard'
import { TuningCard } from './engines/TuningCard'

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

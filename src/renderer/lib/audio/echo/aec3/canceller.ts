import createAec3Module from '@ennuicastr/webrtcaec3.js'
import { AEC_SAMPLE_RATE, type CancelBlock } from '../protocol'

/** Measured: the cleaned microphone lags the input by this much. */
export const AEC3_LATENCY_SAMPLES = 432

type Aec3Module = Awaited<ReturnType<typeof createAec3Module>>

/** The package's types leave this option out. */
type CreateModule = (options: {
  instantiateWasm(imports: WebAssembly.Imports, receive: (instance: WebAssembly.Instance) => void): object
}) => Promise<Aec3Module>

/** Cancels frames of 10 ms. One sample that is not finite spoils all later output. */
export async function createAec3Canceller(module: WebAssembly.Module): Promise<CancelBlock> {
  const { AEC3 } = await new Promise<Aec3Module>((resolve, reject) => {
    ;(createAec3Module as CreateModule)({
      instantiateWasm(imports, receive) {
        WebAssembly.instantiate(module, imports).then(receive).catch(reject)
        return {}
      },
    }).then(resolve, reject)
  })
  const canceller = new AEC3(AEC_SAMPLE_RATE, 1, 1)
  return (microphone, reference, cleaned) => {
    canceller.analyze([reference])
    canceller.process([cleaned], [microphone])
  }
}

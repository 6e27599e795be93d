/*
 * Registers the MDF canceller as this worklet's echo processor.
 */
import { registerEchoProcessor } from '../processor'
import { MdfAECProcessor } from './processor'

registerEchoProcessor((post) => new MdfAECProcessor(post))

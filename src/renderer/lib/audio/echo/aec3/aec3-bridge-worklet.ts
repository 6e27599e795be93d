/*
 * Registers a processor that builds an `Aec3BridgeProcessor` from its options.
 */
import { registerEchoProcessor } from '../processor'
import { Aec3BridgeProcessor, type BridgeOptions } from './bridge'

registerEchoProcessor((post, options?: BridgeOptions) => new Aec3BridgeProcessor(post, options))

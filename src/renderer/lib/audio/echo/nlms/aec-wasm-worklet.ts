import { registerEchoProcessor } from '../processor'
import { AECProcessor } from './processor'

registerEchoProcessor((post, { module }: { module: WebAssembly.Module }) => new AECProcessor(post, module))

/** The bridge script. The shell runs it before any page code, inside a function that hands it the transport. */
import type { PageTransport } from '@shared/page-transport'
import { installBridge } from './install'

declare const transport: PageTransport

installBridge(transport, globalThis)

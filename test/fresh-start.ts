import { vi } from 'vitest'

// Files that share a process begin as in one of their own.
vi.resetModules()
vi.useRealTimers()
vi.unstubAllEnvs()
vi.unstubAllGlobals()

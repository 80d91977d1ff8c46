import type { SlashCommand } from './events'

/** A command as the composer offers it. Several stackable ones may open one instruction. */
export interface ComposerCommand extends SlashCommand {
  stackable: boolean
}

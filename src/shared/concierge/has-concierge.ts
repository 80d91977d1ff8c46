/**
 * Nobody carries an instruction through to its pull request yet. Until somebody does, the switch
 * isn't drawn and every instruction goes straight to its session.
 */
export const HAS_CONCIERGE = false

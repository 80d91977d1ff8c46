// Built by tools/run/prepare.mjs. Without that, whoever asks for the package hears that it isn't there.
module.exports = require('./build/ax-tree.node')

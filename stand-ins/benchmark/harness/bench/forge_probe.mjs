import './probe.mjs'

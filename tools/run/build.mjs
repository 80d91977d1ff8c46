import { buildApp } from './prepare.mjs'

buildApp()

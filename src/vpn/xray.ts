// Reads share links and builds the core's configuration, with Iran's addresses: loaded after the first screen.
import { offer } from '../core/app'
import { build } from './core-config'
import { GEO_IR } from './iran-ranges'
import { b64decode, parseQuery } from './link-text'
import { labelOf, parseLink, reasons, usable } from './links'

export const XRAY = { parseLink, usable, reasons, labelOf, parseQuery, b64decode, build }

offer({ XRAY, GEO_IR })

/*
 * Registers the sweep's layout checks for the tours through sections.
 */
import { SectionTours } from './sectionTours'
import { sweep } from './sweep'

sweep(SectionTours)

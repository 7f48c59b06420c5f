/*
 * Hands the chat tours to the sweep over all screens.
 */
import { ChatTours } from './chatTours'
import { sweep } from './sweep'

sweep(ChatTours)

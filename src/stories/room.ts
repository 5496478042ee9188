// All of the stories' code. It comes quietly after the first screen. Files that join steps are named here.
import './colours.css'
import './row/add-menu'
import './row/mute'
import './row/row'
import './viewer/open'

export { hearAnswer } from './row/answers'
export { steps } from './steps'
export { holdStory } from './viewer/open'

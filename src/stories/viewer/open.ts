import { join } from '../steps'
import './viewer.css'

join({ openStoryViewer: () => { /* the next commit */ } })

// The settings page. It comes after the first screen.
import './settings.css'

export { renderProfileTab } from './profile'

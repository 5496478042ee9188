import './answering'
import './members'

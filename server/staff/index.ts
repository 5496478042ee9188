// What only staff may do. What belongs to a subject of its own, such as orders, lies beside it.
import './settings'
import './uploads'
import './overview'
import './causes'
import './people-list'

// The messenger: a room right behind the home. It loads beside the first screen, and all other rooms come after it.
import './chats/chat-list.css'
import './conversation/conversation.css'
import './composer/composer.css'
import './accounts/sign-in/sign-in.css'

import './accounts'
import './chats'
import './people'
import './conversation'
import './composer'
import './media'

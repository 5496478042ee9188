// The account's cryptography as one module. Nothing behind it touches the page: the local server uses it too.
import {
  addOld,
  adoptPriv,
  exportPriv,
  hasOld,
  holdsAccountKey,
  ownPublic,
  ready,
  reset,
  retire,
  rewrap,
  setup,
  supported,
} from './custody'
import { decrypt, encryptFor, rewrapFor } from '../sealing/envelope'
import { decryptFileBytes, encryptFileBytes } from '../sealing/file-seal'
import { mintIdentity } from './identity-key'
import { openUnderPassword as unlockV1 } from './password-seal'
import { importPubKey, kidOf } from './public-keys'

export const E2EE = {
  supported,
  ready,
  setup,
  rewrap,
  importPubKey,
  encryptFor,
  decrypt,
  reset,
  encryptFileBytes,
  decryptFileBytes,
  exportPriv,
  ownPublic,
  adoptPriv,
  unlockV1,
  mintIdentity,
  holdsAccountKey,
  retire,
  kidOf,
  rewrapFor,
  addOld,
  hasOld,
}

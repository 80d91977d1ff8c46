import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isMissing } from '../../stores/json-file'
import type { SecretStorage } from '../port'

const IV_BYTES = 12
const TAG_BYTES = 16

/** Sealed with a key in a file that only its user can read: there is no keychain here. */
export function fileSecrets(dir: () => string): SecretStorage {
  let key: Buffer | null = null
  const theKey = () => {
    key ??= readOrMakeKey(join(dir(), 'secrets.key'))
    return key
  }
  return {
    async available() {
      try {
        return theKey().length > 0
      } catch {
        return false
      }
    },
    async encrypt(plain) {
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv('aes-256-gcm', theKey(), iv)
      const sealed = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()])
      return Buffer.concat([iv, cipher.getAuthTag(), sealed])
    },
    async decrypt(sealed) {
      const bytes = Buffer.from(sealed)
      const decipher = createDecipheriv('aes-256-gcm', theKey(), bytes.subarray(0, IV_BYTES))
      decipher.setAuthTag(bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES))
      const plain = decipher.update(bytes.subarray(IV_BYTES + TAG_BYTES))
      return Buffer.concat([plain, decipher.final()]).toString('utf8')
    },
  }
}

function readOrMakeKey(file: string): Buffer {
  try {
    return readFileSync(file)
  } catch (error) {
    if (!isMissing(error)) throw error
  }
  const key = randomBytes(32)
  writeFileSync(file, key, { mode: 0o600, flag: 'wx' })
  return key
}

// Both keys are looked up by their text, so code that can't import them still reaches the same ones.

/** Set on a client's encrypter, makes it mark the fields that it decrypts. */
export const kDecorateResult = Symbol.for('@@vdb.decorateDecryptionResult');

/** Under it a decrypted document carries the names of its own fields that were decrypted, hidden from all who list fields. */
export const kDecoratedKeys = Symbol.for('@@vdb.decryptedKeys');

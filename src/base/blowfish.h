// Enciphered files and texts: Blowfish, each block of 8 bytes by itself. Whoever includes this links Nettle.
#pragma once
#include <nettle/blowfish.h>

#include <string>

#include "base/bytes.h"

namespace base {

// A last block that is not whole is filled up with zeros. The key must not be empty.
inline std::string blowfish(std::string text, std::string_view key, decltype(blowfish_encrypt)* direction) {
    text.resize((text.size() + BLOWFISH_BLOCK_SIZE - 1) / BLOWFISH_BLOCK_SIZE * BLOWFISH_BLOCK_SIZE);
    blowfish_ctx cipher;
    blowfish_set_key(&cipher, key.size(), bytes_of(key).data());
    auto bytes = reinterpret_cast<u8*>(text.data());
    direction(&cipher, text.size(), bytes, bytes);
    return text;
}

inline std::string encipher(std::string text, std::string_view key) {
    return blowfish(std::move(text), key, blowfish_encrypt);
}

inline std::string decipher(std::string text, std::string_view key) {
    return blowfish(std::move(text), key, blowfish_decrypt);
}

}  // namespace base

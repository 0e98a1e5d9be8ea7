// Texts that a host program keeps enciphered.
#include "hbacli/agent.h"

#include <cstring>

#include "base/blowfish.h"
#include "base/guard.h"
#include "base/names.h"
#include "core/runtime/secrets.h"

namespace {

constexpr std::size_t kBlock = 8, kLongestKey = 56;

std::optional<std::string> cipher_key() {
    auto key = read_secret("core.hex.cipher.key");
    return key && key->size() <= kLongestKey ? key : std::nullopt;
}

}  // namespace

int CoreEncryptHexBuffer(char* out, const char* text) {
    return base::guarded(-1, [&] {
        const auto key = cipher_key();
        if (!key || !out || !text || !*text) return -1;
        std::strcpy(out, base::hex_pairs(base::bytes_of(base::encipher(text, *key)), "").c_str());
        return 0;
    });
}

int CoreDecryptHexBuffer(char* out, const char* hex_text, int length) {
    return base::guarded(-1, [&] {
        const auto key = cipher_key();
        if (!key || !out || !hex_text || length < 2) return -1;
        const std::size_t size = strnlen(hex_text, static_cast<std::size_t>(length)) / 2 / kBlock * kBlock;
        if (size == 0) return 0;
        const auto bytes = base::parse_pairs({hex_text, size * 2}, size);
        if (!bytes) return -1;
        std::memcpy(out, base::decipher(*bytes, *key).data(), size);
        return 0;
    });
}

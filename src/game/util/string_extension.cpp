#include "game/util/string_extension.h"

#include <algorithm>

#include "engine/system/crypto.h"

namespace Vexo::StringExtension {

std::string Md5Sum(std::string_view text) { return Engine::Crypto::Hex(Engine::Crypto::Md5(text)); }

std::string Detail::ToLower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::string_view Detail::Trimmed(std::string_view text) {
  const auto first = std::min(text.find_first_not_of(' '), text.size());
  return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

}  // namespace Vexo::StringExtension

// What an enumeration's values are called: in content and records, and in the player's language.
#pragma once
#include <string>

#include "engine/describe/names.h"

namespace Vexo::EnumService {

/// Returns the value's name as declared, or an empty text for a number that the enumeration doesn't list.
template <Engine::Named E>
std::string_view ToName(E enumValue) {
  return Engine::NamesOf<E>::Name(enumValue);
}

/// Returns the text of a term such as "ItemType/Coins" in the current language.
const std::string& Translate(std::string_view enumeration, std::string_view name);

/// Returns the value's name in the player's language, or an empty text if there is none. Valid until the
/// language changes.
template <Engine::Named E>
const std::string& ToTranslation(E enumValue) {
  return Translate(Engine::TypeName<E>(), ToName(enumValue));
}

}  // namespace Vexo::EnumService

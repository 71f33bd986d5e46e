#include "game/util/enum_service.h"

#include "engine/base/stack.h"
#include "engine/text/terms.h"

namespace Vexo::EnumService {

const std::string& Translate(std::string_view enumeration, std::string_view name) {
  char term[128];  // no std::string, because that would often allocate memory
  const std::size_t length = enumeration.size() + 1 + name.size();
  Engine::Require(length <= sizeof term, "a term is too long");
  enumeration.copy(term, sizeof term);
  term[enumeration.size()] = '/';
  name.copy(term + enumeration.size() + 1, sizeof term);  // fits, as checked above
  return Engine::Terms::Get({term, length});
}

}  // namespace Vexo::EnumService

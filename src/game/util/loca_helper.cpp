#include "game/util/loca_helper.h"

#include "engine/text/terms.h"
#include "game/util/format_term.h"

namespace com::kvib::lib::util::LocaHelper {

namespace {
/// Returns an empty text if there is none for exactly this amount.
const std::string& TextForAmount(std::string_view key, int amount) {
  return Engine::Terms::Get(std::string(key) + "_A" + std::to_string(amount));
}
}  // namespace

bool LocalizationForAmountExists(std::string_view key, int amount) {
  return !TextForAmount(key, amount).empty();
}

std::string GetLocalizationWithAmount(std::string_view key, int amount, bool fillInAmount) {
  std::string text = TextForAmount(key, amount);
  if (text.empty()) text = Engine::Terms::Get(key);
  return fillInAmount ? QIV::FormatTerm(text, amount) : text;
}

}  // namespace com::kvib::lib::util::LocaHelper

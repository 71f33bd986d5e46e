// Texts that depend on an amount: for 1, "Shop/Gems_A1" is used instead of "Shop/Gems".
#pragma once
#include <string>
#include <string_view>

namespace com::kvib::lib::util::LocaHelper {

bool LocalizationForAmountExists(std::string_view key, int amount);
/// `fillInAmount` puts the amount in place of {0}.
std::string GetLocalizationWithAmount(std::string_view key, int amount, bool fillInAmount);

}  // namespace com::kvib::lib::util::LocaHelper

namespace QIV {
namespace LocaHelper = com::kvib::lib::util::LocaHelper;
}

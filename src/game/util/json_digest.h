// A last key "digest" in the JSON of a file, by which damage is noticed that still reads as JSON.
#pragma once
#include <string>
#include <string_view>

namespace com::kvib::lib::util::JsonDigest {

/// To an object with at least one key. Gives the digest.
std::string Append(std::string& json);
/// Throws when the JSON ends in a digest that is not its own. Files of older versions have none.
void Check(std::string_view json);

}  // namespace com::kvib::lib::util::JsonDigest

namespace QIV {
namespace JsonDigest = com::kvib::lib::util::JsonDigest;
}

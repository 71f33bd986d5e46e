// Adds a key "digest" at the end of a file's JSON. The digest reveals whether the rest was damaged.
#pragma once
#include <string>
#include <string_view>

namespace com::kvib::lib::util::JsonDigest {

/// Adds the digest to a JSON object, which must not be empty. Returns the digest.
std::string Append(std::string& json);
/// Throws when the JSON ends in a wrong digest. Accepts JSON without a digest, as in files of older versions.
void Check(std::string_view json);

}  // namespace com::kvib::lib::util::JsonDigest

namespace QIV {
namespace JsonDigest = com::kvib::lib::util::JsonDigest;
}

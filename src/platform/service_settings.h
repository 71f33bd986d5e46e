// Addresses, keys and secrets of the services: what differs from one installation to the next.
#pragma once
#include <string>
#include <string_view>

namespace Platform {

/// The first of these that has a value for "backend_address" counts:
/// - what Set was given,
/// - the environment variable PUFFLEWICK_BACKEND_ADDRESS,
/// - a line "backend_address=…" in the file that the environment variable PUFFLEWICK_SETTINGS names, in
///   services.txt of the data folder, or in that beside the profiles.
/// For the main thread. No value belongs into a log.
class ServiceSettings {
 public:
  static constexpr std::string_view fileName = "services.txt";

  static std::string Text(std::string_view name, std::string_view otherwise = {});
  /// Without a value one of hexadecimal digits is made at random, and kept in the file beside the profiles.
  static std::string Secret(std::string_view name, int length = 32);
  /// Writes those that a full disk did not take. While this is false, a file that needs one of them to be
  /// read would be lost at the next start.
  static bool SaveSecrets();
  /// For this run.
  static void Set(std::string_view name, std::string_view value);
};

}  // namespace Platform

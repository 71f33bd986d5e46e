// Addresses, keys and secrets of the services: what differs from one installation to the next.
#pragma once
#include <string>
#include <string_view>

namespace Platform {

/// A setting such as "backend_address" is looked up in this order:
/// - what Set was given,
/// - the environment variable PUFFLEWICK_BACKEND_ADDRESS,
/// - a line "backend_address=…" in the file whose path is in the environment variable PUFFLEWICK_SETTINGS,
///   in services.txt of the data folder, or in .services/services.txt beside the profiles.
/// Main thread only. Never log a value.
class ServiceSettings {
 public:
  static constexpr std::string_view fileName = "services.txt";

  static std::string Text(std::string_view name, std::string_view otherwise = {});
  /// Returns the secret. If it isn't set, creates a random one of `length` hexadecimal digits, and stores it
  /// in .services/services.txt.
  static std::string Secret(std::string_view name, int length = 32);
  /// Saves new secrets that couldn't be written before. While this returns false, don't encrypt files with
  /// them: the files would be unreadable after a restart.
  static bool SaveSecrets();
  /// Sets a value until the game quits.
  static void Set(std::string_view name, std::string_view value);
};

}  // namespace Platform

// What the backend and the analytics want to know about the device.
#pragma once
#include <string>
#include <string_view>

namespace Vexo::BackendHelpers {

constexpr std::string_view OnlineStatusWifi = "online-wifi";
constexpr std::string_view OnlineStatusCellular = "online-cellular";
constexpr std::string_view OnlineStatusOffline = "offline";

/// Returns the device's own id if it provides no advertising id.
std::string GetDeviceAdvertisingIdentifier();

/// "windows", "mac", "ios", "android" or "linux". For any other system, sends a crash report and returns the
/// system's name in lower case.
std::string GetOperatingSystem();
std::string GetOperatingSystem(std::string system);

/// Returns the current server time.
std::string GetIso8601TimeStamp();

/// Returns an ISO 639-1 code such as "de", or "00" if the language is unknown or has none.
std::string_view GetIso6391Language();
std::string_view GetIso6391Language(std::string_view englishName);

std::string_view GetOnlineStatus();

}  // namespace Vexo::BackendHelpers

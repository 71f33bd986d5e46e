// What the backend and the analytics want to know about the device.
#pragma once
#include <string>
#include <string_view>

namespace Vexo::BackendHelpers {

constexpr std::string_view OnlineStatusWifi = "online-wifi";
constexpr std::string_view OnlineStatusCellular = "online-cellular";
constexpr std::string_view OnlineStatusOffline = "offline";

/// Where the device tells none, its own id.
std::string GetDeviceAdvertisingIdentifier();

/// "windows", "mac", "ios", "android" or "linux"; anything else in small letters, and it is reported.
std::string GetOperatingSystem();
std::string GetOperatingSystem(std::string system);

/// Server time.
std::string GetIso8601TimeStamp();

/// ISO 639-1: "de"; "00" for a language without a code, or one that the device can't name.
std::string_view GetIso6391Language();
std::string_view GetIso6391Language(std::string_view englishName);

std::string_view GetOnlineStatus();

}  // namespace Vexo::BackendHelpers

// Whole files, replaced in one step.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Engine::Files {

/// Where a player's files live, without a separator at its end. Before a profile is opened it is a new folder
/// that goes with the engine: tests never touch a player's files.
const std::string& DataFolder();
/// Each profile is a player of its own: one data folder, with the settings and the log in it. False when
/// there can't be one.
bool OpenProfile(const std::string& program, const std::string& profile);

/// What was shipped with the program.
const std::string& Package();
void SetPackage(const std::string& folder);

std::optional<std::string> Read(const std::string& path);
/// Whoever looks sees the old file or the new one, whenever the program or the device stops. False when any
/// step fails; then the old one is still there.
bool Write(const std::string& path, std::string_view bytes);
bool Exists(const std::string& path);
/// False when there was none, or it is still there.
bool Delete(const std::string& path);

}  // namespace Engine::Files

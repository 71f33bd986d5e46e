// Facts about the player's device, and functions of its system, such as notifications.
#pragma once
#include <string>

namespace Engine {

enum class Reachability { None, Mobile, WiFi };

class Device {
 public:
  /// Operating system and version: "Linux 6.1.0".
  static std::string System();
  static std::string Model();
  /// The player's language in English, such as "German"; "Unknown" when we have no name for it.
  static std::string Language();
  /// "de_DE", or "de" where no country is set.
  static std::string Locale();
  /// 32 letters and digits, made at random for each profile.
  static std::string Id();

  /// Returns what SetNetwork has set. Doesn't check the machine's real network.
  static Reachability Network();
  static void SetNetwork(Reachability network);

  static void KeepAwake(bool awake);
  /// Shows or hides a phone's keyboard. Must be on while a text field waits for Input::Typed.
  static void ShowKeyboard(bool show);
  /// Opens a web address in the system's program for it. Returns false if that fails, or if the address is
  /// not one of http, https or market.
  static bool Open(const std::string& address);
  /// The desktop's folder for the player's pictures. Empty if there is none, and in a simulation.
  static std::string PicturesFolder();
  /// Opens the folder in the file manager.
  static void OpenFolder(const std::string& path);
  /// The last address or folder that was opened.
  static const std::string& LastOpened();
  static void CopyToClipboard(const std::string& text);

  /// Whether there is a desktop that may show notifications.
  static bool CanNotify();
  /// May be called from any thread, and doesn't wait for the desktop. Does nothing without notify-send.
  static void Notify(const std::string& title, const std::string& text);
};

}  // namespace Engine

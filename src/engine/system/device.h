// What the game runs on.
#pragma once
#include <string>

namespace Engine {

enum class Reachability { None, Mobile, WiFi };

class Device {
 public:
  /// Operating system and version: "Linux 6.1.0".
  static std::string System();
  static std::string Model();
  /// Of the player, in English: "German"; "Unknown" when we have no name for it.
  static std::string Language();
  /// "de_DE", or "de" where no country is set.
  static std::string Locale();
  /// 32 letters and digits, made at random for each profile.
  static std::string Id();

  /// A setting, not the machine's state: the embedded services need no network.
  static Reachability Network();
  static void SetNetwork(Reachability network);

  static void KeepAwake(bool awake);
  /// While a text field waits for Input::Typed: a phone shows its keys.
  static void ShowKeyboard(bool show);
  /// In the program that the system has for it. False for anything but http, https and market.
  static bool Open(const std::string& address);
  /// The player's own, as the desktop names it. Empty when there is none, and in a simulation, which keeps
  /// out of the player's home.
  static std::string PicturesFolder();
  /// In the file manager.
  static void OpenFolder(const std::string& path);
  /// The last one that was opened.
  static const std::string& LastOpened();
  static void CopyToClipboard(const std::string& text);

  /// There is a desktop that may show notifications.
  static bool CanNotify();
  /// From any thread; doesn't wait for the desktop. Nothing happens where it has no notify-send.
  static void Notify(const std::string& title, const std::string& text);
};

}  // namespace Engine

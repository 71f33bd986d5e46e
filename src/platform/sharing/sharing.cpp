#include "platform/sharing/sharing.h"

#include <filesystem>

#include "engine/base/log.h"
#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "platform/prompt.h"

namespace Platform {

namespace {
class SharingPrompt : public Engine::Tracked, public ISharing {
 public:
  void Share(const Item& item) override {
    shown = Prompts::Post(this, PromptFor(item, "save", "copy"), [this, item](const Prompt::Answer& answer) {
      if (answer.choice == "save" || answer.choice == "saveFailed") {
        const bool saved = KeepPicture(item.picturePath);
        Prompts::Update(shown, PromptFor(item, saved ? "saved" : "saveFailed", "copy"));
      } else if (answer.choice == "copy") {
        Engine::Device::CopyToClipboard(item.text);
        Prompts::Update(shown, PromptFor(item, "save", "copied"));
      }
    });
  }

 private:
  static Prompt PromptFor(const Item& item, const std::string& saveChoice, const std::string& copyChoice) {
    return {.kind = Prompt::Kind::Share,
            .title = item.subject,
            .text = item.text,
            .picture = item.picturePath,
            .choices = {{.name = saveChoice, .closes = false}, {.name = copyChoice, .closes = false}},
            .defaultChoice = "close",
            .backChoice = "close"};
  }

  /// The game writes its next picture over this one. All are JPEGs, also those that it names ".png".
  static bool KeepPicture(const std::string& path) {
    const std::string folder = Engine::Files::DataFolder() + "/Shared";
    std::error_code failedBelow;
    std::filesystem::create_directory(folder, failedBelow);
    const std::string name =
        "/Pufflewick-" + std::to_string(Engine::Clock::UtcMilliseconds() / 1000) + ".jpg";
    const auto picture = Engine::Files::Read(path);
    if (!picture || !Engine::Files::Write(folder + name, *picture)) {
      Engine::Log::Warning("the picture " + path + " can't be kept in " + folder);
      return false;
    }
    Engine::Device::OpenFolder(folder);
    return true;
  }

  Prompts::Id shown = 0;
};
}  // namespace

std::unique_ptr<ISharing> ISharing::Embedded() { return std::make_unique<SharingPrompt>(); }

}  // namespace Platform

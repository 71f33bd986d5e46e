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
    shown = Prompts::Post(this, PromptFor(item, "copy"), [this, item](const Prompt::Answer& answer) {
      if (answer.choice == "save") KeepPicture(item.picturePath);
      if (answer.choice != "copy") return;
      Engine::Device::CopyToClipboard(item.text);
      Prompts::Update(shown, PromptFor(item, "copied"));
    });
  }

 private:
  static Prompt PromptFor(const Item& item, const std::string& copyChoice) {
    return {.kind = Prompt::Kind::Share,
            .title = item.subject,
            .text = item.text,
            .picture = item.picturePath,
            .choices = {{"save"}, {.name = copyChoice, .closes = false}},
            .defaultChoice = "close",
            .backChoice = "close"};
  }

  /// The game writes its next picture over this one. All are JPEGs, also those that it names ".png".
  static void KeepPicture(const std::string& path) {
    const std::string folder = Engine::Files::DataFolder() + "/Shared";
    std::error_code failedBelow;
    std::filesystem::create_directory(folder, failedBelow);
    const std::string name =
        "/Pufflewick-" + std::to_string(Engine::Clock::UtcMilliseconds() / 1000) + ".jpg";
    const auto picture = Engine::Files::Read(path);
    if (!picture || !Engine::Files::Write(folder + name, *picture))
      return Engine::Log::Warning("the picture " + path + " can't be kept in " + folder);
    Engine::Device::OpenFolder(folder);
  }

  Prompts::Id shown = 0;
};
}  // namespace

std::unique_ptr<ISharing> ISharing::Embedded() { return std::make_unique<SharingPrompt>(); }

}  // namespace Platform

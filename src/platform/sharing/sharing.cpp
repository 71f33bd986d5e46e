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
    saveChoice = "save";
    shown = Prompts::Post(this, PromptFor(item, "copy"), [this, item](const Prompt::Answer& answer) {
      if (answer.choice == "save" || answer.choice == "saveFailed") {
        saveChoice = KeepPicture(item.picturePath);
        Prompts::Update(shown, PromptFor(item, "copy"));
      } else if (answer.choice == "copy") {
        Engine::Device::CopyToClipboard(item.text);
        Prompts::Update(shown, PromptFor(item, "copied"));
      }
    });
  }

 private:
  Prompt PromptFor(const Item& item, const std::string& copyChoice) const {
    return {.kind = Prompt::Kind::Share,
            .title = item.subject,
            .text = item.text,
            .picture = item.picturePath,
            .choices = {{.name = saveChoice, .closes = false}, {.name = copyChoice, .closes = false}},
            .defaultChoice = "close",
            .backChoice = "close"};
  }

  /// Saves a copy of the picture for the player. Returns the result, such as "saved", for the save button.
  static std::string KeepPicture(const std::string& path) {
    const auto picture = Engine::Files::Read(path);
    if (!picture) {
      Engine::Log::Warning("can't read the picture " + path);
      return "saveFailed";
    }
    const std::string name = "/Pufflewick-" + std::to_string(Engine::Clock::UtcMilliseconds()) + ".jpg";
    const std::string pictures = Engine::Device::PicturesFolder();
    if (!pictures.empty() && Engine::Files::WriteNew(pictures + name, *picture)) {
      Engine::Device::OpenFolder(pictures);
      return "savedInPictures";
    }
    const std::string folder = Engine::Files::DataFolder() + "/Shared";
    std::error_code failedBelow;
    std::filesystem::create_directory(folder, failedBelow);
    if (!Engine::Files::Write(folder + name, *picture)) return "saveFailed";
    Engine::Device::OpenFolder(folder);
    return "saved";
  }

  Prompts::Id shown = 0;
  std::string saveChoice;  // the save button's name: first "save", later the result, such as "saved"
};
}  // namespace

std::unique_ptr<ISharing> ISharing::Embedded() { return std::make_unique<SharingPrompt>(); }

}  // namespace Platform

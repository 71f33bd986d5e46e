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
  /// The window stays open after the player has saved the picture or copied the text. Then the button's name
  /// shows the result.
  void Share(const Item& item) override {
    saveChoice = "save";
    openPrompt = Prompts::Post(this, PromptFor(item, "copy"), [this, item](const Prompt::Answer& answer) {
      if (answer.choice == "save" || answer.choice == "saveFailed") {
        saveChoice = SavePicture(item.picturePath);
        Prompts::Update(openPrompt, PromptFor(item, "copy"));
      } else if (answer.choice == "copy") {
        Engine::Device::CopyToClipboard(item.text);
        Prompts::Update(openPrompt, PromptFor(item, "copied"));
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
  static std::string SavePicture(const std::string& path) {
    const auto picture = Engine::Files::Read(path);
    if (!picture) {
      Engine::Log::Warning("can't read the picture " + path);
      return "saveFailed";
    }
    const std::string name = "/Pufflewick-" + std::to_string(Engine::Clock::UtcMilliseconds()) + ".jpg";
    const std::string picturesFolder = Engine::Device::PicturesFolder();
    if (!picturesFolder.empty() && Engine::Files::WriteNew(picturesFolder + name, *picture)) {
      Engine::Device::OpenFolder(picturesFolder);
      return "savedInPictures";
    }
    const std::string ownFolder = Engine::Files::DataFolder() + "/Shared";
    std::error_code ignored;  // if the folder can't be created, Write fails
    std::filesystem::create_directory(ownFolder, ignored);
    if (!Engine::Files::Write(ownFolder + name, *picture)) return "saveFailed";
    Engine::Device::OpenFolder(ownFolder);
    return "saved";
  }

  Prompts::Id openPrompt = 0;
  std::string saveChoice;  // the save button's name: first "save", later the result, such as "saved"
};
}  // namespace

std::unique_ptr<ISharing> ISharing::Embedded() { return std::make_unique<SharingPrompt>(); }

}  // namespace Platform

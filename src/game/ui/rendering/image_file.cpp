/*
 * Loads picture files as textures and sprites, and writes textures to files. A file that can't be
 * read or decoded gives null in LoadTexture, which LoadNewSprite passes on and the waiting routine
 * turns into onFailed. Clear and the waiting routines share one counter, through which a wait
 * learns that it has to stop.
 */
#include "game/ui/rendering/image_file.h"

#include "engine/system/files.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace Vexo::IO::FileHelper {

Asset<Texture> LoadTexture(const std::string& filePath) {
  const auto bytes = Engine::Files::Read(filePath);
  auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
  return picture ? Engine::MakeAsset<Texture>(*std::move(picture)) : nullptr;
}

Asset<Sprite> ConvertToSprite(const Asset<Texture>& texture, float pixelsPerUnit) {
  return Engine::MakeAsset<Sprite>(texture, Engine::Vec2(0), pixelsPerUnit);
}

Asset<Sprite> LoadNewSprite(const std::string& filePath, float pixelsPerUnit) {
  const Asset<Texture> texture = LoadTexture(filePath);
  return texture ? ConvertToSprite(texture, pixelsPerUnit) : nullptr;
}

bool WriteTextureToDiskAsPNG(const Texture& texture, const std::string& fileNameAndFullPath) {
  return Engine::Files::Write(fileNameAndFullPath, texture.Pixels().ToJpeg());
}

namespace {
struct ClearCalls {
  int count = 0;
};

/// Ends without a callback if Clear is called meanwhile.
Engine::Routine WaitForFile(std::string path, Engine::Answer<Asset<Texture>> onDone,
                            Engine::Answer<> onFailed, int framesTillTimeout) {
  // Each wait remembers the count from its start. If that is 2 and Clear raises it to 3, this wait
  // ends, while a wait that starts afterwards remembers 3 and goes on.
  const int clearCallsBefore = Engine::State::Get<ClearCalls>().count;
  for (int frames = 0; !Engine::Files::Exists(path) && frames < framesTillTimeout; ++frames) {
    co_await Engine::NextFrame();
    if (Engine::State::Get<ClearCalls>().count != clearCallsBefore) co_return;
  }
  // Also reached after the time-out: the file is then still missing, so LoadTexture returns null
  // and onFailed is called.
  if (const Asset<Texture> texture = LoadTexture(path))
    onDone(texture);
  else
    onFailed();
}
}  // namespace

void TryLoadFileAsynchronously(std::string path, Engine::Answer<Asset<Texture>> onDone,
                               Engine::Answer<> onFailed, int framesTillTimeout) {
  ServiceLocator::GetRoutineService()->StartRoutine(
      WaitForFile(std::move(path), std::move(onDone), std::move(onFailed), framesTillTimeout));
}

void Clear() { ++Engine::State::Get<ClearCalls>().count; }

}  // namespace Vexo::IO::FileHelper

// Pictures that the game writes and reads again: what players share.
#pragma once
#include "engine/base/answer.h"
#include "engine/render/sprite.h"
#include "engine/scene/routine.h"

namespace Vexo::IO::FileHelper {

using Engine::Asset;
using Engine::Sprite;
using Engine::Texture;

/// PNG and JPEG are told apart by what they hold. None when the file is missing or neither.
Asset<Texture> LoadTexture(const std::string& filePath);
/// All of it, standing on its lower left corner.
Asset<Sprite> ConvertToSprite(const Asset<Texture>& texture, float pixelsPerUnit);
Asset<Sprite> LoadNewSprite(const std::string& filePath, float pixelsPerUnit);

/// The receivers of the pictures expect the name to end in ".png", but it is a JPEG, which is smaller. False
/// when it can't be written.
bool WriteTextureToDiskAsPNG(const Texture& texture, const std::string& fileNameAndFullPath);

/// A file that may still be on its way: one that is there is handed over inside the call, else it looks again
/// in every frame. Fails after so many, and at once when the file is no picture.
void TryLoadFileAsynchronously(std::string path, Engine::Answer<Asset<Texture>> onDone,
                               Engine::Answer<> onFailed, int framesTillTimeout);
/// Waits for no file any longer; nobody is called.
void Clear();

}  // namespace Vexo::IO::FileHelper

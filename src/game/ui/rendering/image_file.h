// Reads and writes picture files, such as those that players share.
#pragma once
#include "engine/base/answer.h"
#include "engine/render/sprite.h"
#include "engine/scene/routine.h"

namespace Vexo::IO::FileHelper {

using Engine::Asset;
using Engine::Sprite;
using Engine::Texture;

/// Reads a PNG or JPEG, whatever its extension. Null when the file is missing or is neither.
Asset<Texture> LoadTexture(const std::string& filePath);
/// Makes a sprite of the whole texture, with its pivot at the lower left.
Asset<Sprite> ConvertToSprite(const Asset<Texture>& texture, float pixelsPerUnit);
Asset<Sprite> LoadNewSprite(const std::string& filePath, float pixelsPerUnit);

/// Writes a JPEG, because a PNG would be larger. The file's name may still end in ".png", as receivers
/// expect. Returns false when writing fails.
bool WriteTextureToDiskAsPNG(const Texture& texture, const std::string& fileNameAndFullPath);

/// Loads a picture immediately if its file exists. Otherwise waits for the file, up to `framesTillTimeout`
/// frames. Also fails when the file is no picture.
void TryLoadFileAsynchronously(std::string path, Engine::Answer<Asset<Texture>> onDone,
                               Engine::Answer<> onFailed, int framesTillTimeout);
/// Stops waiting for files. No callback is called.
void Clear();

}  // namespace Vexo::IO::FileHelper
